/*
 * Decides who hears how an exchange went. While a Collecting scope has set remarks_, answers and
 * failures are gathered there and results are dropped; otherwise answers open a dialog and the
 * rest becomes an error in the frame. For unasked commands IsNews lets a text through once and
 * remembers it in told_, until OnSuccess clears the command's entries. SignalError bypasses both
 * filters.
 */
#include "DeviceModel/hart/ExchangeReport.h"

#include <utility>

#include "DeviceModel/hart/CommandSelector.h"
#include "DeviceModel/hart/TransferRemarks.h"
#include "DeviceModel/parameters/ParameterNames.h"
#include "fdt/dtm/UserDialog.h"
#include "foundation/DTMNotification.h"
#include "foundation/LanguageSupport.h"

// Keeps the previous target, so nested scopes must end in reverse order.
CExchangeReport::Collecting::Collecting(CExchangeReport& report, CTransferRemarks& remarks)
    : report_(report), before_(std::exchange(report.remarks_, &remarks)) {}

CExchangeReport::Collecting::~Collecting() {
    report_.remarks_ = before_;
}

void CExchangeReport::AddAnswer(const CCommandIdentifier& command, MessageType type,
                                std::u16string_view answer, std::u16string_view message,
                                const std::vector<CPrimitiveParameter*>& values) {
    // Without a value to name, the remark would lack its subject, so it takes the whole message.
    if (remarks_)
        remarks_->Add(CTransferRemarks::Origin::Device, NameParameters(values).empty() ? message : answer,
                      values);
    else if (containerServices_ && IsNews(command, message))
        CUserDialog(containerServices_)
            .ShowDialog(type, GetLanguageText(u"RESPONSE_CODE"), message, MessageButtons::Ok,
                        DefaultButton::Ok);
}

void CExchangeReport::AddFailure(const CCommandIdentifier& command, std::u16string_view reason,
                                 std::u16string_view message,
                                 const std::vector<CPrimitiveParameter*>& values) {
    if (remarks_)
        remarks_->Add(CTransferRemarks::Origin::Line, reason, values);
    else
        AddResult(command, message);
}

void CExchangeReport::AddResult(const CCommandIdentifier& command, std::u16string_view message) {
    if (!remarks_ && IsNews(command, message)) SignalError(message);
}

void CExchangeReport::SignalError(std::u16string_view message) {
    if (notification_) notification_->SignalError(message);
}

bool CExchangeReport::IsNews(const CCommandIdentifier& command, std::u16string_view message) {
    // The insertion is the test: it fails if the same text was told before. Asked commands leave
    // no entry.
    return !command.isUnasked ||
           told_.emplace(command.commandNumber, command.transactionNumber, message).second;
}

void CExchangeReport::OnSuccess(const CCommandIdentifier& command) {
    std::erase_if(told_, [&](const auto& told) {
        return std::get<0>(told) == command.commandNumber && std::get<1>(told) == command.transactionNumber;
    });
}
