// What a menu shows: its view with a control for each element, and the state of its values.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/XmlBuilder.h"

class CParameterBase;
class CParameterDescriptionBuilder;
class CPrimitiveParameter;
class IDevicePictures;
class IMenuItem;
class IOperations;
class IVirtualMemory;
struct MenuElement;

// The worst that is known of a menu's values. The user interfaces know the numbers.
enum class DataStatus : uint32_t {
    Correct = 0,
    Modified = 3,
    SemanticError = 4,
    NotAvailable = 5,
    ModifiedWithSemanticError = 7,
};
struct MenuState {
    DataStatus status = DataStatus::Correct;
    std::u16string errorText;  // of the last value with a semantic error
};
MenuState GetMenuState(const IMenuItem& menu, const CParameterDescriptionBuilder& values);

class CMenuView {
  public:
    // Without operations there are no method buttons, without pictures no picture of the device.
    CMenuView(const IVirtualMemory& memory, const IOperations* operations, const IDevicePictures* pictures)
        : memory_(memory), operations_(operations), pictures_(pictures) {}

    // Raises for an element whose parameter the memory doesn't hold.
    void AddTo(const CXmlBuilder& parent, const IMenuItem& menu) const;

  private:
    class Column;

    void AddElement(const Column& column, const MenuElement& element) const;
    void AddParameter(const Column& column, const MenuElement& element,
                      const CParameterBase& parameter) const;
    void AddPrimitive(const Column& column, const MenuElement& element,
                      const CPrimitiveParameter& parameter) const;
    void AddMethodButton(const Column& column, const MenuElement& element) const;
    void AddDevicePicture(const Column& column) const;

    const IVirtualMemory& memory_;
    const IOperations* operations_;
    const IDevicePictures* pictures_;
};
