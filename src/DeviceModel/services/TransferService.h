// What an upload and a download do alike: one pass over a list of parameters while the data set is the
// current memory, with progress, a cancel that takes effect before the next parameter, and an audit trail.
// Whatever goes wrong, the user reads one message, at the end.
// The derived classes say how a parameter travels and what becomes of the data set.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "DeviceModel/hart/TransferRemarks.h"
#include "DeviceModel/services/ITransferService.h"
#include "DeviceModel/services/TransferEnvironment.h"
#include "platform/threads/Clock.h"

class CBaseException;
class CConnectionScope;
class ICommandBasedCommunication;
class Location;
struct CCommandIdentifier;

struct TransferTexts {
    // Keys of language texts.
    const char16_t* progress;
    const char16_t* parameterFailed;
    const char16_t* dropsEdits;
    const char16_t* incomplete;  // what the user reads above the reasons
    const char16_t* remarked;    // likewise, after a success
    uint32_t namedValues;        // with each reason
    // In the log.
    const char16_t* error;
    const char16_t* commandFailed;
    // In the audit trail.
    const char16_t* started;
    const char16_t* finished;
    const char16_t* aborted;
    const char16_t* failed;
};

class CTransferService : public virtual ITransferService {
  public:
    void AddItem(int32_t parameterId) override { items_.push_back(parameterId); }
    void RemoveItem(int32_t parameterId) override;
    void ClearItems() override { items_.clear(); }
    bool ContainsItem(int32_t parameterId) const override;

    bool HandleUnappliedData() override;

  protected:
    using CommandExecution =
        std::function<bool(ICommandBasedCommunication& communication, const CCommandIdentifier& command)>;

    CTransferService(const CUpDownLoadEnvironment& environment, const TransferTexts& texts,
                     const Clock& clock);

    // Runs the phases and whatever belongs around them. True: everything that matters was transferred.
    bool PerformPass(const Location& here, const std::stop_token& stop, const std::function<void()>& phases);

    // The phases. They end early after a cancel, and raise what goes wrong after logging it. Parameters know
    // how many commands follow them, and commands count all items as done.
    void ProcessParameterList(const Location& here, const std::vector<int32_t>& ids, size_t commandCount = 0);
    void ProcessCommandList(const Location& here, const std::vector<CCommandIdentifier>& commands,
                            const CommandExecution& execute);

    // The steps of a pass that differ, in their order.
    virtual void Begin() {}                                   // in a scope of the values
    virtual bool TransferParameter(int32_t parameterId) = 0;  // false: the device refused the value
    virtual void Complete() {}                                // everything has been sent or read
    virtual void LogFailure(const CBaseException& error) const;
    virtual void Undo(bool /*aborted*/) {}  // no success, for whatever reason
    virtual void Publish(bool aborted);     // unless there was no device

    bool AreAllAccepted() const { return isAllAccepted_; }
    bool HasLostDevice() const;  // that the pass began with
    CTransferRemarks& GetRemarks() { return remarks_; }
    void ForgetPlannedReads() const;  // of the optimizer: whoever asks for them next has to send the command
    void ReportProgress(uint16_t percent) const;
    const std::vector<int32_t>& GetItems() const { return items_; }

    const CUpDownLoadEnvironment environment_;

  private:
    class Run;
    struct Phase {
        size_t count;
        size_t done;  // of the total, before the phase begins
        size_t total;
    };

    enum class Result { NotBegun, Aborted, Failed, Succeeded };
    Result Perform(const Location& here, const std::function<void()>& phases);
    Result Transfer(const Location& here, const std::function<void()>& phases);
    void TellRemarks(bool succeeded) const;
    void ProcessEach(const Location& here, const Phase& phase, const std::function<bool(size_t)>& transfer,
                     const std::function<std::u16string(size_t)>& describeFailure);
    void ReportConnectedDeviceError() const;
    void AddAuditEvent(std::u16string_view text) const;

    const TransferTexts& texts_;
    const Clock& clock_;
    std::vector<int32_t> items_;
    bool isAllAccepted_ = true;
    CTransferRemarks remarks_;                      // on the running pass, or on the last one
    const CConnectionScope* connection_ = nullptr;  // of the running pass
    std::stop_token stop_;                          // likewise
};
