// What every object of the device model reaches: its log and the names of its items.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/Logger.h"

using Severity = LogLevel;

class IDeviceModelLogger {
  public:
    virtual ~IDeviceModelLogger() = default;
    virtual void Log(Severity severity, std::u16string_view message, std::u16string_view detail) = 0;
    virtual void LogInfo(std::u16string_view message, std::u16string_view detail) = 0;
};

// Ids and names of parameters, menus and commands, both ways. The first name of an id and the first id of a
// name stay.
class INameLookup {
  public:
    virtual ~INameLookup() = default;
    virtual std::u16string GetName(int32_t id) const = 0;              // "No name for ..." when there is none
    virtual int32_t GetIDForName(std::u16string_view name) const = 0;  // raises for an unknown name
    virtual void AddName(int32_t id, std::u16string_view name) = 0;
    virtual void RemoveName(std::u16string_view name) = 0;
    virtual bool HasName(std::u16string_view name) const = 0;
    virtual bool HasId(int32_t id) const = 0;
};

class ICommonServices {
  public:
    virtual ~ICommonServices() = default;
    virtual IDeviceModelLogger* GetLogger() = 0;
    virtual INameLookup* GetLookup() = 0;
};

class CDeviceModelLogger : public IDeviceModelLogger {
  public:
    CDeviceModelLogger();
    ~CDeviceModelLogger() override;
    void Log(Severity severity, std::u16string_view message, std::u16string_view detail) override;
    void LogInfo(std::u16string_view message, std::u16string_view detail) override;
};

class CLookupService : public INameLookup {
  public:
    std::u16string GetName(int32_t id) const override;
    int32_t GetIDForName(std::u16string_view name) const override;
    void AddName(int32_t id, std::u16string_view name) override;
    void RemoveName(std::u16string_view name) override;
    bool HasName(std::u16string_view name) const override;
    bool HasId(int32_t id) const override;

  private:
    std::map<int32_t, std::u16string> names_;
    std::map<std::u16string, int32_t, std::less<>> ids_;
};

class CCommonServices : public ICommonServices {
  public:
    CCommonServices();
    ~CCommonServices() override;
    IDeviceModelLogger* GetLogger() override { return logger_.get(); }
    INameLookup* GetLookup() override { return lookup_.get(); }

  private:
    std::unique_ptr<CLookupService> lookup_;
    std::unique_ptr<CDeviceModelLogger> logger_;
};
