// Creates parameters in a memory and makes their names known. The order of the calls is the layout of the
// memory's buffer, and so of every stored data set.
#pragma once

#include "DeviceModel/parameters/BitEnumParameter.h"
#include "DeviceModel/parameters/Collection.h"
#include "DeviceModel/parameters/CommonServices.h"
#include "DeviceModel/parameters/DateParameter.h"
#include "DeviceModel/parameters/EnumParameter.h"
#include "DeviceModel/parameters/IVirtualMemory.h"
#include "DeviceModel/parameters/NumericParameter.h"
#include "DeviceModel/parameters/StringParameter.h"

class CParameterFactory {
  public:
    // Without services no names are registered.
    CParameterFactory(IVirtualMemory& memory, ICommonServices* services)
        : memory_(memory), services_(services) {}

    // Each returns the memory's new parameter, or null for a type or size that isn't one of its own.
    CNumericParameter* CreateNumericParameter(int32_t id, std::u16string_view name, DataType dataType);
    CEnumParameter* CreateEnumParameter(int32_t id, std::u16string_view name, DataType dataType);
    CBitEnumParameter* CreateBitEnumParameter(int32_t id, std::u16string_view name, DataType dataType);
    // The length counts characters, of a bit string bits, of an octet string bytes.
    CStringParameter* CreateStringParameter(int32_t id, std::u16string_view name, DataType dataType,
                                            uint32_t length);
    CDateParameter* CreateDateParameter(int32_t id, std::u16string_view name);
    CNumericParameter* CreateIndexParameter(int32_t id, std::u16string_view name, uint32_t size,
                                            int32_t indexArrayId);
    CHARTIndexArray* CreateHARTIndexArray(int32_t id, std::u16string_view name);
    CStandardCollectionParameter* CreateStandardCollection(int32_t id, std::u16string_view name);

  private:
    template <class Parameter, class... Arguments>
    Parameter* Add(int32_t id, std::u16string_view name, Arguments... arguments);

    IVirtualMemory& memory_;
    ICommonServices* services_;
};
