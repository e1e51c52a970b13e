// Runs one piece of work on a thread that nobody waits for.
#pragma once

#include <memory>

class IDecoupledFunctionObject {
  public:
    virtual ~IDecoupledFunctionObject() = default;
    virtual void Invoke() = 0;
};

class CInvokeDecoupler {
  public:
    virtual ~CInvokeDecoupler() = default;
    // False: there is nothing to do, or the thread could not be started and the work is still the caller's.
    // What the work throws is logged.
    bool Invoke(std::unique_ptr<IDecoupledFunctionObject>&& work);
};
