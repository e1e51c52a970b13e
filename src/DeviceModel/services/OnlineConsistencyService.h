// Makes the online data set consistent in one run: reads a chosen set of parameters from one device, runs all
// updaters, commits.
#pragma once

#include <atomic>
#include <cstdint>
#include <string_view>
#include <vector>

class CBaseLibraryInterfaces;
class CHartAccessSynchron;
class ICommunication;
class IVirtualMemory;
enum class ControlNotification : int32_t;

class IOnlineConsistencyService {
  public:
    enum class Mode : int32_t {
        ParametersWithUpdaters = 0,  // highest updater order first
        ReadableParameters = 1,
    };

    virtual ~IOnlineConsistencyService() = default;
    virtual bool CreateConsistentOnlineDataSet() = 0;  // true: the run completed
    virtual bool IsConsistent() const = 0;
    virtual void SetInconsistent() = 0;
    virtual void SetConsistent() = 0;
    // Any thread. The run ends before the next parameter is read; without a run it ends the next one.
    virtual void Abort() = 0;
    virtual void ForgetAbort() = 0;  // there is no next one for it any more
    virtual Mode GetMode() const = 0;
    virtual void SetMode(Mode mode) = 0;
};

class COnlineConsistencyService : public IOnlineConsistencyService {
  public:
    COnlineConsistencyService(ICommunication& communication, IVirtualMemory& memory,
                              const CBaseLibraryInterfaces& interfaces, const CHartAccessSynchron* access)
        : communication_(communication), memory_(memory), interfaces_(interfaces), access_(access) {}

    bool CreateConsistentOnlineDataSet() override;
    bool IsConsistent() const override { return consistent_; }
    void SetInconsistent() override { consistent_ = false; }
    void SetConsistent() override { consistent_ = true; }
    void Abort() override { aborted_ = true; }
    void ForgetAbort() override { aborted_ = false; }
    Mode GetMode() const override { return mode_; }
    void SetMode(Mode mode) override { mode_ = mode; }

  private:
    void SignalStart();
    std::vector<int32_t> SelectParametersToRead() const;
    void ReadParameters(const std::vector<int32_t>& ids);
    void SignalResult(bool succeeded);
    void CheckAborted(const char16_t* caller);
    void ReportProgress(std::u16string_view title, uint16_t percent, bool show) const;
    void TellControls(ControlNotification kind, std::u16string_view payload) const;

    ICommunication& communication_;
    IVirtualMemory& memory_;  // the online one
    const CBaseLibraryInterfaces& interfaces_;
    const CHartAccessSynchron* const access_;  // a run stays with the device that it finds there
    std::atomic<bool> consistent_ = false;
    std::atomic<Mode> mode_ = Mode::ParametersWithUpdaters;
    std::atomic<bool> aborted_ = false;
};
