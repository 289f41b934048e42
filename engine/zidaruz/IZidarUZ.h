#pragma once

#include "engine/game/ICustomUI.h"

namespace kivo::zidaruz {

// The bridge to the UI kit. Published as "IZIDARUZ_3.1.1". Main thread only.
class IZidarUZ : public game::ICustomUI {
public:
    // Call when scripts are running.
    virtual bool Init() = 0;
    // Called after the scripts' part of a frame, while Update is called before it.
    virtual void PostScriptUpdate() = 0;
    virtual void PreRender() = 0;
    virtual void PostRender() = 0;
    // Whether the next frame has to be drawn because a script needs it, for instance to save a picture.
    virtual bool IsDrawingDue() = 0;

protected:
    ~IZidarUZ() = default;
};

} // namespace kivo::zidaruz
