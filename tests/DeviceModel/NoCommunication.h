// A communication service without a device: nothing is sent, and every value counts as taken.
#pragma once

#include "DeviceModel/hart/Communication.h"
#include "DeviceModel/hart/CommunicationOptimizer.h"
#include "DeviceModel/hart/ExchangeReport.h"

// Lets code that needs a communication service run alone: reads leave parameters as they are,
// writes report success, and requests are refused. The observer is owned here and is null until
// one is set.
class NoCommunication : public ICommunication {
  public:
    void ReadParameter(int32_t) override {}
    bool WriteParameter(int32_t, bool) override { return true; }
    bool HandleCommunicationRequest(const CCommunicationRequest&) override { return false; }
    ICommunicationOptimizer* GetObserver() const override { return observer_.get(); }
    void SetObserver(std::unique_ptr<ICommunicationOptimizer> observer) override {
        // Destroys the previous observer, so pointers obtained earlier become invalid.
        observer_ = std::move(observer);
    }
    CExchangeReport& GetReport() override { return report_; }

  private:
    std::unique_ptr<ICommunicationOptimizer> observer_;
    CExchangeReport report_{nullptr, nullptr};
};
