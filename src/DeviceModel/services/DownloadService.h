// Writes the listed parameters of the data set to the device. What the device has taken stays there, however
// the download ends.
#pragma once

#include "DeviceModel/hart/CommandSelector.h"
#include "DeviceModel/services/TransferService.h"

class CDownloadService : public CTransferService, public IDownloadService {
  public:
    explicit CDownloadService(const CUpDownLoadEnvironment& environment, const Clock& clock = SystemClock());

    bool PerformDownloadToDevice(std::u16string_view invokeId, bool& aborted) override;
    bool HandleUnappliedData() override;  // asks the user before it drops unapplied edits

  private:
    bool TransferParameter(int32_t parameterId) override;
};

class CHARTDownloadService : public CDownloadService {
  public:
    using CDownloadService::CDownloadService;

    void AddCommand(const CCommandIdentifier& command) { commands_.push_back(command); }  // after all items
    bool PerformDownloadToDevice(std::u16string_view invokeId, bool& aborted) override;

  private:
    std::vector<CCommandIdentifier> commands_;
};
