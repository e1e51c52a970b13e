// Marks the stored data set as out of date and writes it anew.
#pragma once

class IDataSetPublisher {
  public:
    virtual ~IDataSetPublisher() = default;
    virtual void SetDirty() = 0;
    virtual void Publish(bool notify, bool force) = 0;
};
