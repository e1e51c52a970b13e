// What the DTM asks of the frame. What goes wrong is logged, unless a comment says that it is raised.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/com/Unknown.h"

class IContainerServices {
  public:
    virtual ~IContainerServices() = default;
    // Shows an FDT user message and waits for the user; returns the answer document, empty when nobody could
    // be asked.
    virtual std::u16string UserDialog(std::u16string_view userMessage) = 0;

    // The user interface of a function: `functionCall` names the function, the invoke id the open control.
    // With `decouple` the frame is asked later, on its own thread. False: it refused.
    virtual bool OpenActiveXRequest(std::u16string_view functionCall) = 0;
    virtual bool CloseActiveXRequest(std::u16string_view invokeId, bool decouple) = 0;

    // The right to change the DTM's data set. False: the frame refused.
    virtual bool LockDataSet() = 0;
    virtual bool UnlockDataSet() = 0;

    // Another DTM of the frame's topology; null when there is none. Each one that was got is released once.
    virtual com_ptr<IUnknown> GetDTMForSystemTag(std::u16string_view systemTag) = 0;
    virtual bool ReleaseDTMForSystemTag(std::u16string_view systemTag) = 0;
    // The system tags of the DTMs below a channel of a DTM.
    virtual std::vector<std::u16string> GetLinkedDTMs(std::u16string_view systemTag,
                                                      std::u16string_view channel) = 0;
    // Does that DTM need the protocol, rather than only support it?
    virtual bool IsProtocolRequired(std::u16string_view systemTag, std::u16string_view protocolId) = 0;

    // The DTMs below a channel of this one. These raise.
    virtual std::vector<std::u16string> GetChildren(std::u16string_view channelName) = 0;
    virtual void DeleteChild(std::u16string_view channelName, std::u16string_view systemTag) = 0;
    virtual std::u16string CreateChild(std::u16string_view channelName, std::u16string_view description) = 0;
};
