// A DTM's calls without a frame application around them, and its answers in C++ terms.
#pragma once

#include "contracts/DtmServices.h"
#include "frame/DtmSite.h"
#include "platform/com/Classes.h"
#include "platform/text/Format.h"
#include "platform/text/Text.h"

// The %s takes the name of the device type. It goes into an attribute as it is, so it mustn't
// contain an apostrophe or other characters that XML reserves.
inline constexpr char16_t kDeviceType[] =
    u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
    u"<fdt:VersionInformation name='%s' vendor='Valdren Controls' version='1' date='2020-01-01'/>"
    u"<fdt:BusCategories><fdt:BusCategory busCategory='036D1498-387B-11D4-86E1-00E0987270B9'/>"
    u"</fdt:BusCategories></fdt:DtmDeviceType>";
inline constexpr char16_t kHart[] = u"036D1498-387B-11D4-86E1-00E0987270B9";
inline constexpr char16_t kUser[] =
    u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'><FDTUserInformation "
    u"userLevel='%s' administrator='0' oemService='0'/></FDT>";
inline constexpr char16_t kPhase[] =
    u"<FDT xmlns='x-schema:FDTOperationPhaseSchema.xml' operationPhase='engineering'/>";
inline constexpr char16_t kCall[] =
    u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml' xmlns:func='x-schema:DTMFunctionsSchema.xml'"
    u" xmlns:ops='x-schema:FDTOperationPhaseSchema.xml'>"
    u"<FDTFunctionCall func:functionId='%d' ops:operationPhase='engineering'/></FDT>";

// A DTM's answers in C++ terms. Whatever it thinks of a call, the call itself succeeds.
class Dtm {
  public:
    explicit Dtm(com_ptr<IDtm> dtm) : dtm_(std::move(dtm)) {}

    // Calls a method of any interface of the DTM whose last parameter is a VARIANT_BOOL for the
    // result, which is added here. A failed call is reported by the EXPECT, apart from the answer
    // itself. The result starts as true, so a DTM that says no has to write it.
    template <class Interface, class... Parameters>
    bool Agrees(HRESULT (Interface::*method)(Parameters...), auto... arguments) const {
        VARIANT_BOOL result = VARIANT_TRUE;
        EXPECT_EQ(((*dtm_.As<Interface>()).*method)(arguments..., &result), S_OK);
        return result == VARIANT_TRUE;
    }
    // The same for methods that end in a BSTR: the text comes back as UTF-8, and is empty if the
    // DTM has written none.
    template <class Interface, class... Parameters>
    std::string Text(HRESULT (Interface::*method)(Parameters...), auto... arguments) const {
        _bstr_t result;
        EXPECT_EQ(((*dtm_.As<Interface>()).*method)(arguments..., result.GetAddress()), S_OK);
        return text::ToUtf8(result.view());
    }

    bool Environment(const com_ptr<DtmSite>& site) const {
        // The _bstr_t is a temporary that lives until the whole call has ended, so its pointer is
        // valid for that long. The other methods here depend on this too.
        return Agrees(&IDtm::Environment, _bstr_t(u"FV-101").GetBSTR(), site.Get());
    }
    bool InitNew(std::u16string_view deviceType) const {
        return Agrees(&IDtm::InitNew, _bstr_t(text::Format(kDeviceType, deviceType)).GetBSTR());
    }
    bool Config(std::u16string_view userLevel = u"planningEngineer") const {
        return Agrees(&IDtm::Config, _bstr_t(text::Format(kUser, userLevel)).GetBSTR());
    }
    bool SetParameters(std::u16string_view document) const {
        // The empty first text goes along because the method expects one before the document.
        return Agrees(&IDtmParameter::SetParameters, _bstr_t().GetBSTR(), _bstr_t(document).GetBSTR());
    }
    std::string Information() const { return Text(&IDtmInformation::GetInformation); }
    std::string Parameters() const { return Text(&IDtmParameter::GetParameters, _bstr_t().GetBSTR()); }
    std::string Functions() const { return Text(&IDtm::GetFunctions, _bstr_t(kPhase).GetBSTR()); }
    std::string Info() const { return Text(&IDTMBaseServices::GetDTMInfo); }
    std::u16string Item(std::u16string_view key) const {
        _variant_t value;
        EXPECT_EQ(Services()->GetItem(_bstr_t(key).GetBSTR(), &value), S_OK);
        return value.ToText();
    }

    std::string DescribeSetting(int32_t parameterId) const {  // of the data set
        int32_t type = 0;
        _bstr_t description;
        // The 1 stands for the data set, as opposed to the 2 that the tests pass for the online
        // values.
        EXPECT_EQ(dtm_.As<IParameterAccess>()->GetParameterDescription(1, parameterId, &type,
                                                                       description.GetAddress()),
                  S_OK);
        return text::ToUtf8(description.view());
    }

    com_ptr<IDTMBaseServices> Services() const { return dtm_.As<IDTMBaseServices>(); }
    com_ptr<IPersistStreamInit> Stored() const { return dtm_.As<IPersistStreamInit>(); }
    // Writing leaves the stream's position at its end, so it is set back to the start before the
    // DTM reads. The HRESULT is handed on, which lets a test expect a refusal.
    HRESULT Load(std::string_view dataSet) const {
        const com_ptr<IStream> stream = CreateMemoryStream();
        stream->Write(dataSet.data(), static_cast<uint32_t>(dataSet.size()), nullptr);
        stream->Seek(0, STREAM_SEEK_SET, nullptr);
        return Stored()->Load(stream.Get());
    }
    // Gives an empty string if the DTM fails to save. Otherwise it reads back from the start into
    // a buffer of 1,000,000 bytes and cuts that to the number actually read: for a data set of
    // 3,000 bytes, 3,000 are left.
    std::string Save() const {
        const com_ptr<IStream> stream = CreateMemoryStream();
        if (FAILED(Stored()->Save(stream.Get(), 0))) return {};
        std::string bytes(1'000'000, '\0');
        uint32_t size = 0;
        stream->Seek(0, STREAM_SEEK_SET, nullptr);
        stream->Read(bytes.data(), static_cast<uint32_t>(bytes.size()), &size);
        return bytes.substr(0, size);
    }

    // Lets a test call IDtm directly where it wants the HRESULT and not an answer in C++ terms.
    const com_ptr<IDtm>& operator->() const { return dtm_; }

  private:
    com_ptr<IDtm> dtm_;
};

// The ProgID is looked up and dereferenced at once, so the servers have to be registered before,
// as a Bench does in its constructor.
inline Dtm Create() {
    return Dtm(CreateInstance<IDtm>(*CLSIDFromProgID(ProgIds::Dtm)));
}
