#include "engine/world/sfx/control/MtlCtrlSfx.h"

#include "engine/common/log/FileFaults.h"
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

// Of this frame, numbered from 1. Many effects may hang under one model, each with models of its own: if every tint
// went over all of them at once, that would be quadratic.
struct Tints {
    struct Note {
        const Model *host; // followed only while the effect has it
        MtlCtrlSfx *effect;
        math3d::Color32 color;
        size_t before; // the number of the host's last one, or 0

        bool IsValid() const { return effect && effect->GetHost() == host; }
    };

    // The number of the newest that the model and all below it are to have, or 0.
    size_t FindNewest(const Model &host) {
        const auto found = newest.find(&host);
        if (found == newest.end()) return 0;
        size_t &number = found->second;
        while (number != 0 && !notes[number - 1].IsValid()) number = notes[number - 1].before;
        return number;
    }

    std::vector<Note> notes;
    std::unordered_map<const Model *, size_t> newest;
    std::unordered_map<const Model *, size_t> known; // so many notes there were when the model got its tint
} g_tints;

} // namespace

bool MtlCtrlSfx::InitFromData(const SfxBaseData &base, int level) {
    if (!ModelCtrlSfx::InitFromData(base, level)) return false;
    const Record &record = GetRecord<Record>();
    if (record.switchEffect && !record.decalTech.empty())
        technique_ = common::g_interfaces.renderer->CreateTechniqueByName(record.decalTech);
    // It works all the same; the line sends artists to the shader control.
    if (common::ToldLines::OfFiles().Add(std::string("MtlCtrlSfx:") + root_->GetFileName().c_str()))
        common::LogPrint(common::LogLevel::Info, "MtlCtrlSfx:%s is not support now", record.name.c_str());
    return true;
}

void MtlCtrlSfx::ReleaseResources() {
    ModelCtrlSfx::ReleaseResources();
    technique_.reset();
    for (Tints::Note &note : g_tints.notes)
        if (note.effect == this) note.effect = nullptr;
}

void MtlCtrlSfx::AdvanceTime() {
    ModelCtrlSfx::AdvanceTime();
    Model *model = IsPlaying() ? FindHost() : nullptr;
    if (!model || !model->IsPresent()) return;
    const Record &record = GetRecord<Record>();
    Claim(*model);
    glowing_ = model;
    if (record.enableModelCtrl) NoteTint(*model);
    ApplyGlowAndHalo(*model, LifeFraction());
}

void MtlCtrlSfx::NoteTint(Model &host) {
    size_t &newest = g_tints.newest[&host];
    const math3d::Color32 color = GetRecord<Record>().colorFrame.SampleNormalized(LifeFraction());
    g_tints.notes.push_back({&host, this, color, newest});
    newest = g_tints.notes.size();
    if (technique_) ApplyTintsBelow(*host.GetSpaceNode()); // which later tints leave
}

void MtlCtrlSfx::ApplyTints(Model &model) {
    const size_t count = g_tints.notes.size();
    if (count == 0) return;
    const size_t known = std::exchange(g_tints.known[&model], count);
    if (known == count) return;
    size_t newest = 0;
    for (const ISpaceNode *node = model.GetSpaceNode(); node; node = node->GetParent())
        if (const Model *host = Model::Of(node->GetObject())) newest = std::max(newest, g_tints.FindNewest(*host));
    if (newest <= known) return;
    const Tints::Note &note = g_tints.notes[newest - 1];
    note.effect->Tint(model, note.color);
}

void MtlCtrlSfx::ApplyTintsBelow(const ISpaceNode &node) {
    if (Model *model = Model::Of(node.GetObject())) ApplyTints(*model);
    for (uint32_t i = 0; const ISpaceNode *child = node.GetChild(i); ++i) ApplyTintsBelow(*child);
}

void MtlCtrlSfx::FinishTints() {
    for (size_t i = 0; i < g_tints.notes.size(); ++i)
        if (const Model *host = g_tints.notes[i].host; g_tints.FindNewest(*host) == i + 1)
            ApplyTintsBelow(*host->GetSpaceNode());
    g_tints.notes.clear();
    g_tints.newest.clear();
    g_tints.known.clear();
}

void MtlCtrlSfx::Tint(Model &model, math3d::Color32 color) {
    Claim(model);
    render::IMaterialController &layer = GetEffectLayer(model);
    if (technique_) layer.SetTechnique(technique_.get()); // else another effect's stays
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
        g_tints.known.erase(&model); // another one's shows again
    }
    if (&model != glowing_) return;
    glowing_ = nullptr;
    if (record.enableGlowCtrl) model.ShowExtTechnique(render::ext::Glow, false);
    if (record.enableHaloCtrl) model.ShowExtTechnique(render::ext::Halo, false);
}

} // namespace kivo::world
