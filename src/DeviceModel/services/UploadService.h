// Reads the listed parameters from the device into the data set. It succeeds when the device sent everything
// that a download would write; other values that don't come are marked invalid, and the user hears which and
// why. An upload that doesn't succeed leaves the data set as it was before.
#pragma once

#include <set>

#include "DeviceModel/hart/CommandSelector.h"
#include "DeviceModel/parameters/BinaryBuffer.h"
#include "DeviceModel/services/TransferService.h"

class IVirtualMemory;

class CUploadService : public CTransferService, public IUploadService {
  public:
    CUploadService(const CUpDownLoadEnvironment& environment, const ITransferService& download,
                   const Clock& clock = SystemClock());

    bool PerformUploadFromDevice(std::stop_token stop) override;

  private:
    struct Image {
        CBinaryBuffer edited;
        CBinaryBuffer values;
        std::set<int32_t> invalid;  // parameters
    };

    IVirtualMemory& DataSet() const;
    void RequireDownloadedValues();

    void Begin() override;
    bool TransferParameter(int32_t parameterId) override;
    void Complete() override;
    void Undo(bool aborted) override;
    void Publish(bool aborted) override;

    const ITransferService& download_;
    Image image_;  // before the running pass
};

// Sends no read command twice in a pass: parameters that come along with others aren't read by themselves.
class CHartUploadService : public CUploadService {
  public:
    using CUploadService::CUploadService;

    void AddCommand(const CCommandIdentifier& command) { commands_.push_back(command); }  // after all items
    bool PerformUploadFromDevice(std::stop_token stop) override;

  private:
    void LogFailure(const CBaseException&) const override {}  // the item that failed is in the log already

    std::vector<CCommandIdentifier> commands_;
};
