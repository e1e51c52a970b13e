// The functions of the DTM: the document that offers them to the frame, and their execution when the frame
// asks for it. Used on the frame's thread.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "fdt/documents/Functions.h"
#include "fdt/documents/TemplateDocument.h"
#include "foundation/XmlBuilder.h"

class IDTMBaseCallback;

class CFunctionManagerImpl : public CTemplateDocument {
  public:
    // The callback may be null.
    void Initialize(IDTMStatus* status, IDTMNotification* notification, IFunctionControls* controls,
                    IDTMBaseCallback* callback);

    // Each adds a function to the end of the document. An id that is taken raises InvalidKey.
    CFunctionBase& AddFunction(int32_t id, std::u16string_view labelKey, Availability availability,
                               bool printable);
    CFunctionActiveX& AddActiveXFunction(int32_t id, std::u16string_view labelKey, std::u16string_view progId,
                                         Availability availability, bool printable);
    CFunctionActiveX& AddStandardFunction(int32_t id, ApplicationId purpose, std::u16string_view progId,
                                          Availability availability, bool printable);
    void RegisterFunction(std::unique_ptr<IFunction> function);  // for one that the document has already
    void SetDefaultFunctionId(int32_t id);

    // The functions as they are offered now, in the phase that the given document names.
    std::u16string GetXML(std::u16string_view operationPhase);

    // Below, `functionCall` is a document that names a function. What the last GetXML didn't offer can't be
    // done: that raises FunctionNotFound.
    void CheckFunctionAvailable(int32_t id, bool forPrinting) const;
    void ExecuteFunction(std::u16string_view invokeId, std::u16string_view functionCall);
    int32_t GetFunctionId(std::u16string_view functionCall) const;
    // Of the function's control, whether it is offered or not. The class id has no braces.
    std::u16string FindActiveXProgId(std::u16string_view functionCall) const;
    std::u16string FindActiveXClassId(std::u16string_view functionCall) const;

    // Such a document. With `check` the function has to be offered, or printable.
    std::u16string GetFunctionCall(int32_t id, bool check, OperationPhase phase, ApplicationId purpose) const;
    std::u16string GetPrintFunctionCall(int32_t id, bool check, OperationPhase phase,
                                        ApplicationId purpose) const;

  private:
    void AddElement(std::u16string_view name, CXmlBuilder::Attributes attributes, ApplicationId purpose = {});
    template <class Function>
    Function& Add(std::unique_ptr<Function> function, Availability availability,
                  std::u16string_view labelKey);
    IFunction* FindFunction(int32_t id) const;  // null: there is none
    void UpdateFunctionStatus(OperationPhase phase);

    std::map<int32_t, std::unique_ptr<IFunction>> functions_;
    IDTMStatus* status_ = nullptr;
    IDTMNotification* notification_ = nullptr;
    IFunctionControls* controls_ = nullptr;
    IDTMBaseCallback* callback_ = nullptr;
};
