// Blocking HART calls over the asynchronous parent channel. Take the ownership before Connect and
// DataExchange.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "fdt/HART/CommunicationProvider.h"
#include "fdt/HART/DataExchangeStatus.h"
#include "fdt/HART/HartDocuments.h"
#include "fdt/HART/SchemaVersion.h"
#include "foundation/IdGenerator.h"
#include "foundation/Location.h"
#include "platform/threads/Clock.h"

class CHartAccessSynchron {
  public:
    explicit CHartAccessSynchron(const Clock& clock = SystemClock()) : clock_(clock) {}
    virtual ~CHartAccessSynchron() = default;

    void SetProvider(CCommunicationProviderBase* provider) { provider_ = provider; }
    void SetConnectionParameters(std::u16string_view tag, uint8_t shortAddress, std::u16string_view systemTag,
                                 const SchemaVersion& version = {});

    // Called when the device has taken another polling address. The next connection is made to that. When the
    // answer got lost, or somebody else has changed the address, the device is looked for at both.
    void FollowDevice(std::function<void(uint8_t address)> moved) { moved_ = std::move(moved); }

    void Connect();  // with the stored parameters
    void Connect(std::u16string_view tag, uint8_t shortAddress, std::u16string_view systemTag,
                 const SchemaVersion& version);
    void Disconnect();
    // Request and answer data are hexadecimal text. Confidential data stay out of the log.
    std::u16string DataExchange(uint8_t command, CDataExchangeStatus& status, std::u16string_view data,
                                bool confidential = false);
    void Abort();  // never raises

    bool IsConnected() const;
    uint32_t GetConnectionId() const;                     // another one for each connection; 0: there is none
    uint32_t GetAnswerCount() const { return answers_; }  // grows as long as anybody at the other end answers
    uint32_t GetSilence() const;  // milliseconds that an answer has been waited for; 0: nobody waits for one
    bool ObtainOwnership(uint32_t milliseconds);
    void ReleaseOwnership();

  private:
    CCommunicationProviderBase& Provider(const Location& caller) const;
    CHartXMLExtractor WaitForAnswer(CCommunicationProviderBase& provider, std::u16string_view invokeId,
                                    const Location& caller);
    static CHartXMLExtractor ValidateResponseXML(std::u16string_view response);
    SchemaVersion GetInstalledSchemaVersion() const;
    void LowerVersion(const SchemaVersion& known);
    void ConnectTo(uint8_t shortAddress);
    bool ConnectToMovedDevice();
    void OnAnswer(uint8_t command, std::u16string_view answer);
    void OnDeviceMoved(uint8_t address);

    const Clock& clock_;
    CCommunicationProviderBase* provider_ = nullptr;
    std::u16string tag_;
    uint8_t shortAddress_ = 0;
    std::u16string device_;  // the identity of the one that was asked last; empty: nobody was
    struct Move {
        std::u16string device;
        uint8_t address;
        bool isRequested;  // and perhaps done without an answer. Else the device itself has told the address
    };
    std::optional<Move> unconfirmedMove_;
    std::function<void(uint8_t address)> moved_;
    std::u16string systemTag_;
    SchemaVersion version_;
    CHartXMLBuilder builder_;
    CIdGenerator ids_;
    std::atomic<uint32_t> answers_ = 0;
    std::atomic<std::optional<uint32_t>> askedAt_;
};
