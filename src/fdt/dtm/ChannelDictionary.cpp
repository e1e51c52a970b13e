/*
 * Keeps a DTM's channels in a list and hands them out by id or by position. Adding moves a known
 * id to the end, so positions can shift: A, B, C becomes B, C, A when A is added again.
 */
#include "fdt/dtm/ChannelDictionary.h"

#include <algorithm>

#include "platform/com/Bstr.h"

HRESULT CChannelDictionary::Count(int32_t* result) {
    if (!result) return E_POINTER;
    *result = static_cast<int32_t>(channels_.size());
    return S_OK;
}

HRESULT CChannelDictionary::Item(const _variant_t& index, IFdtChannel** result) {
    if (!result) return E_POINTER;
    *result = nullptr;
    // Numbers count from 1. A 0 wraps round to a huge value, fails the comparison and ends as
    // E_INVALIDARG.
    const auto found = index.GetType() == VT_BSTR ? std::ranges::find(channels_, index.ToText(),
                                                                      &decltype(channels_)::value_type::first)
                       : index.GetBits() - 1 < channels_.size()
                           ? channels_.begin() + static_cast<ptrdiff_t>(index.GetBits() - 1)
                           : channels_.end();
    if (found == channels_.end()) return E_INVALIDARG;
    *result = com_ptr<IFdtChannel>(found->second).Detach();
    return S_OK;
}

HRESULT CChannelDictionary::AddChannel(BSTR channelId, IFdtChannel* channel) {
    if (!channel) return E_POINTER;
    std::erase_if(channels_, [&](const auto& entry) { return entry.first == TextOf(channelId); });
    channels_.emplace_back(TextOf(channelId), channel);
    return S_OK;
}

HRESULT CChannelDictionary::Clear() {
    channels_.clear();
    return S_OK;
}
