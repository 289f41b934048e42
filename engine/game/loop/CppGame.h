#pragma once

#include "engine/common/IFrameTimeControl.h"
#include "engine/game/loop/FrameStatistics.h"
#include "engine/game/loop/Game.h"
#include "engine/game/loop/Overlays.h"
#include "engine/game/loop/SnapshotSchedule.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <string>
#include <vector>

namespace kivo::common {
class AsyncData;
}
namespace kivo::render {
class IRenderer;
} // namespace kivo::render
namespace kivo::world {
class IWorld;
}
namespace kivo::world2d {
class IWorld2D;
}

namespace kivo::game {

class ICustomUI;

// The game with its modules: starts them in order, updates them in every frame, and draws. A derived class adds the
// scripts.
class CppGame : public Game {
public:
    void SetParams(GameParams params) override;
    void Shutdown() override;

    bool SetResolution(const RenderSettings &settings) override;
    void SetCapture(int start, int interval, int count) override { snapshots_ = {start, interval, count}; }
    void ShowRenderInfo(bool show, int x, int y) override { overlays_.renderInfo.Show(show, x, y); }
    void ShowCpuMemInfo(bool show, int x, int y) override { overlays_.cpuMemInfo.Show(show, x, y); }
    float GetRenderRate() const override { return statistics_.GetRenderRate(); }
    float GetLogicRate() const override { return statistics_.GetLogicRate(); }

    // These also store the text for the scripts.
    void PostError(const char *text) override;
    void PostWarning(const char *text) override;

    // Logs an error and returns null if there is no layer with this name.
    ICustomUI *GetUiHandler(const char *name) const;

protected:
    bool InitGame() override;
    void OnStarted() override;
    void FinishLastFrame() override;
    void Tick(float milliseconds) override;
    void Render(float milliseconds) override;

    void AddUi(ICustomUI &ui);

    // For the derived class that runs the scripts.
    virtual bool InitScript() { return true; }
    virtual void ShutdownScript() {}
    virtual void DeliverErrors() { TakeReports(); }
    virtual void UpdateScript() {}
    virtual void PostLogic() {}
    // Fires the events of sounds that have ended. If a frame is late, this is also called between logic frames.
    virtual void UpdateAudio();
    virtual void PreWorldRender() {}
    // Everything that is done for a drawn frame before the device gets it.
    virtual void ComposeFrame(float milliseconds);
    virtual void SavePicture(render::IRenderer &renderer);
    virtual void PostWorldRender() {}
    // Creates the event that notifies scripts when the last image of a capture has been saved. Null if it is not
    // needed.
    virtual common::IEvent *MakeCaptureEvent(common::AsyncData &) { return nullptr; }

    struct Reports {
        std::vector<std::string> errors;
        std::vector<std::string> warnings;
    };
    // Returns everything that was reported since the last call.
    Reports TakeReports();
    static inline thread_local bool keepsReports_ = true; // whether reports from this thread are stored

private:
    // Passes the length of a frame to the world.
    struct WorldClock final : IFrameTimeControl {
        void SetFrameTime(float milliseconds) override;
        void SetSpeedRate(float, int) override {}
        void SetFixedFrameTime(float) override {}
        world::IWorld *world = nullptr;
    };

    bool ApplyResolution(RenderSettings mode);
    bool InitRenderer();
    void InitAudio();
    bool InitWorld();
    bool InitWorld2D();
    bool InitUi();
    void OrderUis();
    void UpdateModules(float milliseconds);
    void StartPhysics();
    void RenderUi();
    void Draw(render::IRenderer &renderer);
    void ShowCounts();
    void FinishPendingCaptures();

    Overlays overlays_;
    SnapshotSchedule snapshots_;
    bool hasRenderMode_ = false; // from now on, a new mode is applied immediately
    bool savesPicture_ = false;  // of this frame
    std::map<std::string, ICustomUI *> uis_;
    int maxSounds_ = 0;
    world::IWorld *world_ = nullptr;
    world2d::IWorld2D *world2d_ = nullptr;
    WorldClock worldClock_;
    double lastRender_ = -1; // ms; negative: none yet
    float physicsTime_ = -1; // ms; length of the last logic frame, until the physics thread has it
    FrameStatistics statistics_;

    std::mutex reportLock_;
    Reports reports_;
};

} // namespace kivo::game
