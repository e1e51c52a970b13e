// The data set as the frame gets it to save.
#pragma once

class IDataSetPublisher {
  public:
    virtual ~IDataSetPublisher() = default;
    virtual void SetDirty() = 0;  // it counts as not saved yet
    // Writes it anew when something has changed, or with `force` in any case. With `notify` the frame is then
    // asked to save it, for which the data set has to be locked.
    virtual void Publish(bool notify, bool force) = 0;
};
