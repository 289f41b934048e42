/*
 * Turns the geometry of an effect into render items. A derived class describes its item once; the
 * material and item are created when first needed, and settings made earlier are applied then. In
 * each frame Render updates the geometry and calls Draw, which can hand shapes to Submit. Submit
 * either adds them to the open batch or writes them to the shared vertex pool, and a batch later
 * draws through one effect's DrawBatch. Whatever a batch takes from that effect must be part of
 * the batch key.
 */
#include "engine/world/sfx/draw/GeometrySfxBase.h"

#include "engine/framework/ByteHash.h"
#include "engine/math3d/ColorChannels.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/extended/IExtTechnique.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/utils/profiling/PerfScope.h"
#include "engine/world/WorldState.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/scene/SceneEnvironment.h"
#include "engine/world/sfx/SfxFactory.h"
#include "engine/world/sfx/SfxFrame.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/GeometrySfxBaseData.h"
#include "engine/world/sfx/draw/SfxGeometryPool.h"
#include "engine/world/space/SpaceNode.h"

#include <bit>
#include <cassert>

namespace kivo::world {

using common::g_interfaces;
using math3d::Matrix;
using Record = GeometrySfxBaseData;

namespace {

constexpr int32_t kDrawCountKind = 2;
constexpr uint64_t kKeySeed = 0x9747b28c;

// Hashes the raw bytes, so the elements must not contain padding.
uint64_t HashOf(const auto &values) {
    return sys::MurmurHash64A(std::data(values), std::size(values) * sizeof(values[0]), kKeySeed);
}

// Shared by the first submission and DrawAgain, so that a repeated item takes the same route.
void Offer(render::ISceneContext &context, render::IRenderContext &item, render::IInstanceInfo *instances) {
    instances ? context.AddRenderContextEx(item, instances, false) : context.AddRenderContext(item);
}

// Rounds to one of 16 steps between two powers of two. Software drivers compile code for every new depth bias and keep
// some of it for good, so a bias that depends on the camera must not change in every frame.
float RoundToStep(float bias) {
    // A float has 23 mantissa bits; clearing the low 19 leaves 4, hence 16 steps. Adding half a
    // step first rounds to the nearest: 1.04 becomes 1.0625, and 1.98 carries into the exponent
    // and becomes 2. The sign bit is untouched, so negative values round alike.
    constexpr uint32_t kStep = 1 << 19;
    return std::bit_cast<float>((std::bit_cast<uint32_t>(bias) + kStep / 2) & ~(kStep - 1));
}

} // namespace

float GetRoundDepthBias(const render::ICameraBase &viewer, math3d::Vector3 position, float radius) {
    // The bias is the depth of the sphere's nearest point minus that of its center, so it is
    // negative and pulls the effect towards the viewer. With a depth range of 1 to 100, a center
    // at 10 and a radius of 2, the depths are about 0.8838 and 0.9091; the difference of -0.0253
    // is rounded to -0.0254.
    float zNear, zFar;
    viewer.GetZRange(zNear, zFar);
    // Orthographic depth is linear, so the distance from the camera does not matter.
    if (viewer.IsOrtho()) return RoundToStep(-radius / (zFar - zNear));
    math3d::TransformPointAffine(position, viewer.GetViewMatrix());
    // Depths before the near plane are clamped to it and give 0. Without this, a sphere around the
    // camera would divide by zero or flip the sign.
    const auto project = [&](float depth) { return (1 - zNear / std::max(depth, zNear)) * zFar / (zFar - zNear); };
    return RoundToStep(project(position.z - radius) - project(position.z));
}

// --- Creation and release

GeometrySfxBase::GeometrySfxBase(SfxType type) : SfxBase(type) {}
GeometrySfxBase::~GeometrySfxBase() = default;

bool GeometrySfxBase::InitFromData(const SfxBaseData &record, int level) {
    if (!SfxBase::InitFromData(record, level)) return false;
    shaderParams_.Init(GetRecord<Record>().shaderComponent);
    // The mere presence of the parameter turns the glow on; its value is not looked at.
    hasGlow_ = shaderParams_.FindParam("enable_glow") != nullptr;
    roundRadius_ = GetRecord<Record>().roundRadius;
    return true;
}

// Must be called before anything can be drawn. A set rule_ marks the effect as described; without
// it GetRenderItem returns null and Render does nothing. Only the address of the rule is kept, so
// the rule must outlive its use here.
void GeometrySfxBase::DescribeRenderItem(const ItemDesc &desc) {
    rule_ = &desc.rule;
    shape_ = desc.shape;
    blendsFrames_ = desc.blendsFrames;
    clampsTexture_ = desc.clampsTexture;
    passKind_ = SfxPassKind(SfxFactory::Instance().passKind);
    layer_ = render::layer::Transparent;
    const render::TexturePtr &texture = GetRecord<Record>().texture;
    hasAnimatedTexture_ = texture && !texture->IsSingleTexture();
    GetTechnique(passKind_); // loads it now instead of at the first draw
}

render::IRenderContext *GeometrySfxBase::GetRenderItem() {
    if (!item_ && rule_) CreateRenderItem();
    return item_.get();
}

// Creates the item if needed, so the effect must have been described; otherwise there is no
// material to dereference.
render::IParamTable &GeometrySfxBase::GetParams() {
    GetRenderItem();
    return *material_->GetParamTable();
}

void GeometrySfxBase::CreateRenderItem() {
    render::IRenderer &renderer = *g_interfaces.renderer;
    material_ = renderer.CreateMaterialFromTechnique(*GetTechnique(passKind_));
    // Must be set before ApplyLook runs below. That calls GetParams, which asks for the item again
    // and would start another creation if it were still null.
    item_ = renderer.CreateRenderContext();
    item_->SetDrawCountKind(kDrawCountKind);
    item_->SetMaterial(material_.get());
    item_->SetCullMode(fx::CullNone);
    // From here on, settings that were stored while there was no item are applied. The setters
    // update the item directly once it exists.
    item_->SetSortLayer(layer_);
    item_->SetAffectByCamera(IsAffectByCamera());
    if (is2D_) item_->SetCamera(&SfxFactory::Instance().Get2DCamera());
    ApplyDepthState();
    const fx::TextureAddress address = clampsTexture_ ? fx::AddressClamp : fx::AddressWrap;
    const render::SamplerDesc sampler = {.addressU = address, .addressV = address};
    // The flag serves as the last stage: only stage 0 without frame blending, stages 0 and 1 with
    // it.
    for (uint32_t stage = 0; stage <= uint32_t(blendsFrames_); ++stage) item_->SetSamplerStates(stage, &sampler);
    ApplyLook();
}

// A debug technique goes before the record's own, and that before the shared ones, so that debug
// views also cover effects with custom shaders.
render::ITechnique *GeometrySfxBase::GetTechnique(SfxPassKind kind) {
    SfxSharedRes &shared = SfxSharedRes::Instance();
    const Record &record = GetRecord<Record>();
    if (render::ITechnique *debug = shared.GetDebugTechnique(kind, false)) return debug;
    if (record.technique) return record.technique.get();
    const bool wantsHsv = IsHsvBlendMode(record.blendMode);
    return blendsFrames_ ? shared.GetTwoTexTechnique(wantsHsv) : shared.GetOneTexTechnique(wantsHsv);
}

// Sets everything that lives in the material's parameters or follows from the blend mode. It runs
// at creation and again after a change of technique.
void GeometrySfxBase::ApplyLook() {
    const Record &record = GetRecord<Record>();
    if (passKind_ != SfxPassKind::Wireframe && passKind_ != SfxPassKind::Overdraw)
        ApplySfxBlendMode(record.blendMode, *item_, *material_);
    BindTextures(hasAnimatedTexture_ ? GetSheetTime() : 0);
    if (record.depthBiasWorld != 0) GetParams().SetFloat("u_depth_bias", record.depthBiasWorld);
    if (!shaderParams_.IsEmpty()) shaderParams_.ApplyToMaterial(LifeFraction(), GetParams());
    ApplyFog();
}

float GeometrySfxBase::WithinSheet(double time) const {
    // Wraps the time into one run of the sheet: 5.5 seconds in a sheet of 2 seconds give 1.5. The
    // time stays a double until after the remainder, so that long running times keep their
    // precision. The record must have a texture.
    return std::fmod(time, GetRecord<Record>().texture->GetFrameTimeLength());
}

// For a sheet, binds the whole picture. The vertices select the frame, because the texture's own clock is shared by all
// its users.
void GeometrySfxBase::BindTextures(float sheetTime) {
    render::TextureFrame frame, next;
    if (render::ITexture *texture = GetRecord<Record>().texture.get()) {
        texture->GetFrameAtTime(sheetTime, frame);
        if (blendsFrames_ && hasAnimatedTexture_) texture->GetNextFrameAtTime(sheetTime, next);
    }
    for (const char *name : {"Tex", "tex0" /* of GPU particles */}) material_->SetTexture(name, frame.texture);
    // A shader that blends two frames needs both slots filled. With a single picture both get the
    // same one, so blending changes nothing.
    if (blendsFrames_) material_->SetTexture("TexBlend", hasAnimatedTexture_ ? next.texture : frame.texture);
}

// A 2D effect has no meaningful depth in the scene, so it is drawn without a depth test.
void GeometrySfxBase::ApplyDepthState() {
    using enum render::DepthPreset;
    const bool tests = GetRecord<Record>().enableZBuffer && !is2D_;
    item_->SetDepthStatesShared(g_interfaces.renderer->GetStatesCache().GetDepthPreset(tests ? Test : Off));
}

// Clearing the rule keeps GetRenderItem from creating the item anew until the effect is described
// again. The item goes before the material, to which it was given a plain pointer.
void GeometrySfxBase::ReleaseResources() {
    shaderParams_.Clear();
    rule_ = nullptr;
    item_.reset();
    material_.reset();
}

// --- Settings

void GeometrySfxBase::SetPassKind(int kind) {
    passKind_ = SfxPassKind(kind);
    // Without a material there is nothing to update, as CreateRenderItem will use the stored kind.
    if (material_ && material_->SetTechnique(GetTechnique(passKind_))) ApplyLook();
    InvalidateBatchKey();
}

void GeometrySfxBase::SetLayer(bool isAfterPostProcess, int level) {
    const uint32_t middle = isAfterPostProcess ? render::layer::AfterPostProcess : render::layer::Transparent;
    // A negative level wraps around in the unsigned sum, and the result is still right: -1 gives
    // the layer just below the middle one.
    layer_ = uint8_t(middle + uint32_t(level));
    if (item_) item_->SetSortLayer(layer_);
    InvalidateBatchKey();
}

// The level is not clamped: files use values out of range to reach the neighboring layers.
void GeometrySfxBase::SetRenderLevel(int level) {
    SetLayer(is2D_, level);
    SfxBase::SetRenderLevel(level);
}

// Effects without post-processing move to the layer after it, where 2D effects stay in either
// case.
void GeometrySfxBase::SetPostProcessEnable(bool enable) { SetLayer(is2D_ || !enable, 0); }

void GeometrySfxBase::SetAffectByCamera(bool affected) {
    if (item_) item_->SetAffectByCamera(affected);
    InvalidateBatchKey();
    SfxBase::SetAffectByCamera(affected);
}

// Has no effect until the effect is described.
void GeometrySfxBase::SetFogEnable(bool enable) {
    if (!rule_) return;
    hasFog_ = enable;
    if (item_) ApplyFog();
    InvalidateBatchKey();
}

// A 2D effect gets no fog, but hasFog_ is kept, so the fog returns when the effect goes back to
// 3D.
void GeometrySfxBase::ApplyFog() { GetParams().SetFloat("sfx_fog", hasFog_ && !is2D_); }

void GeometrySfxBase::Set2D(bool is2D) {
    // Must be set first, because the depth state, fog, and bounds below all read it.
    is2D_ = is2D;
    if (item_) {
        item_->SetCamera(is2D ? &SfxFactory::Instance().Get2DCamera() : nullptr);
        ApplyDepthState();
        ApplyFog();
    }
    // Also invalidates the batch key, which contains the 2D flag.
    SetLayer(is2D, GetRenderLevel());
    SetBounds(bounds_);
}

void GeometrySfxBase::SetBounds(const AABB &box) {
    // The real box is remembered even for a 2D effect, whose node gets an invalid one. Set2D can
    // therefore restore it by passing bounds_ again.
    bounds_ = box;
    // One infinite or undefined coordinate makes the length non-finite too, so a single test
    // covers all three axes.
    if (!std::isfinite(box.half.Length())) bounds_.valid = 0;
    if (ISpaceNode *node = GetSpaceNode()) node->SetBounding(is2D_ ? AABB{.valid = 0} : bounds_, BoundsSpace::Local);
}

void GeometrySfxBase::SetEffectColor(math3d::Color32 color) {
    const std::string &name = GetRecord<Record>().effectColorName;
    // Returns before GetParams, so that a record without a color parameter does not force the item
    // to be created.
    if (name.empty()) return;
    const std::array channels = math3d::ToChannels(color);
    // The shader may declare the color with or without alpha, so the shorter form is tried when
    // the longer one fails.
    if (!GetParams().SetVector4(name, channels.data())) GetParams().SetVector3(name, channels.data());
}

bool GeometrySfxBase::IsOrderIndependent() const {
    const uint32_t mode = GetRecord<Record>().blendMode;
    return mode == 2 || mode == 4 || (mode == 5 && !g_worldSettings.spritesUseRealWorldBias);
}

// --- Batches

bool GeometrySfxBase::CanMergeRender() const {
    // A batch has one item for all members. Effects are left out if their parameters or texture
    // change over their own life, or if their depth bias follows their position. A fixed
    // depthBiasWorld replaces that last bias and so allows merging.
    const Record &record = GetRecord<Record>();
    const bool hasOwnBias = roundRadius_ != 0 && record.depthBiasWorld == 0;
    return mayMerge_ && record.canMergeRender && !shaderParams_.IsAnimated() && !hasAnimatedTexture_ && !hasOwnBias;
}

// Zero means that no key is computed yet. Every change of a value used by ComputeBatchKey has to
// end up here, or the effect would join a batch with the wrong state.
void GeometrySfxBase::InvalidateBatchKey() { batchKey_ = 0; }

uint64_t GeometrySfxBase::GetBatchKey() {
    if (batchKey_ == 0) batchKey_ = ComputeBatchKey();
    return batchKey_;
}

// Hashes everything that a batch takes from its first member. Effects with shader parameters only match others of the
// same record.
uint64_t GeometrySfxBase::ComputeBatchKey() {
    const Record &record = GetRecord<Record>();
    // Plain effects of different records can share a batch if their textures have the same name.
    // Otherwise the record's address goes into the key instead.
    const bool isPlain = record.texture && shaderParams_.IsEmpty();
    // Each part is widened to 64 bits, which leaves no padding in the bytes that are hashed.
    const uint64_t parts[] = {
        isPlain ? HashOf(std::string_view(record.texture->GetName())) : uintptr_t(&record),
        uintptr_t(GetTechnique(passKind_)),
        record.blendMode,
        std::bit_cast<uint32_t>(record.depthBiasWorld),
        record.enableZBuffer,
        layer_,
        is2D_,
        hasFog_,
        IsAffectByCamera(),
        clampsTexture_,
        shape_.GetBytes(),
        shape_.vertexCount,
        HashOf(shape_.indices),
        GetOwnBatchKey(),
    };
    return HashOf(parts);
}

// --- Every frame

void GeometrySfxBase::AdvanceTime() {
    SfxBase::AdvanceTime();
    // Before the material exists there is nothing to refresh; ApplyLook will set the current state
    // at creation.
    if (material_ && hasAnimatedTexture_) BindTextures(GetSheetTime());
    if (material_ && !shaderParams_.IsEmpty()) shaderParams_.ApplyToMaterial(LifeFraction(), GetParams());
}

const render::ICameraBase *GeometrySfxBase::GetViewer() const {
    if (is2D_) return &SfxFactory::Instance().Get2DCamera();
    const ICamera *camera = GetSceneCamera();
    return camera ? &camera->GetRenderCamera() : nullptr;
}

void GeometrySfxBase::Render(render::ISceneContext &context, RenderPass pass) {
    // Without a viewer nothing can be oriented or drawn, so all the conditions collapse into a
    // null pointer.
    const render::ICameraBase *viewer = pass == RenderPass::Transparent && IsPlaying() && rule_ ? GetViewer() : nullptr;
    if (!viewer) return;
    const utils::PerfScope<"SfxRender"> scope(g_sfxFrame.isProfiled);
    // When the list is repeated, the geometry of the first time is used again. A merged effect
    // adds nothing, because its shapes already belong to a batch.
    if (SameSfxList::IsRepeating()) return isMerged_ ? void() : DrawAgain(context);
    // Both are reset before drawing, as Submit and SubmitRenderItem record here what a repetition
    // needs.
    isMerged_ = false;
    draws_.clear();
    UpdateGeometry(viewer->GetViewMatrix(), viewer->GetWorldMatrix());
    Draw(context);
}

void GeometrySfxBase::Submit(render::ISceneContext &context, uint32_t count, const Matrix *world) {
    if (count == 0) return;
    const SfxDraw draw = {this, count};
    // Batches are drawn with the identity matrix, so an effect with its own world matrix has to be
    // drawn alone.
    if (SameSfxList *batches = SameSfxList::GetOpen(); batches && !world && CanMergeRender()) {
        isMerged_ = true;
        return batches->Add(draw, *rule_, GetBatchKey(), context);
    }
    // The flag keeps a failure that recurs in each frame from filling the log.
    if (!DrawShapes(context, {&draw, 1}, count, world) && !std::exchange(hasLoggedError_, true))
        common::LogError("GetVertexBlock failed, maybe %s is too large: %d, sfx:%s : %s", rule_->tooLarge, int(count),
                         root_->GetFileName().c_str(), GetRecord().name.c_str());
}

// Draws all members with this effect's item and rule. The count must be the sum of the members'
// counts, since DrawShapes sizes its blocks by it.
void GeometrySfxBase::DrawBatch(render::ISceneContext &context, std::span<const SfxDraw> members, uint32_t count) {
    if (!DrawShapes(context, members, count, nullptr) && rule_->name && !std::exchange(hasLoggedError_, true))
        common::LogError("GetVertexBlock failed, maybe vertex count is too large: %d in %s", int(count), rule_->name);
}

bool GeometrySfxBase::DrawShapes(render::ISceneContext &context, std::span<const SfxDraw> members, uint32_t count,
                                 const Matrix *world) {
    // Static to reuse its memory between calls, so two calls must not overlap.
    static std::vector<int32_t> records;
    records.clear();
    SfxGeometryPool &pool = SfxGeometryPool::Instance();
    // A divisible rule may spread shapes over several blocks; otherwise one block has to hold them
    // all. With at most 100 shapes in a block and members of 60 and 90, the first block takes 60
    // and 40, and a second one of 50 takes the rest.
    const uint32_t maxCount = rule_->isDivisible ? pool.GetMostShapes(shape_) : count;
    const size_t shapeBytes = shape_.GetBytes();

    std::span<std::byte> room; // what is left of the last block
    for (const auto &[effect, ownCount] : members) {
        for (uint32_t done = 0; done < ownCount;) {
            if (room.empty()) {
                // The count is what remains to be written, so each block is filled completely and
                // no unwritten vertices are drawn.
                const auto block = pool.GetVertexBlock(shape_, std::min(count, maxCount));
                // Nothing has been submitted yet, so a failure drops the whole draw and not just a
                // part of it.
                if (!block) return false;
                records.push_back(block->record);
                room = block->vertices;
            }
            const uint32_t taken = std::min(ownCount - done, uint32_t(room.size() / shapeBytes));
            // The second argument is the index of the effect's first shape in this piece, because
            // its shapes can continue in another block.
            [[maybe_unused]] const uint32_t written = effect->FillVertices(room.first(taken * shapeBytes), done);
            assert(written == taken);
            room = room.subspan(taken * shapeBytes);
            done += taken;
            count -= taken;
        }
    }
    render::IRenderContext &item = *GetRenderItem();
    item.SetSource(pool.GetSource());
    item.SetIndices(records);
    SubmitRenderItem(context, world);
    return true;
}

void GeometrySfxBase::SubmitRenderItem(render::ISceneContext &context, const Matrix *world,
                                       render::IInstanceInfo *instances) {
    render::IRenderContext &item = *GetRenderItem();
    // Computed for each submission, because the camera and the effect may have moved. Effects that
    // need this are not merged, so the bias does not affect others.
    if (roundRadius_ != 0 && GetRecord<Record>().depthBiasWorld == 0 && GetViewer() && GetSpaceNode())
        item.SetDepthBias(GetRoundDepthBias(*GetViewer(), GetSpaceNode()->GetWorldPosition(), roundRadius_));
    item.SetWorldMatrix(world ? *world : math3d::kIdentity);
    // Null entries count too: they stand for draws without instances, which DrawAgain must also
    // repeat.
    draws_.push_back(instances);
    Offer(context, item, instances);
    if (hasGlow_ && !instances) SubmitGlow(context, world ? *world : math3d::kIdentity);
}

// Leaves out the glow, which only the main view has.
void GeometrySfxBase::DrawAgain(render::ISceneContext &context) {
    for (render::IInstanceInfo *instances : draws_) Offer(context, *item_, instances);
}

void GeometrySfxBase::SubmitGlow(render::ISceneContext &context, const Matrix &world) {
    render::IRenderer &renderer = *g_interfaces.renderer;
    if (!renderer.QueryPostProcess("bloom_new")) return;
    render::IExtTechnique *bloom = renderer.GetExtTechnique(render::ext::Bloom, render::CapsCheck::Allow);
    if (!bloom) return;
    // These settings stay on the context and apply to the item added next. They are cleared
    // afterwards so that later items do not inherit the bloom technique.
    context.SetExtTechnique(bloom);
    context.SetTransform(world);
    context.SetExtObject(bloom->GetParamTable());
    context.AddExtRenderContext(*item_, nullptr, true);
    context.ClearExtTechnique();
}

} // namespace kivo::world
