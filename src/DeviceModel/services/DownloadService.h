// Writes the listed parameters of the data set to the device. What the device has taken stays there, however
// the download ends; the user reads which it hasn't.
#pragma once

#include <set>

#include "DeviceModel/hart/CommandSelector.h"
#include "DeviceModel/services/TransferService.h"

class CDownloadService : public CTransferService, public IDownloadService {
  public:
    explicit CDownloadService(const CUpDownLoadEnvironment& environment, const Clock& clock = SystemClock());

    bool PerformDownloadToDevice(std::stop_token stop) override;
    void SetDeviceData(const std::vector<int32_t>& parameterIds) override;
    bool DoesDeviceDiffer() const override;
    bool HasSent(int32_t parameterId) const override { return sent_.contains(parameterId); }

  private:
    void Begin() override;
    bool TransferParameter(int32_t parameterId) override;
    void Complete() override;
    void Undo(bool aborted) override;
    bool DoesDeviceDifferIn(const std::vector<int32_t>& parameterIds) const;

    std::vector<int32_t> deviceData_;
    std::set<int32_t> sent_, written_;         // in the last pass
    std::vector<CPrimitiveParameter*> known_;  // values of the data set, before it
};

class CHARTDownloadService : public CDownloadService {
  public:
    using CDownloadService::CDownloadService;

    void AddCommand(const CCommandIdentifier& command) { commands_.push_back(command); }  // after all items
    bool PerformDownloadToDevice(std::stop_token stop) override;

  private:
    std::vector<CCommandIdentifier> commands_;
};
