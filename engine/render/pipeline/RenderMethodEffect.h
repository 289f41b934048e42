#pragma once

#include "engine/render/pipeline/EngineParams.h"

#include <optional>

namespace kivo::device {
class KivoDevice;
}

namespace kivo::render {

class Material;
class RenderContext;
class RenderGeometry;
class SceneContext;

// What a pass that brings its own technique draws with. A null block is its group's preset.
struct PassStates {
    const fx::States *depth = nullptr, *stencil = nullptr, *blend = nullptr;
    float depthBias = 0, slopeBias = 0;
    // Without these two, each geometry has its own.
    const fx::States *rasterizer = nullptr;
    std::optional<uint8_t> stencilRef;
};

// What few draws of a geometry need.
struct GeometryOptions {
    IInstanceInfo *instances = nullptr;
    const math3d::Vector3 *clipShift = nullptr; // moves the picture, behind the projection
};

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

    // While one lives, a draw sends only what differs from the one before it. Its maker promises that nothing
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

    // While one lives, a context whose shaders are still being compiled is drawn with those that it had before, or not
    // at all, and casts no shadow. Other draws compile what they need, and the frame waits for that.
    class [[nodiscard]] PatientScope {
    public:
        explicit PatientScope(bool on) : outer_(std::exchange(Instance().patient_, on)) {}
        ~PatientScope() { Instance().patient_ = outer_; }
        PatientScope(const PatientScope &) = delete;

    private:
        bool outer_;
    };

    // While one lives, contexts are seen in a mirror, which turns the winding of their faces round. Outside any batch.
    class [[nodiscard]] MirrorScope {
    public:
        MirrorScope() { Instance().mirrored_ ^= true; }
        ~MirrorScope() { Instance().mirrored_ ^= true; }
        MirrorScope(const MirrorScope &) = delete;
    };

    static RenderMethodEffect &Instance();

    bool IsPatient() const { return patient_; }
    // Whether draws with the technique had better be left out for now: see PatientScope.
    bool ShallWaitFor(ITechnique &technique) const;

    void ForgetLastTechnique() {
        last_.technique = nullptr;
        last_.look = 0;
        lastGeometry_ = {};
    }

    // With the context's own technique, material and states. Without a technique that works, nothing.
    void DrawContext(const RenderContext &context, IInstanceInfo *instances);
    // With another technique, which takes the material's values by their names; and with these stencil states, unless
    // the context has some.
    void DrawContextWith(const RenderContext &context, IInstanceInfo *instances, ITechnique *technique,
                         const fx::States *stencil);

    // --- For passes that draw geometries with a technique of their own: SetTechnique, its values, the draws, EndDraw

    // They hold until the next, as far as the technique's passes set no others.
    void SetPassStates(const PassStates &states);
    void SetTechnique(ITechnique *technique);
    void ApplyParamTable(const IParamTable &table);
    // From 0 to 255.
    void SetAlphaRef(float value);
    void DrawGeometry(const RenderGeometry &geometry, const DrawTransform &transform,
                      const GeometryOptions &options = {});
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
        uint64_t look = 0; // RenderContext::GetLook, while one that has the same need only send its place and bones
    };

    // The same for the draws of geometries.
    struct LastGeometry {
        const IParamTable *values = nullptr;
        uint64_t version = 0; // of them
        bool passApplied = false, begun = false, materialKnown = false, statesKnown = false;
        const ICameraBase *camera = nullptr;
        bool affectedByCamera = false;
        const IMaterial *material = nullptr;
        bool ownTextureMatrix = true; // what the effect holds is unknown at first
        uint32_t mirrors = 0;         // of the picture's stages
        const fx::States *rasterizer = nullptr;
        uint8_t stencilRef = 0;
        const IVertexSource *source = nullptr;
    };

    const SceneContext *SwitchScene(const SceneContext *scene);
    const ICameraBase *GetSceneCamera() const;
    ITechnique *ChooseTechnique(const RenderContext &context) const;
    bool IsDrawnLikeLast(const RenderContext &context) const;
    void DrawLikeLast(const RenderContext &context);
    void BeginTechnique(EffectTechnique &technique, const RenderContext &context);
    void TakeScene(EffectTechnique &technique) const;
    void TakeView(const DrawTransform &transform);
    void TakeLights(const RenderContext &context);
    void TakeValues(const RenderContext &context);
    void TakeStates(const RenderContext &context, const fx::States *stencil);
    void TakeStages(const RenderContext &context);
    void TakeOwnValues(const RenderContext &context, bool isNewMaterial);
    void DrawInstances(const RenderContext &context, DrawRequest &request);
    // `onlyPlace`: nothing else of the object's own differs from the draw before.
    void DrawAt(const math3d::Matrix &world, const RenderContext &context, DrawRequest &request,
                bool onlyPlace = false);
    void BeginGeometries(const DrawTransform &transform);
    void TakeMaterial(const RenderGeometry &geometry);
    void TakePicturePlace(const Material *material);
    void TakeStates(const RenderGeometry &geometry);
    void TakePlace(const math3d::Matrix &world, const math3d::Vector3 *clipShift);

    const SceneContext *scene_ = nullptr;
    bool batching_ = false, mirrored_ = false, patient_ = false;
    device::KivoDevice *device_ = nullptr;
    LastDraw last_;
    DrawView view_;                        // of last_.camera
    EffectTechnique *technique_ = nullptr; // of SetTechnique
    PassStates passStates_;
    LastGeometry lastGeometry_;
    bool mismatchReported_ = false;
};

// A run of geometries with a technique of the caller's, as a batch. It leaves the presets on the device.
class [[nodiscard]] GeometryPass {
public:
    explicit GeometryPass(const PassStates &states = {}) { RenderMethodEffect::Instance().SetPassStates(states); }
    ~GeometryPass();

private:
    RenderMethodEffect::Batch batch_;
};

} // namespace kivo::render
