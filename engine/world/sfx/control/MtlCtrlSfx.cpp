#include "engine/world/sfx/control/MtlCtrlSfx.h"

#include "engine/common/log/LogOnce.h"
#include "engine/math3d/ColorChannels.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/extended/IExtTechnique.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/ShaderParamSet.h"
#include "engine/world/sfx/data/ControlFxData.h"
#include "engine/world/sfx/models/SfxModels.h"

#include <unordered_map>

namespace kivo::world {

using Record = MtlCtrlFxData;

namespace {

// The tints of this frame, numbered from 1. They are collected first and applied later. If many effects hang under one
// model, each with models of its own, applying every tint to all of them at once would take quadratic time.
struct Tints {
    struct Entry {
        const Model *host; // only valid while the effect still has it
        MtlCtrlSfx *effect;
        math3d::Color32 color;
        size_t before; // number of the host's previous tint, or 0

        bool IsValid() const { return effect && effect->GetHost() == host; }
    };

    // Number of the newest valid tint for a model and everything below it, or 0.
    size_t FindNewest(const Model &host) {
        const auto found = newest.find(&host);
        if (found == newest.end()) return 0;
        size_t &number = found->second;
        while (number != 0 && !entries[number - 1].IsValid()) number = entries[number - 1].before;
        return number;
    }

    std::vector<Entry> entries;
    std::unordered_map<const Model *, size_t> newest;
    std::unordered_map<const Model *, size_t> known; // entries.size() when the model was last tinted
} g_tints;

} // namespace

bool MtlCtrlSfx::InitFromData(const SfxBaseData &base, int level) {
    if (!ModelCtrlSfx::InitFromData(base, level)) return false;
    const Record &record = GetRecord<Record>();
    if (record.switchEffect && !record.decalTech.empty())
        technique_ = common::g_interfaces.renderer->CreateTechniqueByName(record.decalTech);
    // The effect still works. The message is there to move artists to the shader control.
    if (common::LoggedLines::ForFiles().Add(std::string("MtlCtrlSfx:") + root_->GetFileName().c_str()))
        common::LogPrint(common::LogLevel::Info, "MtlCtrlSfx:%s is not support now", record.name.c_str());
    return true;
}

void MtlCtrlSfx::ReleaseResources() {
    ModelCtrlSfx::ReleaseResources();
    technique_.reset();
    for (Tints::Entry &entry : g_tints.entries)
        if (entry.effect == this) entry.effect = nullptr;
}

void MtlCtrlSfx::AdvanceTime() {
    ModelCtrlSfx::AdvanceTime();
    Model *model = IsPlaying() ? FindHost() : nullptr;
    if (!model || !model->IsPresent()) return;
    const Record &record = GetRecord<Record>();
    Claim(*model);
    glowing_ = model;
    if (record.enableModelCtrl) RecordTint(*model);
    ApplyGlowAndHalo(*model, LifeFraction());
}

void MtlCtrlSfx::RecordTint(Model &host) {
    size_t &newest = g_tints.newest[&host];
    const math3d::Color32 color = GetRecord<Record>().colorFrame.SampleNormalized(LifeFraction());
    g_tints.entries.push_back({&host, this, color, newest});
    newest = g_tints.entries.size();
    if (technique_) ApplyTintsBelow(*host.GetSpaceNode()); // now, because later tints leave the technique alone
}

void MtlCtrlSfx::ApplyTints(Model &model) {
    const size_t count = g_tints.entries.size();
    if (count == 0) return;
    const size_t known = std::exchange(g_tints.known[&model], count);
    if (known == count) return;
    size_t newest = 0;
    for (const ISpaceNode *node = model.GetSpaceNode(); node; node = node->GetParent())
        if (const Model *host = Model::Of(node->GetObject())) newest = std::max(newest, g_tints.FindNewest(*host));
    if (newest <= known) return;
    const Tints::Entry &entry = g_tints.entries[newest - 1];
    entry.effect->Tint(model, entry.color);
}

void MtlCtrlSfx::ApplyTintsBelow(const ISpaceNode &node) {
    if (Model *model = Model::Of(node.GetObject())) ApplyTints(*model);
    for (uint32_t i = 0; const ISpaceNode *child = node.GetChild(i); ++i) ApplyTintsBelow(*child);
}

void MtlCtrlSfx::FinishTints() {
    for (size_t i = 0; i < g_tints.entries.size(); ++i)
        if (const Model *host = g_tints.entries[i].host; g_tints.FindNewest(*host) == i + 1)
            ApplyTintsBelow(*host->GetSpaceNode());
    g_tints.entries.clear();
    g_tints.newest.clear();
    g_tints.known.clear();
}

void MtlCtrlSfx::Tint(Model &model, math3d::Color32 color) {
    Claim(model);
    render::IMaterialController &layer = GetEffectLayer(model);
    if (technique_) layer.SetTechnique(technique_.get()); // otherwise keep that of another effect
    SetEffectMode(model, GetRecord<Record>().transparentMode);
    SetEffectAlpha(model, color.Alpha() / 255.f);
    layer.SetVector4("Alpha", math3d::ToChannels(color));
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
    if (record.enableModelCtrl) {
        ResetLayer(model);
        g_tints.known.erase(&model); // so that another effect's tint is applied again
    }
    if (&model != glowing_) return;
    glowing_ = nullptr;
    if (record.enableGlowCtrl) model.ShowExtTechnique(render::ext::Glow, false);
    if (record.enableHaloCtrl) model.ShowExtTechnique(render::ext::Halo, false);
}

} // namespace kivo::world
