/*
 * Collects the state of one draw until Commit hands it to RenderMethodEffect. Less common parts
 * live in Extras, which is allocated on first use; a set bit in uses_, textureMask_ or
 * samplerMask_ implies that it exists, so code may dereference it once it knows of such a bit.
 * Setters of textures and render states reset drawStateId_ to 0, and AssignDrawStateId later lets
 * contexts with equal state share a number. Set the technique or material first: Bind drops the
 * texture matrices, and SetInstances chooses its form by the technique.
 */
#include "engine/render/pipeline/RenderContext.h"

#include "engine/common/SharedString.h"
#include "engine/render/FrameCounters.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/effect/StatesCache.h"
#include "engine/render/extended/LightCopyCache.h"
#include "engine/render/extended/MaterialCopyCache.h"
#include "engine/render/material/Material.h"
#include "engine/render/pipeline/InstanceBatches.h"
#include "engine/render/pipeline/RenderMethodEffect.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/resource/ITexture.h"

#include <bit>
#include <optional>
#include <tuple>
#include <utility>

namespace kivo::render {

using math3d::kIdentity;
using math3d::Matrix;

namespace {

// Replaces a reference. `other` may be null.
template <class Counted>
void Replace(Counted *&held, Counted *other) {
    // The new reference is taken before the old one is released, so replacing an object with
    // itself can't destroy it.
    if (other) other->AddRef();
    if (Counted *old = std::exchange(held, other)) old->Release();
}

// A missing technique, macro set or macro counts as no instancing. Any value other than
// INSTANCE_TYPE_NONE counts as instancing.
bool IsInstancing(const ITechnique *technique) {
    const IShaderMacro *macros = technique ? technique->GetMacroSet() : nullptr;
    const char *type = macros ? macros->GetMacro("INSTANCE_TYPE") : nullptr;
    return type && std::string_view(type) != "INSTANCE_TYPE_NONE";
}

// Clears the bit first, then sets it if wanted: mask 0b0111 with bit 1 off gives 0b0101, and
// turning it on again gives 0b0111.
uint16_t WithBit(uint16_t mask, uint32_t bit, bool on) { return uint16_t((mask & ~(1u << bit)) | uint32_t(on) << bit); }

} // namespace

struct RenderContext::Extras {
    std::array<ITexture *, kStageCount> textures{}; // with references
    StateSlots states;
    std::vector<Matrix> matrices; // by stage, up to the last that was set
    AmbientCube dynamicGi;
    TechniquePtr effectTechnique;
    std::optional<common::SharedString> materialName, modelName;

    std::span<const InstanceRecord> records;
    std::vector<InstanceBatch> batches;
    uint32_t instancesRun = 0; // the run of steps in which their memory is valid

    std::shared_ptr<LightUsage> lights; // this and the next are only set in copies
    LightOrder lightOrder;
};

RenderContext::RenderContext() = default;

// Makes a context that doesn't depend on the source's material or light usage, which are replaced
// by copies from the caches. The technique and textures are shared, with references of their own.
// The draw state id isn't taken over, so the copy gets one when it is next asked for.
RenderContext::RenderContext(const RenderContext &source)
    : layer_(source.layer_), drawCountKind_(source.drawCountKind_), samplerMask_(source.samplerMask_),
      geometry_(source.geometry_), cullMode_(source.cullMode_), frontFace_(source.frontFace_),
      wireframe_(source.wireframe_), backLitLikeFront_(source.backLitLikeFront_), color_(source.color_),
      depthBias_(source.depthBias_), stencilRef_(source.stencilRef_), transform_(source.transform_),
      owner_(source.owner_) {
    // The pointer came over without a reference. Bind would release it as the old material if it
    // stayed.
    geometry_.material_ = nullptr;
    Bind(source.technique_, MaterialCopyCache::Instance().GetCopy(source.GetMaterial()));
    if (source.extras_) CopyExtras(source);
    if (!source.lights_) return;
    Extras &extras = GetExtras();
    // SetLightUsage stores bare pointers, so the copied usage and order are kept in Extras, where
    // they live as long as this context.
    extras.lights = LightCopyCache::Instance().CopyLightUsage(source.lights_, false);
    if (source.lightOrder_) extras.lightOrder = *source.lightOrder_;
    SetLightUsage(extras.lights.get(), source.lightOrder_ ? &extras.lightOrder : nullptr);
}

void RenderContext::CopyExtras(const RenderContext &source) {
    const Extras &from = *source.extras_;
    // Textures are left out because each needs its own reference. SetTexture below takes it and
    // also rebuilds textureMask_, which the constructor doesn't copy. The instance records still
    // refer to the source's memory, so their run number must come along.
    GetExtras() = {.states = from.states,
                   .matrices = from.matrices,
                   .dynamicGi = from.dynamicGi,
                   .effectTechnique = Hold(from.effectTechnique.get()),
                   .materialName = from.materialName,
                   .modelName = from.modelName,
                   .records = from.records,
                   .batches = from.batches,
                   .instancesRun = from.instancesRun};
    uses_ = source.uses_;
    for (uint32_t stage = 0; stage < kStageCount; ++stage) SetTexture(stage, from.textures[stage]);
}

RenderContext::~RenderContext() {
    // Must come before Reset, while the context still has its contents.
    if (geometry_.isReferenced_) SceneContext::OnContextDestroyed(*this);
    Reset();
}

RenderContext::Extras &RenderContext::GetExtras() {
    if (!extras_) extras_ = std::make_unique<Extras>();
    return *extras_;
}

void RenderContext::Reset() {
    // Two nulls drop both the technique and the material.
    Bind(nullptr, nullptr);
    geometry_.Release();
    while (textureMask_) SetTexture(uint32_t(std::countr_zero(textureMask_)), nullptr);
    SetRasterizer(fx::CullBack, false);
    if (extras_) extras_->states.Reset();
    // The slots were just emptied, so the masks must follow; GetSamplerStates would otherwise look
    // into an empty slot.
    samplerMask_ = 0;
    drawStateId_ = 0;
    // Names given with SetName and SetName2 survive a reset. The bits for state groups and
    // instances go.
    uses_ &= MaterialName | ModelName;
}

// --- Technique and material

void RenderContext::Bind(ITechnique *technique, IMaterial *material) {
    // A material without a technique leaves the held technique in place. A technique without a
    // material drops the material.
    if (technique || !material) Replace(technique_, technique);
    Replace(geometry_.material_, material);
    // Texture matrices belong to the previous binding, so they must be set again after a change of
    // technique or material.
    if (uses_ & Matrices) extras_->matrices.clear();
    SetUse(Matrices, false);
    drawStateId_ = 0;
}

void RenderContext::SetTechnique(ITechnique *technique) {
    if (technique != GetTechnique()) Bind(technique, nullptr);
}

void RenderContext::SetMaterial(IMaterial *material) {
    if (material == GetMaterial()) return;
    Bind(nullptr, material);
    // A name given earlier described the old material, so SetName must come after SetMaterial. The
    // model name stays.
    SetUse(MaterialName, false);
}

// Changes only the reference held beside a material. Without a material, technique_ is the binding
// itself and is left alone.
void RenderContext::SetShownTechnique(ITechnique &technique) const {
    if (GetMaterial() && technique_ != &technique) Replace(technique_, &technique);
}

void RenderContext::SetGeometry(const RenderGeometry &geometry) {
    // Goes first so that the new material is referenced and the old one released. The assignment
    // below then writes the same pointer again.
    SetMaterial(geometry.material_);
    // This flag says something about this context, not about the geometry, so the incoming value
    // must not replace it.
    const bool offered = geometry_.isReferenced_;
    geometry_ = geometry;
    geometry_.isReferenced_ = offered;
    drawStateId_ = 0;
}

ITechnique *RenderContext::SetEffectTechnique(ITechnique *technique) {
    // A technique of another kind is treated as null: it clears the current one, and the caller
    // gets null back.
    if (technique && !technique->IsEffectTechnique()) technique = nullptr;
    if (technique || extras_) GetExtras().effectTechnique = Hold(technique);
    return technique;
}

ITechnique *RenderContext::GetEffectTechnique() const { return extras_ ? extras_->effectTechnique.get() : nullptr; }

// The layer takes the top byte, so it outweighs the rest. In a sorted layer, layer 2, sort key 5
// and serial 3 give 0x0200000005030000. Other layers, or a context without a material, use the
// layer alone.
uint64_t RenderContext::GetItemKey() const {
    const uint64_t key = uint64_t(layer_) << 56;
    auto *material = static_cast<Material *>(GetMaterial());
    if (!material || !SceneContext::IsSortedLayer(layer_)) return key;
    return key | uint64_t(material->GetSortKey()) << 24 | uint64_t(material->GetSerial()) << 16;
}

// --- Textures

bool RenderContext::SetTexture(uint32_t stage, ITexture *texture) {
    if (stage >= kStageCount) return false;
    // Clearing a stage must not allocate Extras just to store a null.
    if (!texture && !extras_) return true;
    if (ITexture *&held = GetExtras().textures[stage]; held != texture) Replace(held, texture);
    textureMask_ = WithBit(textureMask_, stage, texture);
    drawStateId_ = 0;
    return true;
}

std::span<ITexture *const> RenderContext::FindTextures() const {
    // Reaches up to the highest stage in use, so there can be nulls between. Stages 0 and 3 give
    // mask 0b1001 and four entries, of which 1 and 2 are null. Needs Extras to exist.
    return {extras_->textures.data(), size_t(std::bit_width(textureMask_))};
}

void RenderContext::SetMatrixSlot(uint32_t stage, const Matrix *matrix) {
    if (stage >= kStageCount) return;
    std::vector<Matrix> &matrices = GetExtras().matrices;
    // Stages skipped on the way get the identity: setting stage 2 first makes three entries.
    if (stage >= matrices.size()) matrices.resize(stage + 1, kIdentity);
    if (matrix) matrices[stage] = *matrix;
    SetUse(Matrices, true);
    drawStateId_ = 0;
}

// The first source that has a matrix wins: the texture's part, then the material, then the slot
// set here, then the identity.
Matrix RenderContext::GetTextureMatrix(uint32_t stage) const {
    if (const auto part = Material::GetPart(stage < GetTextures().size() ? GetTextures()[stage] : nullptr))
        return *part;
    if (const auto *material = static_cast<const Material *>(GetMaterial()))
        if (const auto matrix = material->GetTextureMatrix(stage)) return *matrix;
    return uses_ & Matrices && stage < extras_->matrices.size() ? extras_->matrices[stage] : kIdentity;
}

// --- Lights

void RenderContext::SetLightUsage(const ILightUsage *usage, const LightOrder *order) {
    lights_ = usage;
    lightOrder_ = order;
}

void RenderContext::SetDynamicGi(const AmbientCube &light) { GetExtras().dynamicGi = light; }

const AmbientCube &RenderContext::GetDynamicGi() const {
    // Static because the function returns a reference, which must stay valid for a context without
    // Extras.
    static constexpr AmbientCube dark{};
    return extras_ ? extras_->dynamicGi : dark;
}

// --- States

void RenderContext::SetStates(StateGroup group, const StatesPtr &states) {
    if (GetStates(group) == states.get()) return;
    GetExtras().states.Set(group, states);
    // A null group clears its bit.
    SetUse(Bit(group), states != nullptr);
    drawStateId_ = 0;
}

// Dereferences Extras without a check, so it may be called only when the group's bit is set.
const fx::States *RenderContext::FindStates(StateGroup group) const { return extras_->states.Get(group).get(); }

void RenderContext::SetDepthStates(const DepthDesc *states) {
    SetDepthStatesShared(states ? StatesCache::Instance().GetDepthStates(*states) : nullptr);
}

void RenderContext::SetStencilStates(const StencilDesc *states) {
    SetStencilStatesShared(states ? StatesCache::Instance().GetStencilStates(*states) : nullptr);
}

void RenderContext::SetBlendStates(const BlendDesc *states) {
    SetBlendStatesShared(states ? StatesCache::Instance().GetBlendStates(*states) : nullptr);
}

void RenderContext::SetSamplerStates(uint32_t stage, const SamplerDesc *states) {
    SetSamplerStatesShared(stage, states ? StatesCache::Instance().GetSamplerStates(*states) : nullptr);
}

void RenderContext::SetSamplerStatesShared(uint32_t stage, const StatesPtr &states) {
    if (stage >= kStageCount || GetSamplerStates(stage) == states.get()) return;
    GetExtras().states.SetSampler(stage, states);
    samplerMask_ = WithBit(samplerMask_, stage, states != nullptr);
    drawStateId_ = 0;
}

const fx::States *RenderContext::GetSamplerStates(uint32_t stage) const {
    // A set bit proves that Extras exists. An unset one means null without a look at the slot.
    return samplerMask_ >> stage & 1 ? extras_->states.GetSampler(stage).get() : nullptr;
}

// If the material doesn't cull back faces, culling stays off and the wanted side is kept as the
// front face instead. CullFront then becomes CullNone with FrontFaceCCW, which FlipCullMode can
// still reverse.
void RenderContext::SetCullMode(fx::CullMode mode, bool wireframe) {
    if (!GetMaterial() || GetMaterial()->GetCullBack())
        SetRasterizer(mode, wireframe);
    else
        SetRasterizer(fx::CullNone, wireframe, mode == fx::CullFront ? fx::FrontFaceCCW : fx::FrontFaceCW);
}

fx::CullMode RenderContext::FlipCullMode() {
    const fx::CullMode old = GetCullMode();
    if (old != fx::CullNone)
        SetRasterizer(old == fx::CullFront ? fx::CullBack : fx::CullFront, wireframe_);
    else
        SetRasterizer(old, wireframe_, frontFace_ == fx::FrontFaceCW ? fx::FrontFaceCCW : fx::FrontFaceCW);
    return old;
}

void RenderContext::SetRasterizer(fx::CullMode mode, bool wireframe, fx::FrontFace front) {
    // Avoids a cache lookup and keeps the draw state id when nothing changes.
    if (mode == GetCullMode() && front == frontFace_ && wireframe == wireframe_) return;
    drawStateId_ = 0;
    cullMode_ = uint8_t(mode);
    frontFace_ = uint8_t(front);
    wireframe_ = wireframe;
    const RasterizerDesc desc{
        .cullMode = mode, .frontFace = front, .fillMode = wireframe ? fx::FillLine : fx::FillTriangle};
    geometry_.rasterizer_ = StatesCache::Instance().GetRasterizerStates(desc).get();
}

// --- The draw state

bool RenderContext::HasSameDrawState(const RenderContext &other) const {
    const auto fields = [](const RenderContext &context) {
        return std::tie(context.layer_, context.samplerMask_, context.color_, context.depthBias_, context.stencilRef_,
                        context.transform_.camera, context.transform_.affectedByCamera, context.geometry_.rasterizer_,
                        context.backLitLikeFront_);
    };
    if (fields(*this) != fields(other)) return false;
    for (StateGroup group : {StateGroup::Depth, StateGroup::Stencil, StateGroup::Blend})
        if (GetStates(group) != other.GetStates(group)) return false;
    // The masks are already known to be equal, so the stages of this context cover both. Each step
    // clears the lowest set bit: 0b0101 visits stage 0, then 2.
    for (uint32_t stages = samplerMask_; stages; stages &= stages - 1) {
        const auto stage = uint32_t(std::countr_zero(stages));
        if (GetSamplerStates(stage) != other.GetSamplerStates(stage)) return false;
    }
    return true;
}

// Zero means that no id is assigned, so counting starts at 1. If `other` has id 7 and the same
// state, this context gets 7 too; otherwise it gets the next new number. An existing id is
// returned without comparing.
uint64_t RenderContext::AssignDrawStateId(const RenderContext *other) const {
    static uint64_t last = 0;
    if (drawStateId_ || HasTexturesOrMatrices()) return drawStateId_;
    return drawStateId_ = other && other->drawStateId_ && HasSameDrawState(*other) ? other->drawStateId_ : ++last;
}

// --- Instances

std::vector<InstanceBatch> &RenderContext::BeginInstances(std::span<const InstanceRecord> records, bool any) {
    // Starts a new set: old batches go, and the current run is noted so that AreInstancesFresh can
    // tell when the memory is out of date. `any` is passed in because the batches are still empty
    // here.
    Extras &extras = GetExtras();
    extras.records = records;
    extras.batches.clear();
    extras.instancesRun = g_runNumber;
    SetUse(Instances, any);
    return extras.batches;
}

// An instancing technique gets batches built at once. Otherwise only the span is stored, not the
// records, so the caller's memory must last until the draw. The result tells which of the two
// happened.
bool RenderContext::SetInstances(std::span<const InstanceRecord> records) {
    const bool isInstancing = IsInstancing(GetTechnique());
    auto &batches = BeginInstances(isInstancing ? std::span<const InstanceRecord>() : records, !records.empty());
    if (isInstancing) AppendInstanceBatches(records, batches);
    return isInstancing;
}

bool RenderContext::SetInstanceEntries(std::span<const InstanceEntry *const> entries) {
    // Returns before BeginInstances, so instances set earlier stay as they were.
    if (!IsInstancing(GetTechnique())) return false;
    AppendInstanceBatches(entries, BeginInstances({}, !entries.empty()));
    return true;
}

// Needs Extras, so ask only after instances have been set.
bool RenderContext::AreInstancesFresh() const { return extras_->instancesRun == g_runNumber; }

std::span<const InstanceRecord> RenderContext::GetInstanceRecords() const {
    return HasInstances() ? extras_->records : std::span<const InstanceRecord>();
}

std::span<const InstanceBatch> RenderContext::GetInstanceBatches() const {
    return HasInstances() ? extras_->batches : std::span<const InstanceBatch>();
}

void RenderContext::Commit(IInstanceInfo *instances) const {
    RenderMethodEffect::Instance().DrawContext(*this, instances);
}

// --- Names and counters

void RenderContext::SetDrawCountKind(int32_t kind) {
    // A negative kind turns into a huge unsigned number, so one comparison sends it to 0 along
    // with kinds that are too large.
    drawCountKind_ = uint32_t(kind) < g_frameCounters.drawsByKind.size() ? uint8_t(kind) : 0;
}

void RenderContext::SetName(const char *name) {
    // Null becomes an empty name. Its use bit is still set, so GetName returns the empty string
    // rather than the material's name.
    GetExtras().materialName.emplace(name ? name : "");
    SetUse(MaterialName, true);
}

void RenderContext::SetName2(const char *name) {
    GetExtras().modelName.emplace(name ? name : "");
    SetUse(ModelName, true);
}

const char *RenderContext::GetName() const {
    if (uses_ & MaterialName) return extras_->materialName->c_str();
    if (!GetMaterial()) return "";
    const common::SharedString &file = GetMaterial()->GetResourceName();
    // A material without a resource name falls back to its display name.
    return file.Empty() ? GetMaterial()->GetDisplayName() : file.c_str();
}

const char *RenderContext::GetName2() const { return uses_ & ModelName ? extras_->modelName->c_str() : ""; }

// The request gets pointers into Extras or the material, not copies. It must be used before the
// next SetName, SetName2 or change of material. A name that isn't available leaves the request's
// field untouched.
void RenderContext::SetRequestNames(DrawRequest &request) const {
    if (uses_ & ModelName) request.modelName = &*extras_->modelName;
    if (uses_ & MaterialName)
        request.materialName = &*extras_->materialName;
    else if (GetMaterial())
        request.materialName = &GetMaterial()->GetResourceName();
}

} // namespace kivo::render
