#include "DeviceModel/parameters/ParameterFactory.h"

#include <type_traits>

#include "DeviceModel/parameters/IndexParameter.h"

template <class Parameter, class... Arguments>
Parameter* CParameterFactory::Add(int32_t id, std::u16string_view name, Arguments... arguments) {
    memory_.AddParameter(std::make_unique<Parameter>(memory_, id, name, arguments...), id);
    constexpr bool isNumeric = std::is_base_of_v<CNumericParameter, Parameter>;
    if (services_ && !(isNumeric && name.empty())) services_->GetLookup()->AddName(id, name);
    // The memory of a method's variables keeps the first one of a name.
    return dynamic_cast<Parameter*>(memory_.LookupParameter(id));
}

CNumericParameter* CParameterFactory::CreateNumericParameter(int32_t id, std::u16string_view name,
                                                             DataType dataType) {
    const auto integer = [](CNumericParameter* parameter, std::u16string_view format) {
        if (parameter) parameter->SetDisplayFormat(format);
        return parameter;
    };
    switch (dataType) {
        case DataType::UInt8:
            return integer(Add<CUInt8Parameter>(id, name), u"%u");
        case DataType::UInt16:
            return integer(Add<CUInt16Parameter>(id, name), u"%u");
        case DataType::UInt24:
            return integer(Add<CUInt24Parameter>(id, name), u"%u");
        case DataType::UInt32:
            return integer(Add<CUInt32Parameter>(id, name), u"%u");
        case DataType::Int8:
            return integer(Add<CInt8Parameter>(id, name), u"%d");
        case DataType::Int16:
            return integer(Add<CInt16Parameter>(id, name), u"%d");
        case DataType::Int24:
            return integer(Add<CInt24Parameter>(id, name), u"%d");
        case DataType::Int32:
            return integer(Add<CInt32Parameter>(id, name), u"%d");
        case DataType::Float:
            return Add<CFloatParameter>(id, name);
        case DataType::Double:
            return Add<CDoubleParameter>(id, name);
        default:
            return nullptr;
    }
}

CEnumParameter* CParameterFactory::CreateEnumParameter(int32_t id, std::u16string_view name,
                                                       DataType dataType) {
    switch (dataType) {
        case DataType::Enum8:
            return Add<CEnum8Parameter>(id, name);
        case DataType::Enum16:
            return Add<CEnum16Parameter>(id, name);
        case DataType::Enum24:
            return Add<CEnum24Parameter>(id, name);
        case DataType::Enum32:
            return Add<CEnum32Parameter>(id, name);
        default:
            return nullptr;
    }
}

CBitEnumParameter* CParameterFactory::CreateBitEnumParameter(int32_t id, std::u16string_view name,
                                                             DataType dataType) {
    switch (dataType) {
        case DataType::BitEnum8:
            return Add<CBitEnum8Parameter>(id, name);
        case DataType::BitEnum16:
            return Add<CBitEnum16Parameter>(id, name);
        case DataType::BitEnum24:
            return Add<CBitEnum24Parameter>(id, name);
        case DataType::BitEnum32:
            return Add<CBitEnum32Parameter>(id, name);
        default:
            return nullptr;
    }
}

CStringParameter* CParameterFactory::CreateStringParameter(int32_t id, std::u16string_view name,
                                                           DataType dataType, uint32_t length) {
    const auto filled = [](CStringParameter* parameter) {
        if (parameter) parameter->ApplyDefaultValue();
        return parameter;
    };
    switch (dataType) {
        case DataType::PackedAscii:
            return filled(Add<CStringPackedAsciiParameter>(id, name, length));
        case DataType::Ascii:
            return filled(Add<CStringAsciiParameter>(id, name, length));
        case DataType::BitString:
            return filled(Add<CStringBitStringParameter>(id, name, length));
        case DataType::OctetString:
            return filled(Add<COctetStringParameter>(id, name, length));
        default:
            return nullptr;
    }
}

CDateParameter* CParameterFactory::CreateDateParameter(int32_t id, std::u16string_view name) {
    CDateParameter* parameter = Add<CDateParameter>(id, name);
    if (parameter) parameter->ApplyDefaultValue();
    return parameter;
}

CNumericParameter* CParameterFactory::CreateIndexParameter(int32_t id, std::u16string_view name,
                                                           uint32_t size, int32_t indexArrayId) {
    switch (size) {
        case 1:
            return Add<CIndex8Parameter>(id, name, indexArrayId);
        case 2:
            return Add<CIndex16Parameter>(id, name, indexArrayId);
        case 3:
            return Add<CIndex24Parameter>(id, name, indexArrayId);
        case 4:
            return Add<CIndex32Parameter>(id, name, indexArrayId);
        default:
            return nullptr;
    }
}

CHARTIndexArray* CParameterFactory::CreateHARTIndexArray(int32_t id, std::u16string_view name) {
    return Add<CHARTIndexArray>(id, name);
}

CStandardCollectionParameter* CParameterFactory::CreateStandardCollection(int32_t id,
                                                                          std::u16string_view name) {
    return Add<CStandardCollectionParameter>(id, name);
}
