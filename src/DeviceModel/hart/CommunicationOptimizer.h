// Remembers, for one pass, which parameters a read command has already brought, so that no command is sent
// for nothing. No operation raises.
#pragma once

#include <cstdint>

class ICommunicationOptimizer {
  public:
    virtual ~ICommunicationOptimizer() = default;
    virtual void ForgetParameter(int32_t parameterId) = 0;
    virtual void MarkParameterRead(int32_t parameterId) = 0;
    // True: the parameter's read command still brings something new. Records everything that its reply
    // carries.
    virtual bool IsReadNeeded(int32_t parameterId) = 0;
    virtual void Clear() = 0;
    virtual void ForgetReadCommand(int32_t parameterId) = 0;
};
