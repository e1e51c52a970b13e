// One page of a device method: what the user sees, and the answer that comes back.
//
// <MethodPage>
//     <UILayoutDescription>...</UILayoutDescription>              one view: a caption, a control, buttons
//     <ControlData tag="static_control" label="..."/>             what the control shows
//     <Response page="17" clicked="ok"><Value tag="46" value="70"/></Response>
// </MethodPage>
//
// The control sends the document back with the button that was pressed and the value that was entered. The
// number tells which page it answers, while others may have followed; an answer without one is taken for the
// page on show.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "DeviceModel/layout/UILayoutDescription.h"
#include "DeviceModel/methods/MessageExpansion.h"
#include "foundation/ControlNotifications.h"
#include "platform/threads/Handles.h"

class CPrimitiveParameter;

class CBuiltInUIBase {
  public:
    enum class Answer { Cancel, Ok, Yes, No, None };

    // A page ends with its first answer, unless a derived one says otherwise. Only the library that shows it
    // calls these; the answer comes on another thread, under the library's lock.
    explicit CBuiltInUIBase(std::u16string_view captionKey);
    virtual ~CBuiltInUIBase() = default;
    CBuiltInUIBase(const CBuiltInUIBase&) = delete;
    CBuiltInUIBase& operator=(const CBuiltInUIBase&) = delete;

    std::u16string GetXml() const { return document_->xml(); }
    // False: it answers another page. What is no method page raises. The page stays as it is then.
    bool SetResponse(std::u16string_view answer);
    Answer GetAnswer() const { return answer_; }
    std::u16string GetResponseValue() const;  // raises when the answer has none

    virtual bool IsEndedBy(Answer) const { return true; }

    // Pages that change while they are on show: after each period a tick composes the new text, which takes
    // as long as it takes to read the values.
    virtual uint32_t GetPeriod() const { return INFINITE; }  // milliseconds
    virtual std::u16string Tick() { return {}; }
    virtual void ShowText(std::u16string_view text) { GetData().SetAttribute(u"label", text); }
    virtual ControlNotification GetRefreshKind() const { return ControlNotification::MethodPage; }

    // Countdowns end by themselves.
    virtual bool IsCountdown() const { return false; }
    virtual bool HasRunOut() const { return false; }

  protected:
    CXmlBuilder GetData() const { return CXmlBuilder(document_->selectSingleNode(u"//ControlData")); }
    CXmlBuilder GetResponse() const { return CXmlBuilder(document_->selectSingleNode(u"//Response")); }
    CDeviceModelUILayoutDescription& GetLayout() { return layout_; }

    void AddStaticText(int32_t width, int32_t height, std::u16string_view text);
    void AddList(int32_t controlId, std::u16string_view label, std::u16string_view options);
    void AddOkButton(int32_t controlId, int32_t group);
    void AddCancelButton(int32_t controlId, int32_t group);
    void AddResponse(std::u16string_view clicked, std::u16string_view tag, std::u16string_view value);

  private:
    const std::u16string number_;
    const IXMLDOMDocument2Ptr document_;
    IXMLDOMNodePtr response_;  // of the answer
    CDeviceModelUILayoutDescription layout_;
    Answer answer_ = Answer::None;
};

// A page whose text embeds values.
class CMessagePage : public CBuiltInUIBase {
  protected:
    CMessagePage(std::u16string_view captionKey, std::u16string_view prompt, CBuiltInEmbedVarBase values)
        : CBuiltInUIBase(captionKey), prompt_(prompt), values_(std::move(values)) {}

    // Without one leading line feed.
    std::u16string GetMessage(bool readsFromDevice = false) const;

  private:
    std::u16string prompt_;
    CBuiltInEmbedVarBase values_;
};
