// Keeps a thread with one device. The connection that the thread's first exchange in the scope uses is the
// only one for all that follow: once it has ended, the thread neither connects nor exchanges any more, and
// both raise NotConnected.
//
//     const CConnectionScope connection(&access);
//     if (!identification.IsExpectedDeviceTypeConnected()) return;
//     ...  // whatever is sent from here on reaches the device that was identified, or nobody
//
// An inner scope stays with the connection of the outer one, unless it starts anew. Other threads go on as
// they like.
#pragma once

#include <cstdint>

class CHartAccessSynchron;

class CConnectionScope {
  public:
    // Null: there is no device to stay with. With the id of a connection, it is that one from the start.
    explicit CConnectionScope(const CHartAccessSynchron* access, uint32_t connection = 0);
    // Whatever has become of the connection that outer scopes stay with.
    enum Start { Anew };
    CConnectionScope(const CHartAccessSynchron* access, Start);
    ~CConnectionScope();
    CConnectionScope(const CConnectionScope&) = delete;
    CConnectionScope& operator=(const CConnectionScope&) = delete;

    bool HasEnded() const;  // its connection; false before the first exchange

    // The calling thread has to stay with one that has ended. The device itself may be there again.
    static bool IsCutOff(const CHartAccessSynchron& access);

    // The access asks before it sends anything, with the connection's id, or with 0 for one to be made.
    // Raises NotConnected when the calling thread has to stay with another one.
    static void Enter(const CHartAccessSynchron& access, uint32_t connection);

  private:
    const CHartAccessSynchron* const access_;
    CConnectionScope* const outer_;
    uint32_t connection_;  // 0: nothing has been exchanged yet
    const bool startsAnew_;
};
