// Which values of the open page are live, which of these are awaited, and which are missing. It marks them in
// the documents that go from the DTM to the page; reading and showing them is the edit model's.
//
// Live ones are read again and again. Each is awaited until it has come, and what is computed from them waits
// for all. Missing ones have no value, and are asked for once, until AskAnew.
#pragma once

#include <cstdint>
#include <set>

#include "platform/xml/Dom.h"

namespace onlineui {

class CPageValues {
  public:
    static std::set<uint32_t> FindAll(const IXMLDOMDocument2Ptr& values);
    // Nobody reads the live ones of them any more, so what the DTM still tells gets old.
    static void MarkAsOld(const IXMLDOMDocument2Ptr& values);

    // ---- live and awaited
    void FindLive(const IXMLDOMDocument2Ptr& page);  // and marks the awaited ones
    const std::set<uint32_t>& GetLive() const { return live_; }
    bool IsLive(uint32_t id) const { return live_.contains(id); }
    bool OnReceived(uint32_t id);  // true: it was the last that was awaited
    void AwaitAll() { arrived_.clear(); }

    // ---- missing
    std::set<uint32_t> TakeMissing(const IXMLDOMDocument2Ptr& page);  // those to ask for
    void OnLost(uint32_t id) { requested_.insert(id); }               // its answer didn't come
    bool AskAnew();                                                   // true: some are still missing

  private:
    std::set<uint32_t> live_;
    std::set<uint32_t> arrived_;    // also others than live ones
    std::set<uint32_t> requested_;  // missing, and asked for
};

}  // namespace onlineui
