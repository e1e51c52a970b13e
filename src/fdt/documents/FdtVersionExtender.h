// The FDT version in which the DTM shows itself to the frame, and what follows from it: how documents are
// rewritten for the frame, and which calls to the frame the DTM may make in its present state.
#pragma once

#include <string>

#include "fdt/documents/XMLTagFilter.h"
#include "fdt/dtm/DTMStatus.h"

// Calls to the frame that the code names, by their row in the permission table. The table has the others too.
enum class OutgoingCall { LockDataSet = 1, UnlockDataSet = 3, ActiveX = 20, Dialog = 23, Topology = 24 };

class CFdtVersionExtenderBase {
  public:
    virtual ~CFdtVersionExtenderBase() = default;
    virtual FdtVersion GetFdtVersion() const = 0;
    // For documents that the frame's schemas refuse. Lives as long as this.
    virtual const CXMLTagFilterBase& GetTagFilter() const = 0;
    virtual bool IsOutgoingCallAllowed(OutgoingCall call) const = 0;
    static std::u16string GetOutgoingConditionName(OutgoingCall call);
};

class CFdtVersionExtender_1_2 final : public CFdtVersionExtenderBase {
  public:
    explicit CFdtVersionExtender_1_2(const IDTMStatus& status) : filter_(status) {}

    FdtVersion GetFdtVersion() const override { return FdtVersion::Fdt_1_2; }
    const CXMLTagFilterBase& GetTagFilter() const override { return filter_; }
    bool IsOutgoingCallAllowed(OutgoingCall) const override { return true; }

  private:
    const CXMLTagFilter_1_2 filter_;
};

class CFdtVersionExtender_1_2_1 final : public CFdtVersionExtenderBase {
  public:
    explicit CFdtVersionExtender_1_2_1(const IDTMStatus& status) : status_(status) {}

    FdtVersion GetFdtVersion() const override { return FdtVersion::Fdt_1_2_1; }
    const CXMLTagFilterBase& GetTagFilter() const override { return filter_; }
    bool IsOutgoingCallAllowed(OutgoingCall call) const override;

  private:
    const IDTMStatus& status_;
    const CXMLTagFilter_1_2_1 filter_;
};
