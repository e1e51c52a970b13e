// The HART command table: commands with numbered transactions, whose items lay out the data bytes of request
// and reply. The device description builds it once; afterwards it is only read.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "DeviceModel/parameters/IndexPath.h"

class ICommonServices;

struct CTransactionItem {
    enum class Kind : int32_t { Parameter = 0, Constant = 1, Indexed = 2 };

    Kind kind = Kind::Parameter;
    int32_t parameterId = 0;  // Indexed: where the path starts
    uint8_t constant = 0;
    int32_t index = -1;     // recorded from the description; the layout doesn't use it
    uint32_t bitMask = 0;   // 0: the whole value; else the bits of a shared group that carry it
    int32_t byteCount = 0;  // width of the group; 0: as the mask needs
    std::vector<IndexEntry> path;
};

// Types of response codes. Warnings tell about a command that the device did carry out.
enum class ResponseType : int32_t {
    Success = 0,
    MiscWarning = 1,
    DataEntryWarning = 2,
    DataEntryError = 3,
    ModeError = 4,
    ProcessError = 5,
    MiscError = 6,
};
constexpr bool IsRefusal(ResponseType type) {
    return type >= ResponseType::DataEntryError && type <= ResponseType::MiscError;
}

class CHARTResponseCode {
  public:
    CHARTResponseCode(int32_t code, ResponseType type, std::u16string_view nameKey,
                      std::u16string_view descriptionKey);
    virtual ~CHARTResponseCode() = default;
    int32_t GetCode() const { return code_; }
    ResponseType GetType() const { return type_; }
    const std::u16string& GetNameKey() const { return nameKey_; }
    const std::u16string& GetDescriptionKey() const { return descriptionKey_; }

  private:
    ResponseType type_;
    int32_t code_;
    std::u16string nameKey_;
    std::u16string descriptionKey_;
};

using ResponseCodes = std::map<int32_t, std::unique_ptr<CHARTResponseCode>>;

class CTransaction {
  public:
    explicit CTransaction(int32_t number) : number_(number) {}
    virtual ~CTransaction() = default;
    int32_t GetNumber() const { return number_; }
    const std::vector<CTransactionItem>& GetRequestItems() const { return requestItems_; }
    const std::vector<CTransactionItem>& GetResponseItems() const { return responseItems_; }
    void AddRequestItem(CTransactionItem item) { requestItems_.push_back(std::move(item)); }
    void AddResponseItem(CTransactionItem item) { responseItems_.push_back(std::move(item)); }

  private:
    int32_t number_;
    std::vector<CTransactionItem> requestItems_;
    std::vector<CTransactionItem> responseItems_;
};

class CHARTTransaction : public CTransaction {
  public:
    using CTransaction::CTransaction;
    const CHARTResponseCode* FindResponseCode(int32_t code) const;

  private:
    ResponseCodes responseCodes_;  // all of this device's codes stand at their commands instead
};

class CCommand {
  public:
    explicit CCommand(std::u16string_view name) : name_(name) {}
    virtual ~CCommand() = default;
    const std::u16string& GetName() const { return name_; }
    CTransaction* FindTransaction(int32_t number) const;  // null: there is none

    // Items for a transaction that doesn't exist are reported and dropped.
    void AddRequestItem(int32_t parameterId, int32_t transaction, uint32_t bitMask, int32_t index,
                        int32_t byteCount);
    void AddResponseItem(int32_t parameterId, int32_t transaction, uint32_t bitMask, int32_t index,
                         int32_t byteCount);
    void AddIndexedResponseItem(int32_t parameterId, std::vector<IndexEntry> path, int32_t transaction,
                                uint32_t bitMask, int32_t index, int32_t byteCount);
    void AddResponseConstant(uint8_t constant, int32_t transaction);

  protected:
    std::map<int32_t, std::unique_ptr<CTransaction>> transactions_;
    int32_t nextTransaction_ = 0;

  private:
    CTransaction* TransactionToFill(int32_t number) const;

    std::u16string name_;
};

class CHARTCommand : public CCommand {
  public:
    explicit CHARTCommand(int32_t number);   // with transaction 0
    int32_t AddTransaction(int32_t number);  // 0: the next free number; replaces one of the same number
    void AddResponseCode(std::unique_ptr<CHARTResponseCode> code);
    const CHARTResponseCode* FindResponseCode(int32_t code) const;
    int32_t GetNumber() const { return number_; }

  private:
    int32_t number_;
    ResponseCodes responseCodes_;
};

class CCommandStore {
  public:
    explicit CCommandStore(ICommonServices& services) : services_(services) {}
    virtual ~CCommandStore() = default;
    // The first command of a number stays.
    virtual void AddCommand(std::unique_ptr<CCommand> command, int32_t number);
    virtual CCommand* FindCommand(int32_t number) const;
    virtual void RemoveCommand(int32_t number);

  private:
    std::map<int32_t, std::unique_ptr<CCommand>> commands_;
    ICommonServices& services_;
};
