#pragma once

#include "engine/common/FrameTimeControl.h"
#include "engine/world/WorldController.h"
#include "engine/world/objects/CameraShakeSet.h"
#include "engine/world/sfx/SfxDataMgr.h"
#include "engine/world/sfx/SfxFactory.h"
#include "engine/world/sfx/SfxGroup.h"
#include "tests/support/SfxFile.h"
#include "tests/support/world/ModelStage.h"

namespace kivo::tests {

// A ModelStage for effects. Each frame lasts 1/8 second.
class SfxStage : public ModelStage {
protected:
    static constexpr float kFrame = 0.125f;

    SfxStage() { SetFrameTime(kFrame); }
    ~SfxStage() override {
        if (scene) std::exchange(scene, nullptr)->Release();
        world.Shutdown();
        EXPECT_EQ(world::SfxBase::GetLiveCount(), 0);
        SetFrameTime(0);
        world::WorldController::Instance() = {};
        world::CameraShakeSet::s_attenuationBase = 2;
        world::SfxDataMgr::Instance().SetReplacement(replacement_);
    }

    static void SetFrameTime(float seconds) { FrameTimeControl::Instance().SetFixedFrameTime(seconds * 1000); }

    // Saves the effect and returns its path.
    std::string SaveSfx(const SfxFile &file, std::string path = {}) {
        if (path.empty()) path = "effect" + std::to_string(savedEffects_++) + ".sfx";
        rig.folder.Write(path, file.Text());
        return path;
    }
    // Adds the effect to the scene. Its first frame comes with the next update.
    world::SfxGroup &Play(const SfxFile &file, const math3d::Vector3 &position = {0, 0, 4},
                          int level = world::SfxLevel::kHigh) {
        world::ISfxBase *effect = world::SfxFactory::Instance().CreateFromFile(SaveSfx(file).c_str(), {level});
        if (!effect) throw std::runtime_error("No effect: " + rig.GetWarnings());
        scene->AddObject(effect)->SetPosition(position);
        return static_cast<world::SfxGroup &>(*effect);
    }
    void Step(int frames = 1) {
        while (frames-- > 0) world.Update(float(FrameTimeControl::GetFrameTime()));
    }

private:
    const std::string replacement_ = world::SfxDataMgr::Instance().GetReplacement();
    int savedEffects_ = 0;
};

} // namespace kivo::tests
