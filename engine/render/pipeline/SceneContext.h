#pragma once

#include "engine/math3d/AABB.h"
#include "engine/render/pipeline/DrawItem.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/render/pipeline/LightUsage.h"
#include "engine/render/pipeline/RenderGeometry.h"

#include <bitset>
#include <map>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

class ExtTechnique;

// One object of an extended technique.
struct ExtContext {
    const RenderGeometry *geometry = nullptr;
    math3d::Matrix world;
    IParamTable *params = nullptr;
    AABB bounds;
    bool visible = true; // drawn with the scene; otherwise after post-processing, if the technique does that

    std::shared_ptr<IParamTable> ownParams; // set if the technique has created a table for it
    RenderGeometry ownGeometry;             // set if the geometry was copied
    const RenderGeometry *origin = nullptr; // the geometry that the caller has passed
    const RenderContext *object = nullptr;  // null if the caller has passed only a geometry
};

struct VolumeFogContext {
    math3d::Color32 color;
    float density = 0;
    std::vector<RenderContext *> contexts;
};

class SceneContext : public ISceneContext {
public:
    // Points to null after the scene context has been destroyed.
    using Handle = std::shared_ptr<SceneContext *const>;

    // The last one that was made current, or null.
    static SceneContext *Current();
    // The context is removed from all scene contexts before any of them is filled or read again.
    static void OnContextDestroyed(const RenderContext &context);
    static constexpr bool IsSortedLayer(uint8_t layer) {
        return layer >= layer::Opaque - 8 && layer <= layer::Opaque + 7;
    }

    SceneContext();
    // Copies camera, environment, render contexts, and geometries. Lights and materials come from the copy caches.
    SceneContext(const SceneContext &source);
    SceneContext &operator=(const SceneContext &) = delete;
    ~SceneContext() override;
    Handle GetHandle() const { return handle_; }

    void Reset() override;
    void MakeCurrent() final;
    void SetCamera(ICameraBase *camera) final { camera_ = camera; }
    ICameraBase *GetCamera() const final { return camera_; }
    void SetEnvironment(const SceneEnvironment *environment) final { environment_ = environment; }
    const SceneEnvironment *GetEnvironment() const final { return environment_; }
    void SetStaticEnvironment(const std::array<float, 11> &values) final { staticEnvironment_ = values; }
    const std::array<float, 11> &GetStaticEnvironment() const { return staticEnvironment_; }
    LightUsage &GetLightUsage(uint32_t set = 0) final { return lights_.at(set); }

    void AddRenderContext(IRenderContext &context) override;
    void AddRenderContextEx(IRenderContext &context, IInstanceInfo *instances, bool early) override;
    void SetHooker(IHooker *hooker) final { hooker_ = hooker; }
    void SetCollectMode(CollectMode mode) final { collectMode_ = mode; }
    CollectMode GetCollectMode() const final { return collectMode_; }
    bool IsEmpty() const final { return empty_; }
    int32_t GetItemCount() const final;
    IRenderContext *GetItemContext(uint32_t index) const final;

    void SetExtTechnique(IExtTechnique *technique) final;
    void SetTransform(const math3d::Matrix &world) final { extWorld_ = world; }
    void ResetTransform() final { extWorld_.SetIdentity(); }
    void SetExtObject(IParamTable *params) final { extParams_ = params; }
    IRenderGeometry *AddExtGeometry(const IRenderGeometry &geometry, const IParamTable *extra, const AABB *bounds,
                                    bool visible) final;
    void AddExtRenderContext(IRenderContext &object, const AABB *bounds, bool visible) final;
    int32_t GetExtItemCount(int32_t kind) const final;

    void SetVolumeFog(int32_t key, math3d::Color32 color, float density) final;
    void AddVolumeFogContext(int32_t key, IRenderContext &context) final;

    // --- For the code that draws it. Returned data is valid until something is added or destroyed

    // Passes the draws for post-process targets to the containers of these targets.
    void FillContainers() const;

    // Sorts the opaque band by material.
    void SortStages();
    std::span<const DrawItem> GetStage(uint8_t layer) const {
        // Each frame calls this for hundreds of layers, and few of them are ever used.
        return usedLayers_[layer] ? GetUsedStage(layer) : std::span<const DrawItem>();
    }
    // Moves the items for which `takes` returns true to the end of `taken`. Takes linear time, and all items keep their
    // order.
    void ExtractItems(uint8_t layer, std::vector<DrawItem> &taken, bool (*takes)(const DrawItem &));
    void RestoreItems(std::span<const DrawItem> taken);
    // True if any layer from 8 below `base` to 7 above it has an item.
    bool HasStage(uint8_t base) const;
    std::span<RenderContext *const> GetCollectedContexts() const;
    std::span<ExtContext *const> GetExtItems(int32_t kind) const;
    const std::map<int32_t, VolumeFogContext> &GetVolumeFog() const;
    bool HasVolumeFog() const { return !volumeFog_.empty(); }
    void Dump(const utils::XmlDoc &parent) const;

private:
    struct Copies;

    static void DropDestroyedContexts();
    static void DropDestroyed();
    std::span<const DrawItem> GetUsedStage(uint8_t layer) const;
    void Drop(std::span<const void *const> destroyed);
    bool IsFilteredOut(IRenderContext &context) const { return hooker_ && !hooker_->OnRenderContext(context); }
    bool SendToPostProcess(RenderContext &context);
    void Store(const DrawItem &item);
    ExtContext &TakeExtContext(int32_t kind);
    ExtContext *AddExtItem(const RenderGeometry &geometry, bool copy, const IParamTable *extra, const AABB *bounds,
                           bool visible);

    IHooker *hooker_ = nullptr;
    CollectMode collectMode_ = CollectMode::Stages;
    bool empty_ = true;
    std::bitset<256> usedLayers_; // all that were ever used, for the report
    std::array<std::vector<DrawItem>, 256> stages_;
    std::vector<RenderContext *> collected_;
    std::vector<RenderContext *> forContainers_; // of post-process targets
    std::map<int32_t, VolumeFogContext> volumeFog_;

    ICameraBase *camera_ = nullptr;
    const SceneEnvironment *environment_ = nullptr;
    std::array<float, 11> staticEnvironment_{};
    std::array<LightUsage, kLightUsageCount> lights_{LightUsage(), LightUsage(), LightUsage(), LightUsage()};

    ExtTechnique *extTechnique_ = nullptr;
    math3d::Matrix extWorld_;
    IParamTable *extParams_ = nullptr;
    std::map<int32_t, std::vector<ExtContext *>> extItems_; // by kind
    std::vector<std::unique_ptr<ExtContext>> extPool_;      // reused in every frame
    size_t extUsed_ = 0;

    std::unique_ptr<Copies> copies_; // only in a copy
    const std::shared_ptr<SceneContext *> handle_ = std::make_shared<SceneContext *>(this);
};

} // namespace kivo::render
