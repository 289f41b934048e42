#pragma once

#include "platform/Input.h"
#include "platform/Window.h"

#include <string>

namespace kivo::toolkit {

// The mouse pointer in the client area of the game's windows: the desktop's arrow, a cursor of the game, or none.
class SystemCursor {
public:
    // Loads a .cur or .ani file from the game's resources, or from the first of their root folders that contains it. If
    // that fails, logs an error, changes nothing and returns false.
    bool Load(const std::string &fileName);
    void Reset() { custom_.reset(); }
    void Show(bool show) { shown_ = show; }
    // Sets the desktop's cursor. False if the cursor of the window class is the right one.
    bool Apply() const;

private:
    platform::CursorPtr custom_;
    bool shown_ = true;
};

// The client's icon. Empty if the engine's assets are not next to the client.
platform::CursorFrame LoadMainIcon();

} // namespace kivo::toolkit
