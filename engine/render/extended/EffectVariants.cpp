/*
 * Draws geometry with several compiled forms of one technique. Load selects the technique and
 * returns the macro set, which the caller may adjust before the first variant is compiled. GetKey
 * turns the needs of a geometry into bits, and Find compiles the variant for a key once and keeps
 * it. Fill then copies the caller's values into the variant's own table, and Select makes
 * technique and table current for drawing.
 */
#include "engine/render/extended/EffectVariants.h"

#include "engine/render/FrameCounters.h"
#include "engine/render/Renderer.h"
#include "engine/render/effect/ParamTable.h"
#include "engine/render/pipeline/DrawItem.h"
#include "engine/render/pipeline/RenderContext.h"
#include "engine/render/pipeline/RenderMethodEffect.h"

namespace kivo::render {

namespace {

constexpr const char *kSeparateAlpha = "SEPARATE_ALPHA_TEX";

const char *ToValue(bool on) { return on ? "TRUE" : "FALSE"; }

RenderMethodEffect &Select(const EffectVariants::Variant &variant) {
    RenderMethodEffect &method = RenderMethodEffect::Instance();
    method.SetTechnique(variant.technique.get());
    // The table was cloned from this technique's own table, so the two fit together.
    method.ApplyParamTable(*variant.values);
    return method;
}

void DrawInstances(RenderMethodEffect &method, const RenderContext &context) {
    const RenderGeometry &geometry = context.GetGeometry();
    const DrawTransform &transform = context.GetTransform();
    // All instances of a batch go into one call and share the transform of the context.
    for (const InstanceBatch &batch : context.GetInstanceBatches())
        method.DrawGeometry(geometry, transform, {batch.instances});
    for (const InstanceRecord &record : context.GetInstanceRecords()) {
        // Each record is a draw of its own: it has its own world matrix but shares the camera.
        const DrawTransform place{record.world, transform.camera, transform.affectedByCamera};
        if (!record.bones) {
            method.DrawGeometry(geometry, place);
            continue;
        }
        // The bones are set on a copy, because the geometry belongs to the context and is used
        // again for the next record. The row count stays the same, so the selected variant still
        // fits.
        RenderGeometry posed = geometry;
        posed.SetSkinConst(record.bones, geometry.GetSkinRowCount());
        method.DrawGeometry(posed, place);
    }
}

} // namespace

IShaderMacro &EffectVariants::Load(std::string_view effectPath, std::string_view techniqueName) {
    Renderer &renderer = Renderer::Instance();
    effectPath_ = effectPath;
    techniqueName_ = techniqueName;
    // Variants of the previous technique must go, since the keys do not say which technique they
    // belong to.
    variants_ = {};
    // Created without macros first, just to learn which macros the technique has.
    technique_ = renderer.CreateTechniqueByFile(effectPath_, techniqueName_);
    const IShaderMacro *supported = technique_ ? technique_->GetMacroSet() : nullptr;
    // A clone, so that Compile can change values without touching the technique's own set. The
    // reference returned below is valid until the next Load.
    macros_ = supported ? supported->Clone() : renderer.CreateShaderMacro();
    knowsSeparateAlpha_ = macros_->GetMacro(kSeparateAlpha) != nullptr;
    return *macros_;
}

uint32_t EffectVariants::GetKey(const RenderGeometry &geometry) const {
    const uint32_t key = geometry.GetSkinRowCount() ? Skin : 0u;
    // Leaving the other bits out avoids needless variants. A skinned geometry without alpha test
    // has the key Skin, even if its picture has an alpha texture. With alpha test, the key is Skin
    // | AlphaTest | SeparateAlpha, provided that the technique knows that macro.
    if (!geometry.GetAlphaTest()) return key; // its alpha is not used
    const ITexture *picture = knowsSeparateAlpha_ ? geometry.GetMaterialTexture(ShaderSemantic::DiffuseMap) : nullptr;
    return key | AlphaTest | (picture && picture->HasAlphaTexture() ? SeparateAlpha : 0u);
}

EffectVariants::Variant EffectVariants::Compile(uint32_t key) {
    // All variants share macros_, which still holds the values of the last compilation. So each
    // macro is set every time, also to FALSE.
    macros_->SetMacro("GPU_SKIN_ENABLE", ToValue(key & Skin));
    macros_->SetMacro("ALPHA_TEST_ENABLE", ToValue(key & AlphaTest));
    if (knowsSeparateAlpha_) macros_->SetMacro(kSeparateAlpha, ToValue(key & SeparateAlpha));
    // The instances of models have their transform in TEXCOORD5 to 7, whatever their INSTANCE_TYPE is. So one variant
    // is enough for all of them.
    const bool knowsInstances =
        macros_->SetMacro("INSTANCE_TYPE", key & Instanced ? "INSTANCE_TYPE_PRS" : "INSTANCE_TYPE_NONE");
    // A technique that does not accept the macro gets no instanced variant, and Draw skips the
    // items that need one.
    if (key & Instanced && !knowsInstances) return {};
    TechniquePtr technique = Renderer::Instance().CreateTechniqueByFile(effectPath_, techniqueName_, macros_.get());
    // A technique that failed to load may come back as a null technique instead of a null pointer.
    // Both count as no variant.
    if (!technique || technique->IsNull()) return {};
    ParamTablePtr values = technique->GetParamTable()->Clone();
    return {.technique = std::move(technique), .values = std::move(values)};
}

EffectVariants::Variant *EffectVariants::Find(uint32_t key) {
    if (!technique_) return nullptr;
    // The optional tells whether the key was tried, and the technique inside tells whether that
    // worked. So a failed compilation is not repeated until the next Load.
    std::optional<Variant> &variant = variants_[key];
    if (!variant) variant = Compile(key);
    return variant->technique ? &*variant : nullptr;
}

bool EffectVariants::AreShadersPending(Variant &variant) {
    const RenderMethodEffect &method = RenderMethodEffect::Instance();
    // With asynchronous shaders, a variant found pending stays so for the rest of the frame, and
    // the shaders are not asked about again for each object. Only this answer is remembered, not
    // that they are ready.
    if (method.AreShadersAsync() && variant.lastPendingFrame == g_frameNumber) return true;
    if (!method.AreShadersPending(*variant.technique)) return false;
    variant.lastPendingFrame = g_frameNumber;
    return true;
}

// The variant's table has another schema than the caller's, so values are copied by name.
void EffectVariants::Fill(Variant &variant, const IParamTable &values) {
    const auto &wanted = static_cast<const ParamTable &>(values);
    auto *given = static_cast<ParamTable *>(variant.given.get());
    // Compares with the last values received, not with variant.values. If they are equal, changes
    // that a caller made to the table from Prepare are kept.
    if (given && given->IsSameAs(wanted)) return;
    // Values can be compared only within one schema, so a table with another schema replaces the
    // old copy.
    if (!given || given->GetSchema() != wanted.GetSchema()) variant.given = values.Clone();
    variant.given->CopyValuesFrom(values, true);
    variant.values->CopyValuesFrom(values, true);
}

IParamTable *EffectVariants::Prepare(const RenderGeometry &geometry, const IParamTable &values) {
    Variant *variant = GetVariant(geometry);
    if (!variant) return nullptr;
    Fill(*variant, values);
    return variant->values.get();
}

// Does not copy values: it uses those that the last Prepare or list Draw left in the variant.
// Draws nothing if there is no variant.
void EffectVariants::Draw(const RenderGeometry &geometry, const DrawTransform &transform) {
    if (const Variant *variant = GetVariant(geometry)) Select(*variant).DrawGeometry(geometry, transform);
}

void EffectVariants::Draw(std::span<const DrawItem> items, const IParamTable &values,
                          bool (*takes)(const RenderContext &)) {
    RenderMethodEffect &method = RenderMethodEffect::Instance();
    const Variant *selected = nullptr;
    ForEachDrawItem(items, [&](const DrawItem &item) {
        const RenderContext &context = *item.context;
        if (!takes(context)) return;
        // Instances given by the item take precedence over those of its context.
        const bool hasOwnInstances = !item.instances && context.HasInstances();
        // Records use the variant without instancing, because DrawInstances passes each world
        // matrix as an ordinary transform.
        const bool instanced = item.instances || (hasOwnInstances && context.GetInstanceRecords().empty());
        const uint32_t key = GetKey(context.GetGeometry());
        Variant *variant = Find(key | (instanced ? Instanced : 0u));
        // Skips the item for this frame and leaves `selected` alone, so the next item can still
        // use the current state.
        if (!variant || AreShadersPending(*variant)) return;
        // Stores the new variant and compares the old one with it. Items with the variants A, A,
        // B, A cause three selections, not four.
        if (std::exchange(selected, variant) != variant) {
            Find(key | AlphaTest); // lets the loader thread compile it before an object starts to fade
            Fill(*variant, values);
            Select(*variant);
        }
        if (hasOwnInstances)
            DrawInstances(method, context);
        else
            method.DrawGeometry(context.GetGeometry(), context.GetTransform(), {item.instances});
    });
}

} // namespace kivo::render
