/*
 * Decides which calls to the frame the DTM may make in its present state, and supplies their
 * names. Both answers come from one table whose row numbers are the values of OutgoingCall, so the
 * order of the rows must match that enumeration.
 */
#include "fdt/documents/FdtVersionExtender.h"

#include <iterator>

#include "fdt/dtm/DTMStateSets.h"

namespace {

using namespace DTMStateSets;
using enum DTMState;

// `allowedIn` is a set of states, joined with | and tested with Contains.
struct CallRow {
    const char16_t* text;
    uint16_t allowedIn;
};

// By OutgoingCall.
constexpr CallRow kCalls[] = {
    {u"IFdtContainer::GetXMLSchemaPath", kFromEnabled | Set(ExistingCreated)},
    {u"IFdtContainer::LockDataSet", kFromRunning},
    {u"IFdtContainer::SaveRequest", kFromRunning},
    {u"IFdtContainer::UnlockDataSet", kFromRunning},
    {u"IDtmEvents::OnApplicationClosed", kFromRunning},
    {u"IDtmEvents::OnDownloadFinished", Set(Online)},
    {u"IDtmEvents::OnErrorMessage", kFromEnabled | Set(ExistingCreated)},
    {u"IDtmEvents::OnFunctionChanged", kFromRunning},
    {u"IDtmEvents::OnChannelFunctionChanged", kFromRunning},
    {u"IDtmEvents::OnInvokedFunctionFinished", kFromRunning},
    {u"IDtmEvents::OnNavigation", kFromConfigured},
    {u"IDtmEvents::OnOnlineStateChanged", kCommunication},
    {u"IDtmEvents::OnParameterChanged", kFromRunning},
    {u"IDtmEvents::OnPreparedToRelease", Set(Zombie)},
    {u"IDtmEvents::OnPreparedToReleaseCommunication", kCommunication},
    {u"IDtmEvents::OnPrint", kFromRunning},
    {u"IDtmEvents::OnProgress", kFromConfigured},
    {u"IDtmEvents::OnScanResponse", Set(Online)},
    {u"IDtmEvents::OnUploadFinished", Set(Online)},
    {u"IDtmAuditTrailEvents", kFromConfigured},
    {u"IFdtActiveX", kFromRunning},
    {u"IFdtActiveX2", kFromRunning},
    {u"IFdtBulkData", kFromEnabled},
    {u"IFdtDialog", kFromRunning},
    {u"IFdtTopology", kFromConfigured},
    {u"IDtmSingleDeviceDataAccessEvents::OnItemListResponse", kFromConfigured},
    {u"IDtmSingleDeviceDataAccessEvents::OnDeviceItemListChanged", kFromConfigured},
    {u"IDtmSingleDeviceDataAccessEvents::OnReadResponse", kNotLeaving},
    {u"IDtmSingleDeviceDataAccessEvents::OnWriteResponse", kNotLeaving},
    {u"IDtmSingleInstanceDataAccessEvents", kFromConfigured},
};
// Catches a row added or dropped, but not two that changed places. Counting starts at 0: Topology
// is 24 and has to meet the row of IFdtTopology.
static_assert(std::size(kCalls) == 30);

// Null for a value outside the table. A negative one turns into a huge size_t and fails the same
// comparison.
const CallRow* Find(OutgoingCall call) {
    const auto place = static_cast<size_t>(call);
    return place < std::size(kCalls) ? &kCalls[place] : nullptr;
}

}  // namespace

std::u16string CFdtVersionExtenderBase::GetOutgoingConditionName(OutgoingCall call) {
    const CallRow* const row = Find(call);
    return row ? row->text : u"? Unknown Condition ?";
}

// The state is asked anew on each call, so the answer can change between two calls. A call without
// a row is refused.
bool CFdtVersionExtender_1_2_1::IsOutgoingCallAllowed(OutgoingCall call) const {
    const CallRow* const row = Find(call);
    return row && Contains(row->allowedIn, status_.GetState());
}
