// Runs work on the thread that made it, as a call of its caller: locks that the caller holds let it in.
#pragma once

#include <functional>

#include "platform/com/Apartment.h"

struct IRunner : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{5B0A2F0E-1C4B-4B5B-9F0F-3D2E6C7A8B01}"_guid;
    virtual HRESULT Run(const std::function<void()>& work) = 0;
};

struct RunnerProxy final : com::Proxy<IRunner> {
    using Proxy::Proxy;
    HRESULT Run(const std::function<void()>& work) override {
        return Call([&](IRunner& target) { return target.Run(work); });
    }
};
inline const com::ProxyRegistration<RunnerProxy> runnerRegistration;

struct Runner final : ComObject<IRunner> {
    HRESULT Run(const std::function<void()>& work) override {
        work();
        return S_OK;
    }
};
