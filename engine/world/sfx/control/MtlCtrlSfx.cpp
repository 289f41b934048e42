#include "engine/world/sfx/control/MtlCtrlSfx.h"

#include "engine/math3d/ColorChannels.h"
#include "engine/render/IRenderer.h"
#include "engine/render/extended/IExtTechnique.h"
#include "engine/render/material/IParamTable.h"
#include "engine/world/sfx/ShaderParamSet.h"
#include "engine/world/sfx/data/ControlFxData.h"
#include "engine/world/sfx/models/SfxModels.h"

namespace kivo::world {

using Record = MtlCtrlFxData;

namespace {

// One that a frame has asked for. Many effects may hang under one model, each with models of its own: if every effect
// went over all of them, that would be quadratic. The last one covers those before it, so it alone does.
struct TintOrder {
    const Model *host; // never followed
    size_t number;
    MtlCtrlSfx *effect;
    int beginners; // so many in a row have never tinted that host before
    bool isDone;
};
constexpr int kCrowd = 8;
std::vector<TintOrder> g_tints;

} // namespace

bool MtlCtrlSfx::InitFromData(const SfxBaseData &base, int level) {
    if (!ModelCtrlSfx::InitFromData(base, level)) return false;
    const Record &record = GetRecord<Record>();
    if (record.switchEffect && !record.decalTech.empty())
        technique_ = common::g_interfaces.renderer->CreateTechniqueByName(record.decalTech);
    // It works all the same; the line sends artists to the shader control.
    common::LogError("MtlCtrlSfx:%s is not support now", record.name.c_str());
    return true;
}

void MtlCtrlSfx::ReleaseResources() {
    ModelCtrlSfx::ReleaseResources();
    technique_.reset();
    std::erase_if(g_tints, [this](const TintOrder &tint) { return tint.effect == this; });
}

void MtlCtrlSfx::AdvanceTime() {
    ModelCtrlSfx::AdvanceTime();
    Model *model = IsPlaying() ? FindHost() : nullptr;
    if (!model || !model->IsVisible()) return;
    const Record &record = GetRecord<Record>();
    Claim(*model);
    glowing_ = model;
    if (record.enableModelCtrl) OrderTint(*model);
    ApplyGlowAndHalo(*model, LifeFraction());
}

// At once, so that effects behind this one can change what it does. But one that was covered in the last frame waits,
// and so do the later ones of a crowd that begins together. Each has to set its own technique.
void MtlCtrlSfx::OrderTint(Model &host) {
    const bool followsOne = !g_tints.empty() && g_tints.back().host == &host;
    const int beginners = isCovered_ ? 0 : 1 + (followsOne ? g_tints.back().beginners : 0);
    const bool isDone = technique_ || !isCovered_.value_or(beginners > kCrowd);
    g_tints.push_back({&host, g_tints.size(), this, beginners, isDone});
    if (isDone) Tint(host);
}

void MtlCtrlSfx::ApplyTints() {
    std::ranges::sort(g_tints, {}, [](const TintOrder &tint) { return std::pair(tint.host, tint.number); });
    for (size_t i = 0; i < g_tints.size(); ++i) {
        const bool isCovered = i + 1 < g_tints.size() && g_tints[i].host == g_tints[i + 1].host;
        g_tints[i].effect->isCovered_ = isCovered;
        g_tints[i].isDone |= isCovered;
    }
    std::ranges::sort(g_tints, {}, &TintOrder::number);
    for (const TintOrder &tint : g_tints)
        if (Model *host = !tint.isDone && tint.effect->IsPlaying() ? tint.effect->FindHost() : nullptr)
            tint.effect->Tint(*host);
    g_tints.clear();
}

void MtlCtrlSfx::Tint(const Model &host) {
    TintBelow(*host.GetSpaceNode(), GetRecord<Record>().colorFrame.SampleNormalized(LifeFraction()));
}

void MtlCtrlSfx::TintBelow(const ISpaceNode &node, math3d::Color32 color) {
    if (Model *model = Model::Of(node.GetObject())) {
        Claim(*model);
        render::IMaterialController &layer = GetEffectLayer(*model);
        if (technique_) layer.SetTechnique(technique_.get()); // else another effect's stays
        SetEffectMode(*model, GetRecord<Record>().transparentMode);
        SetEffectAlpha(*model, color.Alpha() / 255.f);
        layer.SetVector4("Alpha", math3d::ToChannels(color));
    }
    for (uint32_t i = 0; const ISpaceNode *child = node.GetChild(i); ++i) TintBelow(*child, color);
}

void MtlCtrlSfx::ApplyGlowAndHalo(Model &model, float time) const {
    using render::ext::Glow, render::ext::Halo;
    const Record &record = GetRecord<Record>();
    if (record.enableGlowCtrl) {
        model.ShowExtTechnique(Glow, glows_);
        if (render::IParamTable *glow = glows_ ? model.SetExtTechniqueVar(Glow) : nullptr) {
            glow->SetFloat("Glowness", record.glownessFrame.SampleNormalized(time));
            glow->SetVector4("GlowCol", math3d::ToChannels(record.glowColorFrame.SampleNormalized(time)).data());
            glow->SetBool("UseSrcColor", record.useSrcColor);
        }
    }
    if (record.enableHaloCtrl) {
        model.ShowExtTechnique(Halo, true);
        if (render::IParamTable *halo = model.SetExtTechniqueVar(Halo))
            halo->SetVector4("HaloCol", math3d::ToChannels(record.haloColorFrame.SampleNormalized(time)).data());
    }
}

void MtlCtrlSfx::Restore(ISpaceObject &object) {
    const Record &record = GetRecord<Record>();
    Model &model = *Model::Of(&object);
    if (record.enableModelCtrl) ResetLayer(model);
    if (&model != glowing_) return;
    glowing_ = nullptr;
    if (record.enableGlowCtrl) model.ShowExtTechnique(render::ext::Glow, false);
    if (record.enableHaloCtrl) model.ShowExtTechnique(render::ext::Halo, false);
}

} // namespace kivo::world
