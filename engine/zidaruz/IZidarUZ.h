#pragma once

#include "engine/game/ICustomUI.h"

namespace kivo::zidaruz {

// The bridge to the UI kit. Published as "IZIDARUZ_3.1.1". Main thread only.
class IZidarUZ : public game::ICustomUI {
public:
    // Once the scripts run.
    virtual bool Init() = 0;
    // After the scripts' part of a frame; Update comes before it.
    virtual void PostScriptUpdate() = 0;
    virtual void PreRender() = 0;
    virtual void PostRender() = 0;
    // Whether a script has asked for something that the next frame is to draw: a picture that it saves, say.
    virtual bool IsDrawingDue() = 0;

protected:
    ~IZidarUZ() = default;
};

} // namespace kivo::zidaruz
