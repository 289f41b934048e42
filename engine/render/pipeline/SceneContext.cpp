/*
 * Collects the draws of one view by layer, together with its extended items, fog volumes and
 * contexts bound for post-processing, until the render steps read them. A frame starts with Reset,
 * then the Add functions fill the lists, SortStages orders them, and the getters hand them out.
 * The lists hold plain pointers, so a destroyed render context is first noted in a global list
 * shared by the scenes and removed from them before the lists are next used. A scene made by the
 * copy constructor owns copies of its contexts and no longer needs those of the source.
 */
#include "engine/render/pipeline/SceneContext.h"

#include "engine/render/effect/EffectTechnique.h"
#include "engine/render/extended/ExtTechniqueRegistry.h"
#include "engine/render/extended/LightCopyCache.h"
#include "engine/render/pipeline/CameraBase.h"
#include "engine/render/pipeline/RenderContext.h"
#include "engine/render/postprocess/PostProcessPipeline.h"
#include "engine/utils/xml/XmlDoc.h"

#include <optional>

namespace kivo::render {

namespace {

constexpr int32_t kManyLights = 128;
constexpr size_t kTypicalItemCount = 1024;
// The layer is in bits 56 to 63, so setting this bit changes the place within a layer but not the
// layer.
constexpr uint64_t kLateBit = uint64_t(1) << 48; // of a sort key

// Never destroyed, because contexts may outlive static objects.
std::vector<SceneContext *> &g_scenes = *new std::vector<SceneContext *>;
// Holds addresses that are compared but not dereferenced. A new object can get the address of a
// destroyed one, so this must be emptied before the new object is listed, or the next drop would
// remove it as well.
std::vector<const void *> &g_destroyed = *new std::vector<const void *>; // render contexts and their geometries
SceneContext *g_current = nullptr;

} // namespace

// What a copied scene owns. Its camera, environment and draw items point in here. The contexts are
// held by unique_ptr so that their addresses stay the same when the vector grows.
struct SceneContext::Copies {
    std::optional<CameraBase> camera;
    std::optional<SceneEnvironment> environment;
    std::array<std::shared_ptr<LightUsage>, kLightUsageCount> lights; // these keep the lights alive
    std::vector<std::unique_ptr<RenderContext>> contexts;
};

SceneContext *SceneContext::Current() { return g_current; }

void SceneContext::MakeCurrent() { g_current = this; }

// Registers the scene, since DropDestroyed reaches only the scenes in g_scenes.
SceneContext::SceneContext() {
    lights_[1].SetCapacity(kManyLights);
    ResetTransform();
    g_scenes.push_back(this);
}

SceneContext::SceneContext(const SceneContext &source) : SceneContext() {
    // Cleans the source too, because a drop covers each registered scene. Without it, the loops
    // below could copy from a destroyed context.
    DropDestroyedContexts();
    Reset();
    copies_ = std::make_unique<Copies>();
    if (source.camera_) camera_ = &copies_->camera.emplace(static_cast<const CameraBase &>(*source.camera_));
    if (source.environment_) environment_ = &copies_->environment.emplace(*source.environment_);
    staticEnvironment_ = source.staticEnvironment_;
    for (size_t set = 0; set < lights_.size(); ++set) {
        copies_->lights[set] = LightCopyCache::Instance().CopyLightUsage(&source.lights_[set], true);
        lights_[set] = *copies_->lights[set];
    }
    for (const std::vector<DrawItem> &stage : source.stages_) {
        // `item` is a copy, so the source keeps its own context pointer. The instances are not
        // duplicated: both scenes refer to the same ones.
        for (DrawItem item : stage) {
            item.context = copies_->contexts.emplace_back(std::make_unique<RenderContext>(*item.context)).get();
            Store(item);
        }
    }
    // Store clears the flag only if there are stage items. The source can be non-empty without
    // them, for example after it collected a list.
    empty_ = source.empty_;
    for (const auto &[kind, items] : source.extItems_) {
        for (const ExtContext *item : items) {
            // The assignment also copies pointers to what the source uses, so geometry and
            // parameters are redirected to the copy's own, and the link to the render context is
            // cut.
            ExtContext &copy = TakeExtContext(kind) = *item;
            copy.ownGeometry = *item->geometry;
            copy.geometry = &copy.ownGeometry;
            copy.object = nullptr;
            if (item->params) copy.params = (copy.ownParams = item->params->Clone()).get();
        }
    }
}

// Whoever holds the handle reads null from now on. The scene must also leave g_scenes, or the next
// drop would work on a destroyed object.
SceneContext::~SceneContext() {
    *handle_ = nullptr;
    if (g_current == this) g_current = nullptr;
    std::erase(g_scenes, this);
}

// Empties the lists but keeps their memory. The bits in usedLayers_ stay set, so a stage with
// items always has its bit, and a layer used once is cleared in each later reset.
void SceneContext::Reset() {
    // Each frame resets many contexts, and few layers are ever used.
    for (size_t used = usedLayers_._Find_first(); used < usedLayers_.size(); used = usedLayers_._Find_next(used))
        stages_[used].clear();
    for (uint8_t usual : {layer::Opaque, layer::Transparent}) {
        stages_[usual].reserve(kTypicalItemCount);
        usedLayers_[usual] = true;
    }
    for (auto &[kind, items] : extItems_) items.clear();
    // Makes the pooled objects available again, which is correct only because the lists that point
    // to them were just cleared. Pointers from AddExtItem or AddExtGeometry must not be used after
    // this.
    extUsed_ = 0;
    volumeFog_.clear();
    collected_.clear();
    forContainers_.clear();
    empty_ = true;
}

// --- Render contexts that are destroyed while they are listed. They are collected first, because a search for each one
// would take quadratic time when a scene with many models is destroyed

void SceneContext::OnContextDestroyed(const RenderContext &context) {
    // Both addresses are needed: draw items are found by their context, extended items by their
    // geometry.
    g_destroyed.insert(g_destroyed.end(), {&context, &context.GetGeometry()});
}

inline void SceneContext::DropDestroyedContexts() {
    if (!g_destroyed.empty()) [[unlikely]]
        DropDestroyed();
}

void SceneContext::DropDestroyed() {
    // Drop uses a binary search, which needs this order. With 1024 addresses, a listed item costs
    // about 10 comparisons instead of up to 1024.
    std::ranges::sort(g_destroyed);
    // A context can be listed in several scenes, so the addresses may be forgotten only after each
    // scene has been searched.
    for (SceneContext *scene : g_scenes) scene->Drop(g_destroyed);
    g_destroyed.clear();
}

void SceneContext::Drop(std::span<const void *const> destroyed) {
    const auto isGone = [&](const void *object) { return std::ranges::binary_search(destroyed, object); };
    for (std::vector<DrawItem> &stage : stages_)
        std::erase_if(stage, [&](const DrawItem &item) { return isGone(item.context); });
    // Compares `origin`, not `geometry`, because an item with its own copy of the geometry points
    // to that copy. The pooled object stays taken until Reset.
    for (auto &[kind, items] : extItems_)
        std::erase_if(items, [&](const ExtContext *item) { return isGone(item->origin); });
    for (auto &[key, fog] : volumeFog_) std::erase_if(fog.contexts, isGone);
    std::erase_if(collected_, isGone);
    std::erase_if(forContainers_, isGone);
}

// --- Draws

void SceneContext::AddRenderContext(IRenderContext &offered) {
    auto &context = static_cast<RenderContext &>(offered);
    if (IsFilteredOut(context) || SendToPostProcess(context)) return;
    Store({context.GetItemKey(), &context, nullptr});
}

void SceneContext::AddRenderContextEx(IRenderContext &offered, IInstanceInfo *instances, bool early) {
    auto &context = static_cast<RenderContext &>(offered);
    // Unlike AddRenderContext, this does not send the context to post-processing.
    if (!IsFilteredOut(context)) Store({context.GetItemKey() | (early ? 0 : kLateBit), &context, instances});
}

static const PipelineTargetDesc *FindContainer(const RenderContext &context) {
    const auto *technique = static_cast<const EffectTechnique *>(context.GetTechnique());
    if (!technique || technique->GetRenderTargetName().empty()) return nullptr;
    return PostProcessPipeline::Instance().FindTarget(technique->GetRenderTargetName());
}

// The context waits here until this is the main view, because other views of the frame do not take part in
// post-processing.
bool SceneContext::SendToPostProcess(RenderContext &context) {
    const PipelineTargetDesc *target = collectMode_ == CollectMode::Stages ? FindContainer(context) : nullptr;
    // A container's own contexts are stored normally. This is what lets FillContainers pass them
    // on through AddRenderContext without sending them round again.
    if (!target || target->container.get() == this) return false;
    // If the target has no container or no use, the context is not remembered, but the result is
    // still true, so it is not drawn in this scene either.
    if (target->container && target->useCount > 0) {
        DropDestroyedContexts();
        context.GetGeometry().MarkReferenced();
        forContainers_.push_back(&context);
    }
    return true;
}

void SceneContext::FillContainers() const {
    // This also keeps the loop valid: AddRenderContext drops as well, and could otherwise erase
    // from the list being walked.
    DropDestroyedContexts();
    for (RenderContext *context : forContainers_)
        if (const PipelineTargetDesc *target = FindContainer(*context); target && target->container)
            target->container->AddRenderContext(*context);
}

void SceneContext::Store(const DrawItem &item) {
    DropDestroyedContexts();
    item.context->GetGeometry().MarkReferenced();
    empty_ = false;
    if (collectMode_ == CollectMode::Stages) {
        // The top byte of the key is the layer: 0x28 there puts the item into stage 40. In modes
        // other than Stages and List, the item is not kept, but the scene no longer counts as
        // empty.
        const size_t layer = item.key >> 56;
        stages_[layer].push_back(item);
        usedLayers_[layer] = true;
    } else if (collectMode_ == CollectMode::List) {
        collected_.push_back(item.context);
    }
}

void SceneContext::SortStages() {
    DropDestroyedContexts();
    // Stops at the first layer that is not sorted, so the sorted layers must form one range that
    // begins at Opaque - 8.
    for (uint8_t layer = layer::Opaque - 8; IsSortedLayer(layer); ++layer) SortDrawItems(stages_[layer]);
}

std::span<const DrawItem> SceneContext::GetUsedStage(uint8_t layer) const {
    DropDestroyedContexts();
    return stages_[layer];
}

void SceneContext::ExtractItems(uint8_t layer, std::vector<DrawItem> &taken, bool (*takes)(const DrawItem &)) {
    DropDestroyedContexts();
    // The predicate also appends the item to `taken`. That works because erase_if calls it exactly
    // once per item.
    std::erase_if(stages_[layer], [&](const DrawItem &item) { return takes(item) && (taken.push_back(item), true); });
}

// Appends at the end, so the order from SortStages is not restored. A drop does not search
// `taken`, so its contexts must stay alive between ExtractItems and this call.
void SceneContext::RestoreItems(std::span<const DrawItem> taken) {
    for (const DrawItem &item : taken) stages_[item.key >> 56].push_back(item);
}

// Looks at 16 layers around the base: with 32, these are 24 to 39.
bool SceneContext::HasStage(uint8_t base) const {
    for (int offset = -8; offset <= 7; ++offset)
        if (!GetStage(uint8_t(base + offset)).empty()) return true;
    return false;
}

int32_t SceneContext::GetItemCount() const {
    DropDestroyedContexts();
    size_t count = 0;
    for (const std::vector<DrawItem> &stage : stages_) count += stage.size();
    return int32_t(count);
}

IRenderContext *SceneContext::GetItemContext(uint32_t index) const {
    DropDestroyedContexts();
    for (const std::vector<DrawItem> &stage : stages_) {
        // The index runs through the stages in layer order. If the first two hold 3 and 5 items,
        // index 4 becomes 1 in the second. An index past the last item gives null.
        if (index < stage.size()) return stage[index].context;
        index -= uint32_t(stage.size());
    }
    return nullptr;
}

std::span<RenderContext *const> SceneContext::GetCollectedContexts() const {
    DropDestroyedContexts();
    return collected_;
}

void SceneContext::Dump(const utils::XmlDoc &parent) const {
    const utils::XmlDoc scene = parent.AddChild("SceneContext");
    for (int layer = 0; layer < int(stages_.size()); ++layer) {
        // The bits outlive a reset, so a layer used in an earlier frame is still listed, with a
        // count of 0.
        if (!usedLayers_[size_t(layer)]) continue;
        const utils::XmlDoc stage = scene.AddChild("Stage");
        stage->SetAttributeInt("", "stage", layer);
        stage->SetAttributeInt("", "count", int32_t(GetStage(uint8_t(layer)).size()));
    }
}

// --- Extended techniques

void SceneContext::SetExtTechnique(IExtTechnique *technique) {
    // Becomes null for an object of another type, and AddExtItem then adds nothing.
    extTechnique_ = dynamic_cast<ExtTechnique *>(technique);
}

// Takes the next pooled object, or makes one if all are in use. It still has the values of its
// last use, so the caller must set each field.
ExtContext &SceneContext::TakeExtContext(int32_t kind) {
    if (extUsed_ == extPool_.size()) extPool_.push_back(std::make_unique<ExtContext>());
    return *extItems_[kind].emplace_back(extPool_[extUsed_++].get());
}

ExtContext *SceneContext::AddExtItem(const RenderGeometry &geometry, bool copy, const IParamTable *extra,
                                     const AABB *bounds, bool visible) {
    if (!extTechnique_) return nullptr;
    DropDestroyedContexts();
    geometry.MarkReferenced();
    ExtContext &item = TakeExtContext(extTechnique_->GetKind());
    // Without a copy, the item points to the caller's geometry, which has to stay alive while the
    // item is listed or be reported through OnContextDestroyed.
    if (copy) item.ownGeometry = geometry;
    item.geometry = copy ? &item.ownGeometry : &geometry;
    item.origin = &geometry;
    item.object = nullptr;
    item.world = extWorld_;
    item.params = extParams_;
    item.ownParams.reset();
    item.bounds = bounds ? *bounds : AABB().SetEmpty();
    item.visible = visible;
    // `extra` has an effect only if the scene has extended parameters to start from.
    if (extParams_ && extra) extTechnique_->SetObjectParams(item, *extra);
    return &item;
}

IRenderGeometry *SceneContext::AddExtGeometry(const IRenderGeometry &geometry, const IParamTable *extra,
                                              const AABB *bounds, bool visible) {
    ExtContext *item = AddExtItem(static_cast<const RenderGeometry &>(geometry), true, extra, bounds, visible);
    return item ? &item->ownGeometry : nullptr;
}

void SceneContext::AddExtRenderContext(IRenderContext &offered, const AABB *bounds, bool visible) {
    const auto &object = static_cast<const RenderContext &>(offered);
    if (ExtContext *item = AddExtItem(object.GetGeometry(), false, nullptr, bounds, visible)) item->object = &object;
}

std::span<ExtContext *const> SceneContext::GetExtItems(int32_t kind) const {
    DropDestroyedContexts();
    const auto found = extItems_.find(kind);
    return found == extItems_.end() ? std::span<ExtContext *const>() : found->second;
}

int32_t SceneContext::GetExtItemCount(int32_t kind) const {
    // Water is counted by its technique rather than from the list, and is 0 until that technique
    // is initialized.
    if (kind != ext::AdvancedWater) return int32_t(GetExtItems(kind).size());
    const ExtTechnique *water = ExtTechniqueRegistry::Instance().FindInitialized(kind);
    return water ? water->CountOwnObjects(*this) : 0;
}

// --- Fog volumes

void SceneContext::SetVolumeFog(int32_t key, math3d::Color32 color, float density) {
    // Creates the volume on first use. A second call with the same key changes color and density
    // but keeps the contexts.
    VolumeFogContext &fog = volumeFog_[key];
    fog.color = color;
    fog.density = density;
}

void SceneContext::AddVolumeFogContext(int32_t key, IRenderContext &offered) {
    const auto found = volumeFog_.find(key);
    // Contexts for an unknown key are ignored, so SetVolumeFog must come first, and again after
    // each Reset.
    if (found == volumeFog_.end()) return;
    DropDestroyedContexts();
    auto &context = static_cast<RenderContext &>(offered);
    context.GetGeometry().MarkReferenced();
    found->second.contexts.push_back(&context);
}

const std::map<int32_t, VolumeFogContext> &SceneContext::GetVolumeFog() const {
    DropDestroyedContexts();
    return volumeFog_;
}

} // namespace kivo::render
