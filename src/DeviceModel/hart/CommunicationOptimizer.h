// Remembers, for one pass, which parameters a read command has already brought, so that no command is sent
// for nothing. No operation raises.
#pragma once

#include <cstdint>
#include <set>
#include <vector>

#include "foundation/Threading.h"

class CCommandAssembler;
class CCommandSelector;
class ICommandBasedCommunication;
class ICommunication;
class IParameters;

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

// Those whose read commands together bring them all, each command sent once. They count as read from now on.
std::vector<int32_t> SelectNeededReads(ICommunicationOptimizer& optimizer, const std::vector<int32_t>& ids);
// The same for a whole pass: what others have asked for comes after it, or never.
std::vector<int32_t> PlanReads(ICommunication& communication, const std::vector<int32_t>& ids);

class CCommunicationOptimizer : public ICommunicationOptimizer {
  public:
    // The communication, when there is one, has the last word on which command reads a parameter.
    CCommunicationOptimizer(const CCommandSelector& selector, const CCommandAssembler& assembler,
                            const IParameters& parameters, ICommandBasedCommunication* communication);

    void ForgetParameter(int32_t parameterId) override;
    void MarkParameterRead(int32_t parameterId) override;
    bool IsReadNeeded(int32_t parameterId) override;
    void Clear() override;
    void ForgetReadCommand(int32_t parameterId) override;

  private:
    struct Reply {
        std::vector<uint32_t> parameterIds;
        bool hasUnreachableElement = false;
    };
    Reply GetReadReply(int32_t parameterId) const;  // raises when no command reads the parameter

    std::set<uint32_t> read_;
    const CCommandSelector& selector_;
    const CCommandAssembler& assembler_;
    const IParameters& parameters_;
    ICommandBasedCommunication* communication_;
    Threading::CCriticalSection lock_;  // over `read_`; nobody is called while it is held
};
