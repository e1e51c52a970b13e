// What the DTM tells the user interfaces that are open on it: each hears a kind and a text. Outside controls
// know these numbers, too.
#pragma once

#include <cstdint>

enum class ControlNotification : int32_t {
    // A DTMInfo element with whatever changed, an attribute each: state, dataSetState, isCommunicating,
    // isPrivateDialogEnabled, modifiedInDevice, languageChanged.
    DTMInfo = 1,
    ExplorerEvent = 3,  // the event's second text; only to the frame's explorer view

    // Of one parameter, whose id is the text. Only to the controls that show its memory.
    ReceivedFromDevice = 100,
    AttributeChanged = 110,
    ValueChanged = 130,

    // Of the page that is shown. Only others than this DTM send them.
    PageChanged = 120,         // its controls
    PageValuesChanged = 2100,  // what they show

    NavigationChanged =
        131,  // a UILayoutDescription with the new NavigationArea; only to the control it is of

    // Reading all online values, so that they belong together.
    ConsistencyProgress = 140,  // percent
    ConsistencyStarted = 141,
    ConsistencyEnded = 142,  // success, canceled or error

    // Is it still the device that the data set belongs to? Only to the online control.
    IdentityCheckStarted = 150,
    IdentityCheckEnded = 151,  // 1: accepted, 2: refused

    DownloadStarted = 500,
    UploadStarted = 501,
    DownloadEnded = 502,  // Success, Error or Canceled
    UploadEnded = 503,    // Success, Failed or Canceled

    // Of one exchange with the device.
    CommunicationError = 550,  // the communication status, a byte as a number
    ResponseCode = 551,        // a ResponseCodeInfo element

    // Device methods that belong to an edit.
    EditActionsStarted = 1600,  // a MethodPage to show meanwhile
    EditActionsEnded = 1601,

    ObservedParametersChanged = 1700,

    // Writing the online values that the user has changed.
    WritingStarted = 2000,    // how many
    ParameterWritten = 2001,  // which of them, from 1
    WritingEnded = 2002,

    // Device methods. To the control that started the method; pages go to all when there is none.
    MethodPage = 5000,  // a MethodPage that may wait for the user's answer
    MethodEnded = 5001,
    MethodPageRefreshed = 5002,  // a MethodPage in place of the one that is shown
};
