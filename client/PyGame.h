#pragma once

#include "engine/game/CppGame.h"

namespace kivo::python {
class IPython;
}

namespace kivo::pyclient {

// The game that scripts make: starts them after the modules, gives them their part of every frame and takes leave of
// them before the modules go.
class PyGame final : public game::CppGame {
public:
    void QueueScriptCommand(const char *text) override;

protected:
    bool InitGame() override;
    void OnStarted() override;
    void Tick(float milliseconds) override;
    bool InitScript() override;
    void ShutdownScript() override;
    void DeliverErrors() override;
    void UpdateScript() override;
    void PostLogic() override { CallFrameFunction("ScriptUpdate", "post_logic"); }
    void PreWorldRender() override { CallFrameFunction("ScriptRender", "render"); }
    void PostWorldRender() override { CallFrameFunction("ScriptRender", "post_world_render"); }

private:
    void CallFrameFunction(const char *timer, const char *function); // of the script module `render`
    bool HearsErrors();

    python::IPython *python_ = nullptr; // until scripts run
};

} // namespace kivo::pyclient
