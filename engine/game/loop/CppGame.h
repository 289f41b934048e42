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

// The game with its modules: starts them in order, steps them in every frame and draws. Scripts come with a class
// derived from it.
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

    // Also keep the text for the scripts.
    void PostError(const char *text) override;
    void PostWarning(const char *text) override;

    // Null, with an error in the log, when no layer has the name.
    ICustomUI *GetUiHandler(const char *name) const;

protected:
    bool InitGame() override;
    void OnStarted() override;
    void FinishLastFrame() override;
    void Tick(float milliseconds) override;
    void Render(float milliseconds) override;

    void AddUi(ICustomUI &ui);

    // What scripts add to start, frame and end.
    virtual bool InitScript() { return true; }
    virtual void ShutdownScript() {}
    virtual void DeliverErrors() { TakeReports(); }
    virtual void UpdateScript() {}
    virtual void PostLogic() {}
    // Sounds that have ended fire their events in it. A late frame needs it between logic frames, too.
    virtual void UpdateAudio();
    virtual void PreWorldRender() {}
    // All that happens to a drawn frame before the device gets it.
    virtual void ComposeFrame(float milliseconds);
    virtual void SavePicture(render::IRenderer &renderer);
    virtual void PostWorldRender() {}
    // Tells the scripts when the last picture of a capture is saved; null when nobody wants to know.
    virtual common::IEvent *MakeCaptureEvent(common::AsyncData &) { return nullptr; }

    struct Reports {
        std::vector<std::string> errors;
        std::vector<std::string> warnings;
    };
    // What was reported since the last call.
    Reports TakeReports();
    static inline thread_local bool keepsReports_ = true; // those of this thread

private:
    // Tells the world how long a frame is.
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
    void ServeLastCaptures();

    Overlays overlays_;
    SnapshotSchedule snapshots_;
    bool hasRenderMode_ = false; // a new one applies at once
    bool savesPicture_ = false;  // of this frame
    std::map<std::string, ICustomUI *> uis_;
    int maxSounds_ = 0;
    world::IWorld *world_ = nullptr;
    world2d::IWorld2D *world2d_ = nullptr;
    WorldClock worldClock_;
    double lastRender_ = -1; // ms; negative: none yet
    float physicsTime_ = -1; // ms; the newest logic frame's, until the physics thread has it
    FrameStatistics statistics_;

    std::mutex reportLock_;
    Reports reports_;
};

} // namespace kivo::game
