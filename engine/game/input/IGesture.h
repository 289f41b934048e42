#pragma once

#include "engine/toolkit/InputEvent.h"

#include <string_view>

namespace kivo::game {

// Recognises one type of gesture (IGestureMgr::kSweep, ...) in the touches it is given. Main thread only.
class IGesture {
public:
    using TouchList = toolkit::TouchList;

    virtual ~IGesture() = default;
    virtual int GetType() const = 0;

    virtual void OnTouchesBegan(const TouchList &touches) = 0;
    virtual void OnTouchesMoved(const TouchList &touches) = 0;
    virtual void OnTouchesEnded(const TouchList &touches) = 0;
    virtual void OnTouchesCancelled() = 0;
    // Once a frame, after the game's events have seen a success.
    virtual void Update() = 0;

    virtual bool IsSuccess() const = 0;
    // False when there is no such property. `value` has the property's own type.
    virtual bool GetProperty(std::string_view name, void *value) const = 0;
    virtual bool SetProperty(std::string_view name, const void *value) = 0;
};

} // namespace kivo::game
