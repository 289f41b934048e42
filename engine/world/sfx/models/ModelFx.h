#pragma once

#include "engine/world/model/Model.h"
#include "engine/world/sfx/SfxBase.h"
#include "engine/world/sfx/ShaderParamSet.h"
#include "engine/world/space/ObjectWatch.h"
#include "engine/world/space/Transform.h"

namespace kivo::world {

// Shows a model while it plays: scaled, animated, and with the record's shader parameters. The model hangs below its
// node and is drawn by the scene like any other, unless the effect is 2D.
class ModelFx final : public SfxBase {
public:
    ModelFx() : SfxBase(SfxType::Model) {}

    bool InitFromData(const SfxBaseData &record, int level) override;
    void ReleaseResources() override;

    void SetPostProcessEnable(bool enable) override;
    void SetPlayRate(float rate) override;
    void SetCurTime(float time) override;
    void Set2D(bool is2D) override;
    void SetVolume(float volume) override;
    void SetPortal(int index, const math3d::Vector3 &normal, const math3d::Vector3 &point, bool followsModel) override;

    bool IsTransparent() override { return Get2DModel() && model_->IsTransparent(); }
    bool PrepareRender() override;
    void UpdateLights(render::ILightUsage *lights) override;
    void Render(render::ISceneContext &context, RenderPass pass) override;

private:
    struct Portal {
        math3d::Vector3 normal, point;
    };

    void AdvanceTime() override;
    void OnStateChanged(SfxState old) override;
    void OnShown(bool) override { ShowModel(); }
    void UpdateBounds() override;

    void InitMaterials(int level);
    void ShowModel();
    void StartAnimations(bool isNextRound);
    void StartCharacter();
    void SeekCharacter(float time);
    void StopAnimations();
    void ShowSheetFrame();
    void ApplyPortal(size_t index, const Portal &portal);
    Model *Get2DModel() const { return is2D_ && model_ && model_->IsVisible() ? model_.Get() : nullptr; }

    ObjectWatch<Model> model_;
    Transform start_; // of the model's node
    ShaderParamSet params_, extParams_;
    std::optional<Portal> portals_[2]; // only those that follow the model; in its space
    int32_t extKind_ = 0;
    bool hasPostProcess_ = true;
    bool characterWaits_ = false; // started outside a scene, where it cannot play
};

} // namespace kivo::world
