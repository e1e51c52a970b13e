// The steps in which the device description fills the device model. Each is built with what it fills, run
// once and thrown away; nothing is owned.
#pragma once

#include "DeviceModel/parameters/IVirtualMemory.h"

class CCommandAssembler;
class CCommandSelector;
struct CHARTMethodEnvironment;
class ICommonServices;
class IDownloadService;
class IOperations;
class IUploadService;

// Gives the steps one common call, so that whoever runs them needs to know only Initialize and not
// what a step fills.
class IInitializer {
  public:
    virtual ~IInitializer() = default;
    virtual void Initialize() = 0;
};

// Gives derived steps the memory that receives the parameters. The memory is a reference and has
// to outlive the step; the services are a pointer because they may be absent, so a derived class
// checks them before use.
class CParameterInitializerBase : public IInitializer {
  public:
    // Without common services the parameters' names are not registered.
    CParameterInitializerBase(IVirtualMemory& memory, ICommonServices* services, IOperations* operations)
        : memory_(memory), services_(services), operations_(operations) {}

  protected:
    IVirtualMemory& GetMemory() const { return memory_; }
    ICommonServices* GetCommonServices() const { return services_; }
    IOperations* GetOperations() const { return operations_; }

  private:
    IVirtualMemory& memory_;
    ICommonServices* services_;
    IOperations* operations_;
};

// Hands a derived step both the assembler and the selector, so that one run can fill the two
// together. Both must outlive the step.
class CCommandInitializerBase : public IInitializer {
  public:
    CCommandInitializerBase(CCommandAssembler& assembler, CCommandSelector& selector)
        : assembler_(assembler), selector_(selector) {}

  protected:
    CCommandAssembler& GetAssembler() const { return assembler_; }
    CCommandSelector& GetSelector() const { return selector_; }

  private:
    CCommandAssembler& assembler_;
    CCommandSelector& selector_;
};

// Pairs the two transfer directions, upload and download, for a step that fills both. Both
// references are bound for the life of the step.
class CCommunicationServiceInitializerBase : public IInitializer {
  public:
    CCommunicationServiceInitializerBase(IUploadService& upload, IDownloadService& download)
        : upload_(upload), download_(download) {}

  protected:
    IUploadService& GetUploadService() const { return upload_; }
    IDownloadService& GetDownloadService() const { return download_; }

  private:
    IUploadService& upload_;
    IDownloadService& download_;
};

// The builder arrives by reference, so a derived step can use it without a null check.
class CMenuInitializerBase : public IInitializer {
  public:
    explicit CMenuInitializerBase(IMenuBuilder& menuBuilder) : menuBuilder_(menuBuilder) {}

  protected:
    IMenuBuilder& GetMenuBuilder() const { return menuBuilder_; }

  private:
    IMenuBuilder& menuBuilder_;
};

// The environment is handed out as a mutable reference: what a derived step changes there stays
// after the step is gone.
class CMethodInitializerBase : public IInitializer {
  public:
    explicit CMethodInitializerBase(CHARTMethodEnvironment& environment) : environment_(environment) {}

  protected:
    CHARTMethodEnvironment& GetEnvironment() const { return environment_; }

  private:
    CHARTMethodEnvironment& environment_;
};
