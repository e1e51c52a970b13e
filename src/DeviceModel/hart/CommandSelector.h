// Which command and transaction read a parameter, and which write it.
#pragma once

#include <cstdint>
#include <map>
#include <string_view>
#include <vector>

class ICommonServices;

// One command and transaction, with the values to set before it is used.
struct CCommandIdentifier {
    struct Preset {
        int32_t parameterId = 0;
        int32_t value = 0;
    };

    CCommandIdentifier() = default;
    CCommandIdentifier(int32_t command, int32_t transaction)
        : commandNumber(command), transactionNumber(transaction) {}

    int32_t commandNumber = -1;
    int32_t transactionNumber = -1;
    std::vector<Preset> readPresets;
    std::vector<Preset> writePresets;
    Preset requestPreset;       // parameter id 0: none
    bool keepsEntries = false;  // the reply doesn't replace what the user has applied
    bool isUnasked = false;  // the DTM sends it by itself, and nobody wants to hear the same again and again
};

class CCommandSelector {
  public:
    explicit CCommandSelector(ICommonServices& services) : services_(services) {}
    virtual ~CCommandSelector() = default;

    void AddCommandIdentifier(int32_t parameterId, int32_t command, int32_t transaction, bool write);
    // The first one registered; without one it logs and raises.
    CCommandIdentifier GetCommandIdentifierForParameter(int32_t parameterId, bool write) const;
    bool HasCommandIdentifier(int32_t parameterId, bool write) const;

  private:
    using Identifiers = std::map<int32_t, std::vector<CCommandIdentifier>>;

    Identifiers readIdentifiers_;
    Identifiers writeIdentifiers_;
    ICommonServices& services_;
};

// Reads a `CommandIdentifier` document.
class CCommandIdentifierHelper {
  public:
    virtual ~CCommandIdentifierHelper() = default;
    bool Parse(std::u16string_view xml);  // false: the text names no command
    int32_t GetCommandNumber() const { return commandNumber_; }
    int32_t GetTransactionNumber() const { return transactionNumber_; }

  private:
    int32_t commandNumber_ = -1;
    int32_t transactionNumber_ = -1;
};
