// The parameters that the user wants to watch. Its callers serialise their calls.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class IControlNotifications;
class IParameters;

class IObserveService {
  public:
    virtual ~IObserveService() = default;
    virtual void AddObserved(int32_t parameterId) = 0;
    virtual void RemoveObserved(int32_t parameterId) = 0;
    virtual std::u16string GetObserveXML() = 0;  // empty when it can't be built
};

struct CObserveEnvironment {
    IParameters& parameters;
    IControlNotifications* uiManager;
};

class CObserveService : public IObserveService {
  public:
    explicit CObserveService(const CObserveEnvironment& environment) : environment_(environment) {}
    void AddObserved(int32_t parameterId) override;
    void RemoveObserved(int32_t parameterId) override;
    std::u16string GetObserveXML() override;

  private:
    void TellControls() const;

    CObserveEnvironment environment_;
    std::vector<int32_t> observed_;  // in the order they were added
};
