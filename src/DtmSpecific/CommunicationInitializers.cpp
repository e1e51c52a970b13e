#include "DtmSpecific/CommunicationInitializers.h"

#include "DeviceModel/DeviceModel.h"
#include "DeviceModel/hart/CommandAssembler.h"
#include "DeviceModel/services/IdentificationService.h"
#include "DtmSpecific/GuardedInitialization.h"
#include "DtmSpecific/Identity.h"
#include "DtmSpecific/TransferLists.h"
#include "DtmSpecific/commands/ActuatorCommands.h"
#include "DtmSpecific/commands/HartCommands.h"

using namespace Commands;

namespace {

// The index of a value is only recorded, and the width of a group follows from its masks.
constexpr int32_t kNoIndex = -1;
constexpr int32_t kByMask = 0;

void AddReplyItem(CCommand& command, int32_t transaction, const Item& item) {
    const Content& content = item.content;
    switch (content.kind) {
        case Content::Kind::Parameter:
            command.AddResponseItem(content.id, transaction, item.bits, kNoIndex, kByMask);
            break;
        case Content::Kind::Constant:
            command.AddResponseConstant(static_cast<uint8_t>(content.id), transaction);
            break;
        case Content::Kind::Indexed: {
            const auto end = std::ranges::find(content.path, IndexEntry().value, &IndexEntry::value);
            command.AddIndexedResponseItem(content.id, {content.path.begin(), end}, transaction, item.bits,
                                           kNoIndex, kByMask);
        }
    }
}

void AddItems(CCommand& command, int32_t transaction, Layout request, Layout reply) {
    for (const Item& item : request)
        command.AddRequestItem(item.content.id, transaction, item.bits, kNoIndex, kByMask);
    for (const Item& item : reply)
        AddReplyItem(command, transaction, item);
}

void Declare(const CommandRow& row, CCommandAssembler& assembler, CCommandSelector& selector) {
    auto command = std::make_unique<CHARTCommand>(row.number);
    const int32_t second = command->AddTransaction(0);  // every command has one, most without any data
    AddItems(*command, 0, row.request, row.reply);
    AddItems(*command, second, row.secondRequest, row.secondReply);

    const bool writes = row.picked == ToWrite;
    if (row.picked != Never)
        for (const Item& item : writes ? row.request : row.reply)
            if (item.content.askedFor)
                selector.AddCommandIdentifier(*item.content.askedFor, row.number, 0, writes);

    for (const CodeRow& code : row.codes)
        command->AddResponseCode(std::make_unique<CHARTResponseCode>(code.code, code.type, code.text, u""));
    assembler.AddCommand(std::move(command), row.number);
}

}  // namespace

void CCommandInitializer::Initialize() {
    InitializeGuarded(u"CCommandInitializer::Initialize", [this] {
        // The order counts: of several commands that read a parameter, the first is sent for it.
        for (const SettingRow& row : Settings) {
            const Item value[] = {{0, All, row.setting}};
            Declare({row.command, ToWrite, value, value, ActuatorCodes}, GetAssembler(), GetSelector());
        }
        for (const CommandRow& row : ActuatorCommands)
            Declare(row, GetAssembler(), GetSelector());
        for (const CommandRow& row : HartCommands)
            Declare(row, GetAssembler(), GetSelector());
    });
}

void CCommunicationServiceInitializer::Initialize() {
    InitializeGuarded(u"CCommunicationServiceInitializer::Initialize", [this] {
        for (const int32_t id : UploadedParameters)
            GetUploadService().AddItem(id);
        for (const int32_t id : DownloadedParameters)
            GetDownloadService().AddItem(id);
        GetDownloadService().SetDeviceData({std::begin(DeviceData), std::end(DeviceData)});
    });
}

void CDeviceModelServicesInitializer::Initialize() {
    InitializeGuarded(u"CDeviceModelServicesInitializer::Initialize", [this] {
        // Nothing is observed until the user asks for it.
        if (auto* identification =
                dynamic_cast<CHARTIdentificationService*>(deviceModel_.GetIdentificationService()))
            identification->SetExpectedIdentity(Identity::DeviceType >> 8, Identity::DeviceType & 0xFF,
                                                Identity::DeviceRevision);
    });
}
