#pragma once

// Sets a flag, a bool or an atomic one, for its scope. Then it is again as it was found.
//
//     const CAutoFlag busy(isBusy_);
template <class Flag>
class CAutoFlag {
  public:
    explicit CAutoFlag(Flag& flag) : flag_(flag), found_(flag) { flag_ = true; }
    ~CAutoFlag() { flag_ = found_; }
    CAutoFlag(const CAutoFlag&) = delete;
    CAutoFlag& operator=(const CAutoFlag&) = delete;

  private:
    Flag& flag_;
    const bool found_;
};
