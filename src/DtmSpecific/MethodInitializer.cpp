#include "DtmSpecific/MethodInitializer.h"

#include "DeviceModel/methods/MethodStore.h"
#include "DtmSpecific/GuardedInitialization.h"
#include "DtmSpecific/methods/MethodTable.h"

void CMethodInitializer::Initialize() {
    InitializeGuarded(u"CMethodInitializer::Initialize", [this] {
        for (const Procedures::MethodRow& row : Procedures::Methods) {
            auto method = std::make_unique<CActuatorMethod>(GetEnvironment(), row.id, row.name, row.body);
            method->SetLabel(row.label);
            method->SetHelp(row.help);
            method->SetShowStartScreen(row.showsStartScreen);
            GetEnvironment().GetMethodStore().AddMethod(row.id, std::move(method));
        }
    });
}
