/*
 * Writes material values and textures into the parameters of one technique, applies its passes,
 * and has its shaders compiled by the loader thread. Load gets the effect and prepares tables of
 * bindings, slots and sampler stages, so that later calls rarely search by name. ApplyParamTable
 * fills in the values, BeginPass applies a pass, and RepeatPass renews the values that differ
 * between objects. In the fx effect, parameters, passes and techniques are counted from 1, and 0
 * means none. After Unload the object still exists, but has no passes and refuses to draw.
 */
#include "engine/render/effect/EffectTechnique.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/device/KivoDevice.h"
#include "engine/framework/Clock.h"
#include "engine/fx/Effect.h"
#include "engine/fx/Pass.h"
#include "engine/game/IGame.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/FrameCounters.h"
#include "engine/render/cache/ShaderTask.h"
#include "engine/render/effect/Annotations.h"
#include "engine/render/effect/EffectDiagnostics.h"
#include "engine/render/effect/EffectMgr.h"
#include "engine/render/effect/ParamSchema.h"
#include "engine/render/effect/PendingShaders.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/TextureImpl.h"

namespace kivo::render {
namespace {

// Takes a number that starts at 1. The 0 that FindParam returns for an unknown name becomes null,
// so optional parameters need no separate check.
fx::Param *GetParam(const fx::Effect &effect, uint32_t number) {
    return number ? effect.GetParams()[number - 1].get() : nullptr;
}

// A state that the pass does not set counts as off.
bool IsSwitchedOn(const fx::States *states, fx::RenderStateId id) {
    uint32_t value = 0;
    return states && fx::GetStateValue(states, id, &value) && value;
}

// Whether a value may be copied into a parameter as it is.
bool AreTypesCompatible(ParamValueType value, fx::ParamType param) {
    // The bytes are copied without conversion. An integer 1 in a float parameter would be read as
    // about 1.4e-45, so integers and floats must not mix, while integers and booleans may.
    if (HoldsFloats(value)) return param == fx::ParamType::Float;
    return (value == ParamValueType::Int || value == ParamValueType::Bool) &&
           (param == fx::ParamType::Int || param == fx::ParamType::Bool);
}

// Does nothing if the effect lacks the parameter or it is not a texture. A null texture removes
// the one that is set.
void Share(fx::Param *param, std::shared_ptr<rm::KVResource> texture) {
    if (param && param->GetType() == fx::ParamType::Texture) param->SetData(std::move(texture));
}

// The values that differ between objects: the transforms, and the rest.
constexpr ShaderSemantic kPlace[] = {ShaderSemantic::World, ShaderSemantic::WorldView,
                                     ShaderSemantic::WorldViewProjection, ShaderSemantic::InverseWorld,
                                     ShaderSemantic::InverseWorldView};
// OriginViewProjection is one of them, because an outline shifts the view for each draw.
constexpr ShaderSemantic kOthers[] = {ShaderSemantic::TFactor, ShaderSemantic::SkinBones, ShaderSemantic::DynamicGi,
                                      ShaderSemantic::OriginViewProjection};

bool IsTransform(ShaderSemantic semantic) {
    // Depends on the order of the enumerators: whatever is inserted between World and
    // CameraPosition counts as a transform too.
    return (semantic >= ShaderSemantic::World && semantic <= ShaderSemantic::CameraPosition) ||
           semantic == ShaderSemantic::ViewOrigin || semantic == ShaderSemantic::OriginViewProjection;
}

} // namespace

// A value in the tables of this effect, and the parameter that it is written to.
struct EffectTechnique::Binding {
    // Points into the fx effect, so the bindings must be cleared before the effect is released, as
    // Unload does.
    fx::Param *param;
    uint32_t number; // of the parameter
    uint32_t offset; // in the table's block
    uint32_t size;   // 0: a texture
};

// Leads from a request to its technique without keeping a reference. Otherwise a request that waits for the loader
// thread would prevent an edited effect from being read again.
struct EffectTechnique::Link {
    std::mutex lock;
    EffectTechnique *technique; // null after it has been destroyed
};

EffectTechnique::EffectTechnique(const Identity &identity)
    : Technique(identity), paramTable_(ParamTable::Create()), link_(new Link{.technique = this}) {
    // -1 marks a stage without a texture parameter.
    samplerParams_.fill(-1);
}

EffectTechnique::~EffectTechnique() {
    // CompileShaders uses the technique under this lock. It has therefore either finished with the
    // object, or finds null afterwards.
    std::lock_guard lock(link_->lock);
    link_->technique = nullptr;
}

// --- Loading

bool EffectTechnique::Load(const std::string &effectPath, const std::string &techniqueName,
                           const IShaderMacro *macros) {
    common::Held<Effect> effect = EffectMgr::Instance().CreateEffect(effectPath, macros);
    techniqueIndex_ = effect ? effect->GetFxEffect()->FindTechnique(techniqueName) : 0;
    // Nothing has been stored in `effect_` yet, so a failed Load leaves the technique empty and
    // drops its reference to the effect.
    if (!techniqueIndex_) return false;
    effect_ = std::move(effect);
    // A plain pointer for quick access; `effect_` keeps the object alive.
    fxEffect_ = effect_->GetFxEffect().get();
    passCount_ = fxEffect_->GetPassCount(techniqueIndex_);

    const fx::Annotation *annotations = fxEffect_->GetTechniqueAnnotations(techniqueIndex_).get();
    Describe(effect_->GetGlobalAnnotations(), annotations, macros);
    renderTargetName_ = GetAnnotationText(annotations, "RenderTarget", "");
    // Must come before BuildSamplerTable, which needs the diffuse map's slot, the separate alpha
    // parameter and the copied table.
    InitBindings();
    unsetParams_ = EffectDiagnostics::Instance().CheckFile(*effect_);
    if (passCount_) firstPass_ = fxEffect_->GetPass(techniqueIndex_, 1);
    if (passCount_) BuildSamplerTable();
    return true;
}

void EffectTechnique::InitBindings() {
    const ParamTable &all = effect_->GetParamTable();
    paramTable_->CopyFrom(all);
    alphaRef_ = GetParam(*fxEffect_, fxEffect_->FindParam("alphaRef"));
    isAdded_ = GetParam(*fxEffect_, fxEffect_->FindParam("isAdded"));
    isSolid_ = GetParam(*fxEffect_, fxEffect_->FindParam("isSolid"));
    frontWinding_ = GetParam(*fxEffect_, fxEffect_->FindParam("frontWinding"));
    lightMapOfRecord_ = GetParam(*fxEffect_, fxEffect_->FindParam("lightMapOfRecord"));
    separateAlpha_ = GetParam(*fxEffect_, fxEffect_->FindParam("sepAlphaTex"));
    separateAlphaChannel_ = GetParam(*fxEffect_, fxEffect_->FindParam("sepAlphaChannel"));
    // One more than the number of parameters, because the list is indexed by numbers that start at
    // 1.
    fallbacks_.resize(fxEffect_->GetParamCount() + 1);

    for (int32_t position = 0; position < all.GetCount(); ++position) {
        const auto &[item, nameHash, offset] = all.GetSchema()->entries[position];
        fx::Param *param = GetParam(*fxEffect_, item.id);
        // If several entries have the same semantic, the last one in the table gets the slot.
        if (item.semantic != ShaderSemantic::None) bySemantic_[size_t(item.semantic)] = param;
        usesTransforms_ |= IsTransform(item.semantic);
        // Keeps the transforms at the front, so that RepeatPass can take them as a prefix. Entries
        // TFactor 3, World 5, SkinBones 7 and WorldView 8 give the order 5, 8, 3, 7 with a
        // transform count of 2.
        if (std::ranges::count(kPlace, item.semantic))
            objectParams_.insert(objectParams_.begin() + ptrdiff_t(transformParamCount_++), item.id);
        else if (std::ranges::count(kOthers, item.semantic))
            objectParams_.push_back(item.id);
        // The engine sets its own semantics elsewhere, and strings are not copied into parameters,
        // so neither gets a binding.
        if (!IsEngineSemantic(item.semantic) && item.type != ParamValueType::String)
            bindings_.push_back({param, item.id, offset, param->GetSize()});
        // If the effect's default is the white texture, use it for values without a texture.
        if (ITexture *initial = all.GetValue(position).GetTexture(); initial && initial->GetType() == TextureKind::Null)
            fallbacks_[item.id] = initial;
    }
}

void EffectTechnique::BuildSamplerTable() {
    const fx::Pass &pass = *firstPass_;
    const std::vector<uint32_t> &numbers = pass.GetSamplerTextures();
    for (uint32_t stage = 0; stage < std::min<size_t>(numbers.size(), kStageCount); ++stage) {
        const fx::Param *param = GetParam(*fxEffect_, numbers[stage]);
        // Also keeps a missing parameter from matching a diffuse map or separate alpha that is
        // null as well.
        if (!param || param->GetType() != fx::ParamType::Texture) continue;
        // One bit for each stage. Texture parameters at stages 0 and 7 give 1 + 128 = 129.
        boundStages_ |= 1u << stage;
        if (param == GetSlot(ShaderSemantic::DiffuseMap) || param == separateAlpha_) pictureStages_ |= 1u << stage;
        samplerParams_[stage] = paramTable_->Find(param->GetName());
    }
    // Both flags describe the first pass, even if the technique has more.
    alphaBlend_ = IsSwitchedOn(pass.GetRenderStates(), fx::RS_Blend);
    depthWrite_ = IsSwitchedOn(pass.GetRenderStates(), fx::RS_ZWritable);
}

void EffectTechnique::Unload() {
    // A count of 0 makes CanDraw and BeginPass return false before they touch the effect.
    passCount_ = 0;
    firstPass_ = nullptr;
    bySemantic_ = {};
    alphaRef_ = isAdded_ = isSolid_ = frontWinding_ = nullptr;
    lightMapOfRecord_ = separateAlpha_ = separateAlphaChannel_ = nullptr;
    bindings_.clear();
    static_cast<ParamTable &>(*paramTable_).ReleaseTextures();
    // Dropped together with the other plain pointers before the reference that keeps their targets
    // alive.
    fxEffect_ = nullptr;
    effect_.reset();
}

// --- Annotations

bool EffectTechnique::GetAnnotationInt(std::string_view name, int32_t &out) const {
    if (!fxEffect_) return false;
    const auto word = GetAnnotationWord(fxEffect_->GetTechniqueAnnotations(techniqueIndex_).get(), name);
    // If the annotation is missing, `out` keeps its value, so callers can put a default there
    // first.
    if (word) out = int32_t(*word);
    return word.has_value();
}

bool EffectTechnique::GetAnnotationBool(std::string_view name, bool &out) const {
    int32_t number;
    if (!GetAnnotationInt(name, number)) return false;
    out = number != 0;
    return true;
}

bool EffectTechnique::GetParamAnnotationInt(std::string_view param, std::string_view name, int32_t &out) const {
    const ParamItem *item = paramTable_->GetItemByName(param);
    // The table survives Unload, so an item can still be found when there is no effect to ask.
    if (!item || !fxEffect_) return false;
    const auto word = GetAnnotationWord(GetParam(*fxEffect_, item->id)->GetAnnotations().get(), name);
    if (word) out = int32_t(*word);
    return word.has_value();
}

// --- Textures

void EffectTechnique::BindTexture(fx::Param *param, ITexture *texture) {
    if (!param) return;
    // Without a texture this clears the parameter. The alpha picture below is bound along with the
    // diffuse map if the effect has a parameter for it.
    Share(param, texture ? texture->GetDeviceTexture() : nullptr);
    if (texture && separateAlpha_ && param == GetSlot(ShaderSemantic::DiffuseMap) && texture->HasAlphaTexture())
        BindSeparateAlpha(texture->GetAlphaDeviceTexture());
}

// Such a texture is either gray, or has only an alpha channel. Shaders cannot tell which, so pass them the channel.
void EffectTechnique::BindSeparateAlpha(std::shared_ptr<rm::KVResource> picture) {
    const rm::TextureImpl *impl = picture ? picture->GetTextureImpl() : nullptr;
    const float isAlpha = impl && impl->GetPixelFormat() == image::PF_A8;
    // The weights of red, green, blue and alpha. A picture in the format PF_A8 gives 0, 0, 0, 1,
    // and other pictures, or none, give 1, 0, 0, 0.
    const float channel[] = {1 - isAlpha, 0, 0, isAlpha};
    Write(separateAlphaChannel_, channel, sizeof channel);
    Share(separateAlpha_, std::move(picture));
}

void EffectTechnique::SetSlotTexture(ShaderSemantic semantic, ITexture *texture) {
    // Null leaves the slot as it is. A diffuse map set this way also brings its alpha picture.
    if (texture) BindTexture(GetSlot(semantic), texture);
}

void EffectTechnique::SetSemanticTexture(ShaderSemantic semantic, ITexture *texture) {
    // Unlike SetSlotTexture, null clears the slot, and the separate alpha is not touched.
    SetSlotResource(semantic, texture ? texture->GetDeviceTexture() : nullptr);
}

void EffectTechnique::SetSlotResource(ShaderSemantic semantic, std::shared_ptr<rm::KVResource> texture) {
    Share(GetSlot(semantic), std::move(texture));
}

void EffectTechnique::SetTextures(std::span<ITexture *const> textures) {
    // The device is used without a check, so there must be a current one.
    device::KivoDevice &device = *device::KivoDevice::Current();
    for (uint32_t stage = 0, count = std::min(device.GetSamplerCount(), kStageCount); stage < count; ++stage) {
        // The effect sets these stages from its own parameters. With bits 0 and 7 set and two
        // textures given, stage 1 gets the second texture, stages 2 to 6 are cleared, and the
        // first texture is not used.
        if (boundStages_ >> stage & 1) continue;
        const ITexture *texture = stage < textures.size() ? textures[stage] : nullptr;
        device.SetTexture(stage, texture ? texture->GetDeviceTexture() : nullptr);
    }
}

// --- Material values

bool EffectTechnique::IsOwnTable(const IParamTable &table) const {
    // With the same schema, the offsets in `bindings_` are valid for the other table's block as
    // well.
    return static_cast<const ParamTable &>(table).GetSchema() == static_cast<ParamTable &>(*paramTable_).GetSchema();
}

void EffectTechnique::ApplyTexture(uint32_t number, ITexture *texture) {
    fx::Param *param = GetParam(*fxEffect_, number);
    // An empty value must not remove the texture that the diffuse map has just set.
    if (!texture && param == separateAlpha_) return;
    // Marks the texture as used in the current frame.
    if (texture && common::g_interfaces.game) texture->SetFrameMark(common::g_interfaces.game->GetFrameCount());
    // An empty value gets the white texture if that was the effect's default; otherwise the
    // parameter is cleared.
    BindTexture(param, texture ? texture : fallbacks_[number]);
}

void EffectTechnique::ApplyByName(const ParamItem &item, const ParamValue &value) {
    const uint32_t number = fxEffect_->FindParam(item.name);
    fx::Param *param = GetParam(*fxEffect_, number);
    // The table may come from a different effect, so names can be missing here. Values of engine
    // semantics are skipped, so that a material cannot overwrite them.
    if (!param || !item.committed || IsEngineSemantic(item.semantic)) return;
    if (value.GetType() == ParamValueType::Texture)
        ApplyTexture(number, value.GetTexture());
    else if (AreTypesCompatible(value.GetType(), param->GetType()))
        Write(param, value.GetBytes().data(), value.GetBytes().size());
}

void EffectTechnique::ApplyParamTable(const IParamTable &given) {
    if (!fxEffect_) return;
    const auto &table = static_cast<const ParamTable &>(given);
    // A table with this effect's schema is copied by offset. Others are matched by name, which
    // costs a search for each value.
    if (IsOwnTable(table))
        ApplyOwnTable(table);
    else
        for (int32_t position = 0; position < table.GetCount(); ++position)
            ApplyByName(*table.GetItem(position), table.GetEffectiveValue(position));
    // Has to follow the writing, because CheckValues reads the parameters. Taking the list out of
    // the member makes this happen once after Load, with the first table that is applied.
    if (!unsetParams_.empty()) [[unlikely]]
        EffectDiagnostics::Instance().CheckValues(*effect_, std::exchange(unsetParams_, {}), table);
}

void EffectTechnique::ApplyOwnTable(const ParamTable &table) {
    const std::byte *values = table.GetEffectiveBlock();
    for (const auto &[param, number, offset, size] : bindings_) {
        if (size) {
            // The size is the parameter's, so the table's block must have at least that many bytes
            // at this offset.
            std::memcpy(param->GetData().get(), values + offset, size);
        } else {
            ITexture *texture;
            // The block is raw bytes, and a texture's entry is a pointer. Copying it out avoids
            // any demand on its alignment.
            std::memcpy(&texture, values + offset, sizeof texture);
            ApplyTexture(number, texture);
        }
    }
}

bool EffectTechnique::CanDraw() const {
    device::KivoDevice *device = device::KivoDevice::Current();
    for (uint32_t number = 1; number <= passCount_; ++number) {
        fx::Pass &pass = *fxEffect_->GetPass(techniqueIndex_, number);
        if (pass.HasFailedOn(*device) || !pass.TestPipeline(fxEffect_->GetParams(), device)) return false;
    }
    // The loop finds no fault in a technique without passes, so the count is tested here.
    return passCount_ && !IsNull();
}

bool EffectTechnique::CanDrawAsync() {
    // With nothing left to compile in the background, the exact answer is available.
    if (!ShaderTask::Instance().IsEnabled() || IsCompiled()) return CanDraw();
    RequestShaders();
    // An assumption rather than a result: the shaders are still on their way, and one may yet
    // fail. AreShadersPending tells whether to wait.
    return passCount_ && !IsNull();
}

bool EffectTechnique::AreAllCompiled() const {
    const device::KivoDevice *device = device::KivoDevice::Current();
    for (uint32_t number = 1; number <= passCount_; ++number) {
        const fx::Pass &pass = *fxEffect_->GetPass(techniqueIndex_, number);
        // A pass that has failed on this device counts as done, because waiting longer would not
        // help. Without a device, failures cannot be looked up.
        if (!pass.IsCompiled() && !(device && pass.HasFailedOn(*device))) return false;
    }
    // Remembers the positive answer, although the method is const.
    isCompiled_ = true;
    return true;
}

// Clears the request before it checks for references, so that any later user of the technique makes a new request.
void EffectTechnique::CompileShaders(Link &link) {
    device::KivoDevice *device = device::KivoDevice::Current();
    std::shared_ptr<fx::Effect> effect; // may outlive the technique
    uint32_t index = 0;
    {
        // Held just long enough to copy what is needed, so that destroying the technique does not
        // have to wait for a compilation.
        std::lock_guard lock(link.lock);
        if (!link.technique) return;
        link.technique->areShadersRequested_ = false;
        // Without a device, or if nobody references the technique anymore, the request is dropped.
        // Its flag is already cleared, so it can be made again.
        if (!device || !link.technique->GetRefCount()) return;
        effect = link.technique->effect_->GetFxEffect();
        index = link.technique->techniqueIndex_;
    }
    effect->MakePipelines(*device, index);
}

void EffectTechnique::RequestShaders() {
    ShaderTask &task = ShaderTask::Instance();
    // The exchange comes last, so that the flag is set only if a task is really added. Of several
    // callers, the one that finds it false adds the task.
    if (!task.IsEnabled() || IsCompiled() || areShadersRequested_.exchange(true)) return;
    struct Request {
        std::shared_ptr<Link> link;
        PendingShaders pending;
    };
    // Copies of the task share one Request, so its PendingShaders lasts until the last copy is
    // gone.
    task.Add([request = std::shared_ptr<Request>(new Request{link_, {}})] { CompileShaders(*request->link); });
}

bool EffectTechnique::AreShadersPending() {
    constexpr double kMaxWait = 1000; // ms in which the loader thread, busy with a large file, compiles nothing
    static uint32_t lastGivenUp = 0;  // frame number: one technique per frame is enough
    const ShaderTask &task = ShaderTask::Instance();
    if (!task.IsEnabled() || IsCompiled()) return false;
    const double now = sys::GetTimeMs();
    // Set at the first call and then kept, so the wait is measured from there and not from the
    // latest frame.
    if (!pendingSince_) pendingSince_ = now;
    RequestShaders();
    // Each compilation by the loader thread restarts the clock. If waiting began at 5000 and the
    // last compilation was at 5600, then 6300 gives 700 and the wait goes on, while 6700 gives
    // 1100 and it may end.
    const double idle = now - std::max(*pendingSince_, task.GetLastCompileTime());
    if (idle < kMaxWait || lastGivenUp == g_frameNumber) return true;
    // Shared by all techniques: others that have also waited too long stay pending until a later
    // frame. This spreads the cost of giving up.
    lastGivenUp = g_frameNumber;
    return false;
}

bool EffectTechnique::BeginPass(uint32_t index) {
    // Callers count passes from 0, the fx effect from 1. The comparison also protects an unloaded
    // technique, whose effect pointer is null.
    return index < passCount_ && fxEffect_->ApplyPass(techniqueIndex_, index + 1, device::KivoDevice::Current());
}

void EffectTechnique::RepeatPass(bool onlyTransforms) const {
    // Needs a loaded technique with at least one pass, since both pointers are used unchecked. The
    // list starts with the transforms, so a shorter length leaves out the rest.
    fxEffect_->RepeatPass(*firstPass_,
                          {objectParams_.data(), onlyTransforms ? transformParamCount_ : objectParams_.size()});
}

} // namespace kivo::render
