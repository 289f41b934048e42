#pragma once

#include "engine/render/pipeline/EngineParams.h"

namespace kivo::device {
class KivoDevice;
}

namespace kivo::render {

class RenderContext;
class RenderGeometry;
class SceneContext;

// Turns one draw into device calls: the technique's parameters, the states, the textures, then its passes around the
// geometry. Hot; main thread.
class RenderMethodEffect {
public:
    // While one lives, draws see this scene's camera and environment. They nest, as mirrors and shadows do.
    class [[nodiscard]] SceneScope {
    public:
        explicit SceneScope(const SceneContext *scene) : outer_(Instance().SwitchScene(scene)) {}
        ~SceneScope() { Instance().SwitchScene(outer_); }
        SceneScope(const SceneScope &) = delete;

    private:
        const SceneContext *outer_;
    };

    // While one lives, a context's draw sends only what differs from the one before it. Its maker promises that nothing
    // else touches the device, the lights, the cameras or the materials meanwhile. Any other draw sends everything.
    class [[nodiscard]] Batch {
    public:
        Batch() : wasBatching_(std::exchange(Instance().batching_, true)) { Instance().ForgetLastTechnique(); }
        ~Batch() {
            Instance().batching_ = wasBatching_;
            Instance().ForgetLastTechnique();
        }
        Batch(const Batch &) = delete;

    private:
        bool wasBatching_;
    };

    static RenderMethodEffect &Instance();

    // Null outside any step.
    const SceneContext *GetCurrentScene() const { return scene_; }
    void ForgetLastTechnique() { last_.technique = nullptr; }

    // With the context's own technique, material and states. Without a technique that works, nothing.
    void DrawContext(const RenderContext &context, IInstanceInfo *instances);

    // --- For passes that draw geometries with a technique of their own: SetTechnique, its values, the draws, EndDraw

    void SetTechnique(ITechnique *technique);
    void ApplyParamTable(const IParamTable &table);
    // From 0 to 255.
    void SetAlphaRef(float value);
    void DrawGeometry(const RenderGeometry &geometry, const DrawTransform &transform);
    // Puts the device's states back to their defaults.
    void EndDraw();

private:
    // The state blocks and single states of a draw; null is a group's preset.
    struct DrawStates {
        const fx::States *rasterizer, *depth, *stencil, *blend;
        uint32_t stencilRef;
        float depthBias;
        bool operator==(const DrawStates &) const = default;
    };
    // What the effect's parameters and the device hold from the draw before.
    struct LastDraw {
        EffectTechnique *technique = nullptr; // null: nothing is known
        bool passApplied = false; // its only one, and nothing has been written since but an object's own values
        bool valuesKnown = false; // those of `material`
        IMaterial *material = nullptr;
        const fx::States *materialDepth = nullptr, *materialBlend = nullptr;
        bool statesKnown = false;
        DrawStates states{};
        const IVertexSource *source = nullptr;
        const RenderContext *stages = nullptr; // whose textures and samplers are bound
        uint32_t materialMirrors = 0;          // IMaterial::GetMirroredStages
        bool ownTextureMatrix = false;
        const ILightUsage *lights = nullptr;
        const LightOrder *lightOrder = nullptr;
        const ICameraBase *camera = nullptr;
        bool affectedByCamera = false;
    };

    const SceneContext *SwitchScene(const SceneContext *scene);
    const ICameraBase *GetSceneCamera() const;
    void BeginTechnique(EffectTechnique &technique, const RenderContext &context);
    void TakeView(const DrawTransform &transform);
    void TakeLights(const RenderContext &context);
    void TakeValues(const RenderContext &context);
    void TakeStates(const RenderContext &context);
    void TakeStages(const RenderContext &context);
    void TakeOwnValues(const RenderContext &context, bool isNewMaterial);
    void DrawInstances(const RenderContext &context, DrawRequest &request);
    void DrawAt(const math3d::Matrix &world, const RenderContext &context, DrawRequest &request);

    const SceneContext *scene_ = nullptr;
    bool batching_ = false;
    device::KivoDevice *device_ = nullptr;
    LastDraw last_;
    DrawView view_;                        // of last_.camera
    EffectTechnique *technique_ = nullptr; // of SetTechnique
    bool mismatchReported_ = false;
};

} // namespace kivo::render
