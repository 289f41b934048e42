#include "engine/render/extended/VariantTechnique.h"

#include "engine/render/effect/ParamTable.h"
#include "engine/render/extended/EffectVariants.h"
#include "engine/render/pipeline/RenderMethodEffect.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/resource/TextureMgr.h"

namespace kivo::render {

static bool BelongsTo(const ExtContext &record, RecordPass pass) {
    return pass == RecordPass::All || record.visible == (pass == RecordPass::Scene);
}

// Geometries and parameter tables are scattered in memory, because they belong to the objects. Prefetches them a few
// draws ahead, one pointer at a time.
static void PrefetchDraws(std::span<ExtContext *const> coming) {
    constexpr size_t kStep = 3;
    if (coming.size() <= 3 * kStep) return;
    __builtin_prefetch(coming[3 * kStep]);
    __builtin_prefetch(&coming[3 * kStep]->params);
    __builtin_prefetch(coming[2 * kStep]->geometry);
    __builtin_prefetch(coming[2 * kStep]->params);
    if (const auto *table = static_cast<const ParamTable *>(coming[kStep]->params)) {
        __builtin_prefetch(table->GetValueBlock());
        __builtin_prefetch(table->GetValueBlock() + 64);
    }
}

VariantTechnique::Records VariantTechnique::FindRecords(const SceneContext &scene, RecordPass pass) const {
    const Records records = params_ && scene.GetCamera() ? scene.GetExtItems(GetKind()) : Records();
    const auto belongs = [&](const ExtContext *record) { return BelongsTo(*record, pass); };
    return std::ranges::any_of(records, belongs) ? records : Records();
}

void VariantTechnique::DrawRecords(Records records, RecordPass pass) {
    RenderMethodEffect &method = RenderMethodEffect::Instance();
    const EffectVariants::Variant *lastVariant = nullptr;
    const ExtContext *last = nullptr;
    const auto valuesOf = [this](const ExtContext &record) -> const ParamTable & {
        return static_cast<const ParamTable &>(record.params ? *record.params : *params_);
    };
    for (size_t index = 0; index < records.size(); ++index) {
        PrefetchDraws(records.subspan(index));
        const ExtContext *record = records[index];
        EffectVariants::Variant *variant =
            BelongsTo(*record, pass) ? variants_->GetVariant(*record->geometry) : nullptr;
        if (!variant || EffectVariants::AreShadersPending(*variant)) continue;
        const ParamTable &given = valuesOf(*record);
        const bool areValuesNew = std::exchange(lastVariant, variant) != variant || !record->params != !last->params ||
                                  !given.IsSameAs(valuesOf(*last));
        if (areValuesNew) {
            EffectVariants::Fill(*variant, given);
            OnValues(*record, given, *variant->values);
        }
        if (areValuesNew || record->geometry->GetMaterial() != last->geometry->GetMaterial()) {
            OnMaterial(*record, *variant->values);
            variant->values->SetFloat(ShaderSemantic::AlphaMtl, record->geometry->GetAlphaReference());
            method.SetTechnique(variant->technique.get());
            method.ApplyParamTable(*variant->values);
        }
        DrawRecord(*record);
        last = record;
    }
}

void VariantTechnique::DrawRecord(const ExtContext &record) {
    RenderMethodEffect::Instance().DrawGeometry(*record.geometry, {record.world});
}

ITexture *VariantTechnique::GetWhiteTexture() {
    return TextureMgr::Instance().GetDefaultTexture(0xffffffff, TextureKind::Normal);
}

void VariantTechnique::CopyDiffuseMap(const RenderGeometry &geometry, IParamTable &values) {
    ITexture *picture = geometry.GetMaterialTexture(ShaderSemantic::DiffuseMap);
    ParamValue value = values[ShaderSemantic::DiffuseMap];
    if (value.GetTexture() != picture) value.SetTexture(picture);
}

} // namespace kivo::render
