#pragma once

#include "engine/render/pipeline/EngineParams.h"

#include <optional>
#include <utility>

namespace kivo::device {
class KivoDevice;
}

namespace kivo::render {

class Material;
class RenderContext;
class RenderGeometry;
class SceneContext;

// The states of a pass that draws with its own technique. Null means the preset.
struct PassStates {
    const fx::States *depth = nullptr, *stencil = nullptr, *blend = nullptr;
    float depthBias = 0, slopeBias = 0;
    // If these two are not set, each geometry uses its own.
    const fx::States *rasterizer = nullptr;
    std::optional<uint8_t> stencilRef;
};

// Options that few draws of a geometry need.
struct GeometryOptions {
    IInstanceInfo *instances = nullptr;
    const math3d::Vector3 *clipShift = nullptr; // moves the image, after the projection
};

// Converts a draw to device calls: sets the technique's parameters, the states, and the textures, then draws the
// geometry in each pass. Hot path, main thread.
class RenderMethodEffect {
public:
    // While this object exists, draws use the scene's camera and environment. Scopes can be nested, as for mirrors and
    // shadows.
    class [[nodiscard]] SceneScope {
    public:
        explicit SceneScope(const SceneContext *scene) : outer_(Instance().SwitchScene(scene)) {}
        ~SceneScope() { Instance().SwitchScene(outer_); }
        SceneScope(const SceneScope &) = delete;

    private:
        const SceneContext *outer_;
    };

    // While this object exists, a draw sends only what differs from the previous draw. Its creator guarantees that
    // nothing else changes the device, lights, cameras, or materials during that time. Without a batch, each draw sends
    // everything.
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

    // While this object exists, a context whose new shaders are still being compiled is drawn with its previous
    // shaders, or not at all, and casts no shadow. Without it, a draw compiles what it needs, and the frame waits.
    class [[nodiscard]] AsyncShaderScope {
    public:
        explicit AsyncShaderScope(bool on) : outer_(std::exchange(Instance().asyncShaders_, on)) {}
        ~AsyncShaderScope() { Instance().asyncShaders_ = outer_; }
        AsyncShaderScope(const AsyncShaderScope &) = delete;

    private:
        bool outer_;
    };

    // While this object exists, contexts are drawn for a mirror, which reverses the winding of their faces. Do not use
    // it inside a batch.
    class [[nodiscard]] MirrorScope {
    public:
        MirrorScope() { Instance().mirrored_ ^= true; }
        ~MirrorScope() { Instance().mirrored_ ^= true; }
        MirrorScope(const MirrorScope &) = delete;
    };

    static RenderMethodEffect &Instance();

    bool AreShadersAsync() const { return asyncShaders_; }
    // True if draws with the technique should be skipped for now, see AsyncShaderScope.
    bool AreShadersPending(ITechnique &technique) const;

    void ForgetLastTechnique() {
        last_.technique = nullptr;
        last_.drawStateId = 0;
        lastGeometry_ = {};
    }

    // Draws with the context's own technique, material, and states. Does nothing if the technique cannot draw.
    void DrawContext(const RenderContext &context, IInstanceInfo *instances);
    // Draws with another technique, which gets the material's values by name. `stencil` applies unless the context has
    // its own stencil states.
    void DrawContextWith(const RenderContext &context, IInstanceInfo *instances, ITechnique *technique,
                         const fx::States *stencil);

    // --- For passes that draw geometries with their own technique: SetTechnique, set its values, draw, EndDraw

    // The states apply until the next call, unless the technique's passes set them, too.
    void SetPassStates(const PassStates &states);
    void SetTechnique(ITechnique *technique);
    void ApplyParamTable(const IParamTable &table);
    // 0 to 255.
    void SetAlphaRef(float value);
    void DrawGeometry(const RenderGeometry &geometry, const DrawTransform &transform,
                      const GeometryOptions &options = {});
    // Resets the device's states to their defaults.
    void EndDraw();

private:
    // The state blocks and single states of a draw. Null means the preset.
    struct DrawStates {
        const fx::States *rasterizer, *depth, *stencil, *blend;
        uint32_t stencilRef;
        float depthBias;
        float frontWinding; // see EffectTechnique::SetFrontWinding
        bool operator==(const DrawStates &) const = default;
    };
    // What the effect's parameters and the device still contain from the last draw.
    struct LastDraw {
        EffectTechnique *technique = nullptr; // null: nothing is known
        // The only pass is applied, and since then nothing has been written but the values of single objects.
        bool passApplied = false;
        bool valuesKnown = false; // the effect has the values of `material`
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
        // RenderContext::GetDrawStateId of the last draw, or 0. A context with the same id only has to send its
        // transform and bones.
        uint64_t drawStateId = 0;
    };

    // The same for DrawGeometry.
    struct LastGeometry {
        const IParamTable *values = nullptr;
        uint64_t version = 0; // of `values`
        bool passApplied = false, begun = false, materialKnown = false, statesKnown = false;
        const ICameraBase *camera = nullptr;
        bool affectedByCamera = false;
        const IMaterial *material = nullptr;
        bool ownTextureMatrix = true; // what the effect holds is unknown at first
        uint32_t mirrors = 0;         // of the stages with the diffuse map
        const fx::States *rasterizer = nullptr;
        uint8_t stencilRef = 0;
        const IVertexSource *source = nullptr;
    };

    const SceneContext *SwitchScene(const SceneContext *scene);
    const ICameraBase *GetSceneCamera() const;
    ITechnique *ChooseTechnique(const RenderContext &context) const;
    bool CanRepeatLastDraw(const RenderContext &context) const;
    void RepeatLastDraw(const RenderContext &context);
    void BeginTechnique(EffectTechnique &technique, const RenderContext &context);
    void UpdateSceneParams(EffectTechnique &technique) const;
    void UpdateViewParams(const DrawTransform &transform);
    void UpdateLightParams(const RenderContext &context);
    void UpdateMaterialParams(const RenderContext &context);
    void UpdateDrawStates(const RenderContext &context, const fx::States *stencil);
    // Returns the winding of the front on the screen, or in the mirror.
    fx::FrontFace GetFrontFace(const RenderContext &context) const;
    // Returns the value for EffectTechnique::SetFrontWinding.
    float GetFrontWinding(const RenderContext &context) const;
    void UpdateTextureStages(const RenderContext &context);
    void UpdateObjectParams(const RenderContext &context, bool isNewMaterial);
    void DrawInstances(const RenderContext &context, DrawRequest &request);
    // `onlyTransforms` means that nothing but the world matrix differs from the last draw.
    void DrawAt(const math3d::Matrix &world, const RenderContext &context, DrawRequest &request,
                bool onlyTransforms = false);
    void BeginGeometries(const DrawTransform &transform);
    void UpdateGeometryMaterial(const RenderGeometry &geometry);
    void UpdateTextureTransform(const Material *material);
    void UpdateDrawStates(const RenderGeometry &geometry);
    void UpdateWorldTransform(const math3d::Matrix &world, const math3d::Vector3 *clipShift);

    const SceneContext *scene_ = nullptr;
    bool batching_ = false, mirrored_ = false, asyncShaders_ = false;
    device::KivoDevice *device_ = nullptr;
    LastDraw last_;
    DrawView view_;                        // of last_.camera
    EffectTechnique *technique_ = nullptr; // set by SetTechnique
    PassStates passStates_;
    LastGeometry lastGeometry_;
    bool mismatchReported_ = false;
};

// Draws a series of geometries with the caller's technique, as a batch. Restores the preset states at the end.
class [[nodiscard]] GeometryPass {
public:
    explicit GeometryPass(const PassStates &states = {}) { RenderMethodEffect::Instance().SetPassStates(states); }
    ~GeometryPass();

private:
    RenderMethodEffect::Batch batch_;
};

} // namespace kivo::render
