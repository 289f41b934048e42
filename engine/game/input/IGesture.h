#pragma once

#include "engine/toolkit/InputEvent.h"

#include <string_view>

namespace kivo::game {

// Recognizes one type of gesture (IGestureMgr::kSweep, ...) in the touches that it gets. Main thread only.
class IGesture {
public:
    using TouchList = toolkit::TouchList;

    virtual ~IGesture() = default;
    virtual int GetType() const = 0;

    // `touches` are those that have begun, moved, or ended.
    virtual void OnTouchesBegan(const TouchList &touches) = 0;
    virtual void OnTouchesMoved(const TouchList &touches) = 0;
    virtual void OnTouchesEnded(const TouchList &touches) = 0;
    virtual void OnTouchesCancelled() = 0;
    // Called once per frame. Ends a success, which the game's events have seen before this call.
    virtual void Update() = 0;

    virtual bool IsSuccess() const = 0;
    // Return false if there is no such property. `value` points to the property's own type.
    virtual bool GetProperty(std::string_view name, void *value) const = 0;
    virtual bool SetProperty(std::string_view name, const void *value) = 0;
};

} // namespace kivo::game
