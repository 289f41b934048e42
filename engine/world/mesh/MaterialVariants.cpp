/*
 * Keeps sets of material copies that differ from a mesh's own materials in shader macros. A caller
 * starts with GetOriginal and chains WithMacro calls, each of which hands back the variant it got,
 * a known one with equal macros, or a new clone. New variants go to variants_, a deque, so adding
 * one leaves earlier references valid.
 */
#include "engine/world/mesh/MaterialVariants.h"

#include "engine/render/IRenderer.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/material/IMaterialGroup.h"
#include "engine/render/material/MaterialEpoch.h"

namespace kivo::world {

using render::IMaterialGroupData;

namespace {

bool AnyDiffers(const IMaterialGroupData &materials, const char *name, const char *value) {
    for (int32_t i = 0; i < materials.GetMaterialCount(); ++i)
        if (DiffersInMacro(materials.GetMaterial(i), name, value)) return true;
    return false;
}

} // namespace

// A material that does not declare the macro counts as not differing, so it never causes a copy.
bool DiffersInMacro(const render::IMaterial *material, const char *name, const char *value) {
    const render::IShaderMacro *macros = material ? material->GetShaderMacro() : nullptr;
    const char *current = macros ? macros->GetMacro(name) : nullptr;
    return current && std::string_view(current) != value;
}

bool MaterialVariants::Variant::SupportsLevel(int32_t level) const {
    const uint64_t epoch = render::MaterialEpoch::Get();
    if (lastAnswer.epoch == epoch && lastAnswer.level == level) return lastAnswer.suits;
    const render::MaterialGroupPtr group = common::g_interfaces.renderer->CreateMaterialGroup();
    group->SetLevel(level);
    group->AddData(materials.get());
    // The epoch is read again after the trial group is built, so a change during the building does
    // not outdate this answer at once.
    lastAnswer = {render::MaterialEpoch::Get(), level, !group->IsCopyEnabled()};
    return lastAnswer.suits;
}

const MaterialVariants::Variant &MaterialVariants::GetOriginal(IMaterialGroupData &materials) {
    for (const Variant &variant : variants_)
        if (variant.materials.get() == &materials) return variant;
    return variants_.emplace_back(Hold(&materials), Hold(&materials));
}

const MaterialVariants::Variant &MaterialVariants::WithMacro(const Variant &variant, const char *name,
                                                             const char *value) {
    if (!AnyDiffers(*variant.materials, name, value)) return variant;
    auto macros = variant.macros;
    // The map holds only differences from the original, so that equal sets compare equal below. If
    // the original has "0" and the variant "1", asking for "0" erases the entry, and an empty map
    // leads back to the original.
    if (AnyDiffers(*variant.original, name, value))
        macros[name] = value;
    else
        macros.erase(name);
    for (const Variant &known : variants_)
        if (known.original == variant.original && known.macros == macros) return known;

    // The clone starts from the original, not from `variant`, so all the macros in the map have to
    // be applied.
    render::MaterialGroupDataPtr copies = common::g_interfaces.renderer->CloneMaterialGroupData(*variant.original);
    for (int32_t i = 0; render::IMaterial *material = copies->GetMaterial(i); ++i) {
        for (const auto &[key, text] : macros)
            if (DiffersInMacro(material, key.c_str(), text.c_str())) material->GetShaderMacro()->SetMacro(key, text);
        material->UpdateTechniqueForMacros();
    }
    return variants_.emplace_back(Hold(variant.original.get()), std::move(copies), std::move(macros));
}

} // namespace kivo::world
