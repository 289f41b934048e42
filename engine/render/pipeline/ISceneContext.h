#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Matrix.h"

#include <array>

namespace kivo::render {

class ICameraBase;
class IExtTechnique;
class IInstanceInfo;
class ILightUsage;
class IParamTable;
class IRenderContext;
class IRenderGeometry;
class ITexture;

// The values of a scene for all of its shaders. Textures are not owned, and may be null.
struct SceneEnvironment {
    using Four = std::array<float, 4>;

    struct Fog {
        static constexpr int32_t kNone = 1, kExponential = 2, kExponentialSquared = 3, kHeight = 5; // modes

        int32_t mode = kNone;
        math3d::Color color;
        float density = 0;
        float start = 0, end = 0;
        float minHeight = 0, maxHeight = 0;
        float power = 0;         // height fog uses density and power in place of start and end
        float heightDensity = 0; // the shaders' HeightFogDensity
        Four extra{};
        ITexture *texture = nullptr;
        math3d::Color32 distantColor = 0xffffffff;
        float distance = 0; // of the distant fog
    };

    math3d::Color32 background = 0xff000000;
    math3d::Color ambient, skyColor, shadowColor;
    Fog fog;
    Four weather{}; // rain, ripples, snow

    ITexture *illuminationMap = nullptr;
    Four illuminationParams{};
    Four lightMapWeights{1, 1, 0, 0};
    math3d::Color32 lightMapTint = 0xffffffff;
    float lightMapTintFactor = 0;
    float characterLightFactor = 1;
    bool mainLightInLightMap = false;
    math3d::Vector3 rnmWeights;

    ITexture *reflection = nullptr;
    math3d::Matrix3 reflectionRotation{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
    float exposure = 1;
    std::array<float, 16> shRed{}, shGreen{}, shBlue{}; // spherical harmonics
};

// What a scene context does with the render contexts that are added to it.
enum class CollectMode : int32_t { Stages = 0, List = 1 /* for the volumetric fog */, Drop = 2 };

// Everything that one render step draws in one frame: camera, lights, environment, and render contexts by sort layer.
// In every frame, the owner resets it, fills it, and queues it with a step. This allocates no memory once the scene
// stops growing. It owns none of these objects. They must stay valid until the frame has been drawn, except for render
// contexts, which may be destroyed earlier. Main thread.
class ISceneContext {
public:
    // Filters the render contexts.
    class IHooker {
    public:
        virtual ~IHooker() = default;
        // Return false to leave the context out.
        virtual bool OnRenderContext(IRenderContext &context) = 0;
    };

    static constexpr uint32_t kLightUsageCount = 4;

    // If a step was queued with this context, the step is skipped.
    virtual ~ISceneContext() = default;
    // Removes all draws. Camera, lights, and environment stay.
    virtual void Reset() = 0;
    // Makes this the main view, which post-process stages and extended techniques ask for.
    virtual void MakeCurrent() = 0;

    // --- The view

    virtual void SetCamera(ICameraBase *camera) = 0;
    virtual ICameraBase *GetCamera() const = 0;
    // Without an environment, there is no fog and no ambient light, and the target keeps its own background.
    virtual void SetEnvironment(const SceneEnvironment *environment) = 0;
    virtual const SceneEnvironment *GetEnvironment() const = 0;
    // The shaders' StaticEnv.
    virtual void SetStaticEnvironment(const std::array<float, 11> &values) = 0;
    // The light pre-pass reads set 0. Set 1 holds up to 128 lights, the others 20.
    virtual ILightUsage &GetLightUsage(uint32_t set = 0) = 0;

    // --- Draws (hot path)

    // If the technique names a post-process target, the context goes to that target's scene instead.
    virtual void AddRenderContext(IRenderContext &context) = 0;
    // Draws the context with these instance streams, which may be null. If not `early`, it is sorted as if it had
    // another material.
    virtual void AddRenderContextEx(IRenderContext &context, IInstanceInfo *instances, bool early) = 0;
    virtual void SetHooker(IHooker *hooker) = 0;
    virtual void SetCollectMode(CollectMode mode) = 0;
    virtual CollectMode GetCollectMode() const = 0;
    // True if no render context has been added since the last Reset.
    virtual bool IsEmpty() const = 0;
    // Render contexts of all layers, in the order of the layers. Null past the end.
    virtual int32_t GetItemCount() const = 0;
    virtual IRenderContext *GetItemContext(uint32_t index) const = 0;

    // --- Objects for an extended technique: set the technique, the transform, and the parameters, then add geometries

    virtual void SetExtTechnique(IExtTechnique *technique) = 0;
    void ClearExtTechnique() { SetExtTechnique(nullptr); }
    virtual void SetTransform(const math3d::Matrix &world) = 0;
    virtual void ResetTransform() = 0;
    virtual void SetExtObject(IParamTable *params) = 0;
    // AddExtGeometry copies the geometry and returns the copy. AddExtRenderContext adds the geometry of an object's
    // context with its lights, and only keeps pointers. `extra` has values for this geometry only. `extra` and `bounds`
    // may be null. If not `visible`, outline, emphasis, and planar shadow are drawn after post-processing. Without a
    // technique, nothing is added.
    virtual IRenderGeometry *AddExtGeometry(const IRenderGeometry &geometry, const IParamTable *extra,
                                            const AABB *bounds, bool visible) = 0;
    virtual void AddExtRenderContext(IRenderContext &object, const AABB *bounds, bool visible) = 0;
    virtual int32_t GetExtItemCount(int32_t kind) const = 0;

    // --- Fog volumes, in groups with a key

    virtual void SetVolumeFog(int32_t key, math3d::Color32 color, float density) = 0;
    // Does nothing if SetVolumeFog has not been called for the key since the last Reset.
    virtual void AddVolumeFogContext(int32_t key, IRenderContext &context) = 0;
};

} // namespace kivo::render
