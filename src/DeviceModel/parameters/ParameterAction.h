// The device methods that run around the editing, reading and writing of a parameter. Method id 0: none.
#pragma once

#include <cstdint>

class IOperations;

class IParameterAction {
  public:
    virtual ~IParameterAction() = default;
    virtual void SetPreEditAction(int32_t methodId, IOperations* executor) = 0;
    virtual int32_t GetPreEditAction() const = 0;
    virtual void AddPostEditAction(int32_t methodId, IOperations* executor) = 0;
    virtual int32_t GetPostEditAction() const = 0;  // the one added last
    virtual void SetPreReadAction(int32_t methodId) = 0;
    virtual int32_t GetPreReadAction() const = 0;
    virtual void SetPreWriteAction(int32_t methodId) = 0;
    virtual int32_t GetPreWriteAction() const = 0;
    virtual void SetPostReadAction(int32_t methodId) = 0;
    virtual int32_t GetPostReadAction() const = 0;
    virtual void SetPostWriteAction(int32_t methodId) = 0;
    virtual int32_t GetPostWriteAction() const = 0;
};
