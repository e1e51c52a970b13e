// The channels of a DTM, as its frame gets them.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "contracts/FdtChannel.h"

class CChannelDictionary : public ComObject<IChannelCollection, IChannelDictionary> {
  public:
    HRESULT Count(int32_t* result) override;
    HRESULT Item(const _variant_t& index, IFdtChannel** result) override;
    HRESULT AddChannel(BSTR channelId, IFdtChannel* channel) override;  // in place of one with the same id
    HRESULT Clear() override;

  private:
    std::vector<std::pair<std::u16string, com_ptr<IFdtChannel>>> channels_;
};
