// What the user hears of the exchanges with the device. What the DTM reads by itself is told once, until that
// command has succeeded again. Whoever wants to tell it in his own way has the reasons collected meanwhile:
//
//     CTransferRemarks remarks;
//     {
//         const CExchangeReport::Collecting collecting(communication.GetReport(), remarks);
//         communication.WriteParameter(id, false);
//     }
//     ...  // the user has heard nothing yet
//
// It belongs to the thread that exchanges.
#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

class CPrimitiveParameter;
class CTransferRemarks;
class IContainerServices;
class IDTMNotification;
struct CCommandIdentifier;
enum class MessageType;

class CExchangeReport {
  public:
    // Either may be null: then there is nobody to tell.
    CExchangeReport(IDTMNotification* notification, IContainerServices* containerServices)
        : notification_(notification), containerServices_(containerServices) {}

    // For its scope, which may lie in another one's.
    class [[nodiscard]] Collecting {
      public:
        Collecting(CExchangeReport& report, CTransferRemarks& remarks);
        ~Collecting();
        Collecting(const Collecting&) = delete;
        Collecting& operator=(const Collecting&) = delete;

      private:
        CExchangeReport& report_;
        CTransferRemarks* const before_;
    };

    // Why an exchange didn't do what it should, with the values that the command carries. Remarks name these
    // themselves; the message stands alone.
    void AddAnswer(const CCommandIdentifier& command, MessageType type, std::u16string_view answer,
                   std::u16string_view message, const std::vector<CPrimitiveParameter*>& values);
    void AddFailure(const CCommandIdentifier& command, std::u16string_view reason,
                    std::u16string_view message, const std::vector<CPrimitiveParameter*>& values);
    // What has come of it. Whoever collects the reasons finds that out himself.
    void AddResult(const CCommandIdentifier& command, std::u16string_view message);
    void SignalError(std::u16string_view message);  // in any case

    void OnSuccess(const CCommandIdentifier& command);

  private:
    bool IsNews(const CCommandIdentifier& command, std::u16string_view message);

    IDTMNotification* const notification_;
    IContainerServices* const containerServices_;
    CTransferRemarks* remarks_ = nullptr;                          // null: the user is told
    std::set<std::tuple<int32_t, int32_t, std::u16string>> told_;  // command, transaction and message
};
