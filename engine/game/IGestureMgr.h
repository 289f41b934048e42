#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/game/ICustomUI.h"

namespace kivo::common {
class IEvent;
}

namespace kivo::game {

// Recognizes gestures in the player's touches. The left mouse button counts as one finger. The types and their
// properties are described in engine/game/input. Published as "IGestureMgr_1.0". Main thread only.
class IGestureMgr : public ICustomUI {
public:
    static IGestureMgr *&ServiceSlot() { return common::g_interfaces.gestureMgr; }

    static constexpr int kSweep = 0;
    static constexpr int kTaps = 3;

    // Registers the event with the game. The event has to check IsGestureSuccess. That of an earlier activation stays
    // registered.
    virtual void ActivateGesture(int type, common::IEvent *event) = 0;
    // Also removes the event that was registered last.
    virtual void DeactivateGesture(int type) = 0;
    virtual bool IsGestureSuccess(int type) const = 0;
    // Return false if the type is not active or has no such property. `value` points to the property's own type.
    virtual bool GetGestureProperty(int type, const char *name, void *value) const = 0;
    virtual bool SetGestureProperty(int type, const char *name, const void *value) = 0;

protected:
    ~IGestureMgr() = default;
};

} // namespace kivo::game
