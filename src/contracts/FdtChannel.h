// A channel of a DTM, and the collection that the frame gets them in. Every text is an XML document, or a
// plain id where the name says so. A result is VARIANT_TRUE when the channel agrees.
#pragma once

#include "platform/com/Bstr.h"
#include "platform/com/Unknown.h"
#include "platform/com/Variant.h"

struct IFdtChannel : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{036D1488-387B-11D4-86E1-00E0987270B9}"_guid;

    virtual HRESULT GetChannelPath(BSTR* result) = 0;  // the DTM's system tag, "/" and the channel's id
    virtual HRESULT GetChannelParameters(BSTR parameterPath, BSTR protocolId, BSTR* result) = 0;
    virtual HRESULT SetChannelParameters(BSTR parameterPath, BSTR protocolId, BSTR parameters,
                                         VARIANT_BOOL* result) = 0;
};

// The DTMs below a channel, by their system tags.
struct IFdtChannelSubTopology : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{036D1484-387B-11D4-86E1-00E0987270B9}"_guid;

    virtual HRESULT ScanRequest(BSTR invokeId, VARIANT_BOOL* result) = 0;
    virtual HRESULT ValidateAddChild(BSTR systemTag, VARIANT_BOOL* result) = 0;
    virtual HRESULT ValidateRemoveChild(BSTR systemTag, VARIANT_BOOL* result) = 0;
    virtual HRESULT OnAddChild(BSTR systemTag) = 0;
    virtual HRESULT OnRemoveChild(BSTR systemTag) = 0;
};

struct IFdtChannelSubTopology2 : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{6359FBF1-D373-4202-90E8-E696C37739D4}"_guid;

    virtual HRESULT SetChildrenAddresses(BSTR deviceList, BSTR* result) = 0;
};

struct IFdtFunctionBlockData : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{036D1475-387B-11D4-86E1-00E0987270B9}"_guid;

    virtual HRESULT SetFailSafeData(BSTR failSafeData, VARIANT_BOOL* result) = 0;
    virtual HRESULT GetFailSafeData(BSTR parameterPath, BSTR* result) = 0;
};

struct IFdtChannelScan : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{64A4310D-F9EE-411D-B4F9-51D3360DF359}"_guid;

    virtual HRESULT ScanRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) = 0;
    virtual HRESULT CancelAction(BSTR invokeId, VARIANT_BOOL* result) = 0;
};

// How a DTM sets up its own channels.
struct IChannelConfiguration : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{1FDCA682-BC31-4637-8A27-A7A143D008E4}"_guid;

    virtual HRESULT SetParameterXML(BSTR parameters) = 0;
    virtual HRESULT GetParameterXML(BSTR* result) = 0;
    virtual HRESULT IsChannelProtected(VARIANT_BOOL* result) = 0;
    virtual HRESULT GetCreationFlags(int32_t* result) = 0;
    virtual HRESULT GetChannelId(BSTR* result) = 0;
    virtual HRESULT SetChannelId(BSTR channelId) = 0;  // the first one stays
    virtual HRESULT GetChannelTag(BSTR* result) = 0;
    virtual HRESULT SetChannelTag(BSTR tag) = 0;
    virtual HRESULT GetSupportedProtocolsXML(BSTR* result) = 0;
    virtual HRESULT AddSupportedProtocol(BSTR busCategory, BSTR busCategoryName) = 0;
};

struct IChannelCollection : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{E4F31A10-45BF-11D4-BBB3-0060080993FF}"_guid;

    virtual HRESULT Count(int32_t* result) = 0;
    // By its place, from 1 on, or by its id.
    virtual HRESULT Item(const _variant_t& index, IFdtChannel** result) = 0;
};

// How a DTM fills its collection.
struct IChannelDictionary : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{230EF792-64B5-4769-8777-704D4C9E8265}"_guid;

    virtual HRESULT AddChannel(BSTR channelId, IFdtChannel* channel) = 0;
    virtual HRESULT Clear() = 0;
};

inline constexpr GUID CLSID_ChannelDictionary = "{1F876E6A-6836-4A46-A725-71C7CC9E8772}"_guid;  // both
