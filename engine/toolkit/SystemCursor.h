#pragma once

#include "platform/Input.h"
#include "platform/Window.h"

#include <string>

namespace kivo::toolkit {

// The pointer over the inside of the game's windows: the desktop's arrow, one of the game's own, or none.
class SystemCursor {
public:
    // A .cur or .ani file: the game's resource of that name, or the first of their roots that has it. False, with an
    // error and no change, without one.
    bool Load(const std::string &fileName);
    void Forget() { custom_.reset(); }
    void Show(bool show) { shown_ = show; }
    // Hands the choice to the desktop. False when the window class's own cursor is the right one.
    bool Apply() const;

private:
    platform::CursorPtr custom_;
    bool shown_ = true;
};

// The program's icon; empty when the engine's assets are not beside it.
platform::CursorFrame LoadMainIcon();

} // namespace kivo::toolkit
