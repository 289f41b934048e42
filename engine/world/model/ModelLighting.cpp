/*
 * Chooses the lights for a model and feeds baked lighting to its materials. A light map is written
 * in two steps inside a change of the material group: shader macros select a technique, then
 * textures, transform and scale go into the material's parameter table; ClearLightMap reverses
 * this. The region is also stored in Model::Extras, where GetInstanceRecord reads it. The ambient
 * cube goes straight to the batches, while spherical harmonics are stored until GetSHMainLight
 * reduces them to one light.
 */
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/resource/TexturePart.h"
#include "engine/world/mesh/MaterialVariants.h"
#include "engine/world/model/ModelExtras.h"

#include <cmath>

namespace kivo::world {

using math3d::Vector3;
using render::IMaterial;
using render::ITexture;
using render::ShaderSemantic;

namespace {

constexpr const char *kLightMapMacro = "LIGHT_MAP_ENABLE", *kNormalMapMacro = "NORMAL_MAP_ENABLE",
                     *kRNMMacro = "RNM_ENABLE";
constexpr ShaderSemantic kLightMaps[] = {ShaderSemantic::LightMap, ShaderSemantic::LightMapA,
                                         ShaderSemantic::LightMapB};

enum class Baked { None, Plain, Directional };

bool Declares(const IMaterial *material, const char *macro) {
    return material && material->GetShaderMacro() && material->GetShaderMacro()->GetMacro(macro);
}

// Plain turns on only the light map macro, Directional all three, and None turns them all off. A
// macro that already has the right value is not written, but the technique is updated in any case.
void SelectTechnique(IMaterial &material, Baked baked) {
    const std::pair<const char *, bool> macros[] = {{kLightMapMacro, baked != Baked::None},
                                                    {kNormalMapMacro, baked == Baked::Directional},
                                                    {kRNMMacro, baked == Baked::Directional}};
    for (const auto &[name, isOn] : macros)
        if (const char *value = isOn ? "TRUE" : "FALSE"; DiffersInMacro(&material, name, value))
            material.GetShaderMacro()->SetMacro(name, value);
    material.UpdateTechniqueForMacros();
}

bool SetTransform(render::IParamTable &table, const math3d::Rect &rect) {
    return table.SetMatrix(ShaderSemantic::LightMapTransform, render::GetPartMatrix(rect).m[0]);
}

void ShowLightMap(IMaterial &material, ITexture *texture, const LightMapRegion &region) {
    SelectTechnique(material, Baked::Plain);
    render::IParamTable &table = *material.GetParamTable();
    const float scale[] = {float(region.encodeType), region.scale.x, region.scale.y, region.scale.z};
    // Each value is written only if the table accepted the one before, so a material that takes no
    // light map texture gets no transform or scale either.
    if (table.SetTexture(ShaderSemantic::LightMap, texture) && SetTransform(table, region.rect))
        table.SetVector4(ShaderSemantic::LightMapScale, scale);
}

void HideLightMap(IMaterial &material) {
    SelectTechnique(material, Baked::None);
    render::IParamTable &table = *material.GetParamTable();
    for (const ShaderSemantic map : kLightMaps) table.SetTexture(map, nullptr);
    // This has to follow SelectTechnique, because the defaults must come from the technique that
    // is now in use.
    const render::IParamTable &defaults = *material.GetTechnique()->GetParamTable();
    for (const ShaderSemantic place : {ShaderSemantic::LightMapTransform, ShaderSemantic::LightMapScale})
        if (const render::ParamItem *item = table.GetItemBySemantic(place)) table[place].Assign(defaults[item->name]);
}

// A light map contains the parts of several models, which mipmaps would mix.
render::TexturePtr LoadLightMap(const char *path) {
    return common::g_interfaces.renderer->CreateTexture(path, {.mipLevels = 1});
}

// Returns a sort key: directional lights come first, then the others by distance, with those out of range later. Lights
// of other channels come last.
float RankLight(const render::ILightBase &light, int32_t channels, const Vector3 &position) {
    constexpr float kOutOfRange = 100000;
    if (!(light.GetLightChannel() & channels)) return FLT_MAX;
    if (light.GetType() == render::LightType::Directional) return 0;
    const Vector3 offset = light.GetPosition() - position;
    const float squared = offset.Dot(offset);
    // With a range of 10, a light at distance 5 ranks 25, and one at distance 20 ranks 400 *
    // 100000 = 40000000.
    return squared > light.GetRange() * light.GetRange() ? squared * kOutOfRange : squared;
}

} // namespace

// --- Lights

void Model::SetLightChannel(int32_t channels) {
    lightChannel_ = channels;
    // A choice is needed if the nearest lights are wanted or if some channels are excluded.
    // UseNearestLight calls this function to update the flag.
    choosesLights_ = usesNearestLight_ || lightChannel_ != kAllChannels;
    renderer_.InvalidateStates();
}

void Model::UseNearestLight(bool use) {
    usesNearestLight_ = use;
    SetLightChannel(lightChannel_);
}

void Model::ChooseLights(const render::ILightUsage &lights) {
    render::LightOrder &chosen = GetExtras().chosenLights;
    chosen.clear();
    const Vector3 position = GetSpaceNode() ? GetSpaceNode()->GetWorldPosition() : Vector3();
    const auto rank = [&](uint32_t index) { return RankLight(*lights.GetLight(index), lightChannel_, position); };
    for (uint32_t i = 0; const render::ILightBase *light = lights.GetLight(i); ++i) {
        // The sorted list keeps lights of other channels at its end, whereas the unsorted one
        // omits them. upper_bound puts a light behind those of equal rank, so directional lights,
        // which rank 0, keep their order.
        if (usesNearestLight_)
            chosen.insert(std::ranges::upper_bound(chosen, rank(i), {}, rank), i);
        else if (light->GetLightChannel() & lightChannel_)
            chosen.push_back(i);
    }
    renderer_.SetLights(&lights, &chosen);
}

// --- Light maps

bool Model::SetLightMap(ITexture *texture, const LightMapRegion &region) {
    bool isShown = true;
    GetMaterialGroup().Change([&] {
        for (const RenderOrder *record : renderer_.GetRenderRecords()) {
            // Once isShown is false it stays false, so the first record without a material or
            // macros ends the work. The call then fails and stores no region.
            isShown = isShown && record->material && record->material->GetShaderMacro();
            if (isShown) ShowLightMap(*record->material, texture, region);
        }
    });
    if (!isShown) return false;
    GetExtras().lightMapRegion = region;
    renderer_.InvalidateStates();
    return true;
}

bool Model::SetSubmeshLightMap(ITexture *texture, const LightMapRegion &region, uint32_t submesh) {
    if (!Declares(GetSubMaterial(submesh), kLightMapMacro)) return false;
    GetMaterialGroup().Change([&] { ShowLightMap(*GetSubMaterial(submesh), texture, region); });
    // The model stores a single region, and that of submesh 0 stands for it.
    if (submesh == 0) GetExtras().lightMapRegion = region;
    renderer_.InvalidateStates();
    return true;
}

bool Model::SetRNMLightMap(const std::array<ITexture *, 3> &textures, const math3d::Rect &rect) {
    // The macros of all submeshes are checked before the first change, so a failure here leaves
    // the model as it was.
    for (uint32_t i = 0; i < GetSubmeshCount(); ++i)
        for (const char *macro : {kLightMapMacro, kNormalMapMacro, kRNMMacro})
            if (!Declares(GetSubMaterial(i), macro)) return false;
    GetMaterialGroup().Change([&] {
        for (const RenderOrder *record : renderer_.GetRenderRecords()) {
            SelectTechnique(*record->material, Baked::Directional);
            render::IParamTable &table = *record->material->GetParamTable();
            // Counts the accepted textures and stops at the first refusal. The transform is set
            // only if all three were accepted.
            size_t taken = 0;
            while (taken < textures.size() && table.SetTexture(kLightMaps[taken], textures[taken])) ++taken;
            if (taken == textures.size()) SetTransform(table, rect);
        }
    });
    GetExtras().lightMapRegion = {rect};
    renderer_.InvalidateStates();
    return true;
}

bool Model::SetLightMapFile(const char *path, const LightMapRegion &region) {
    // The temporary pointer lives until the end of the full expression, so the texture stays alive
    // throughout SetLightMap.
    return SetLightMap(LoadLightMap(path).get(), region);
}

bool Model::SetSubmeshLightMapFile(const char *path, const LightMapRegion &region, uint32_t submesh) {
    return SetSubmeshLightMap(LoadLightMap(path).get(), region, submesh);
}

bool Model::SetRNMLightMapFiles(const std::array<const char *, 3> &paths, const math3d::Rect &rect) {
    return SetRNMLightMap({LoadLightMap(paths[0]).get(), LoadLightMap(paths[1]).get(), LoadLightMap(paths[2]).get()},
                          rect);
}

void Model::ClearLightMap() {
    GetMaterialGroup().Change([&] {
        for (const RenderOrder *record : renderer_.GetRenderRecords())
            if (record->material && record->material->GetParamTable()) HideLightMap(*record->material);
    });
    if (extras_) extras_->lightMapRegion = {};
    renderer_.InvalidateStates();
}

// --- The ambient cube

BakedLightNeeds Model::GetBakedLightNeeds() {
    RefreshTraits();
    return renderer_.GetBakedLightNeeds();
}

void Model::SetAmbientCube(const render::AmbientCube &cube) {
    hasAmbientCube_ = true;
    renderer_.InvalidateDraw();
    for (const MeshBatch &batch : renderer_.GetBatches()) batch.item->SetDynamicGi(cube);
}

void Model::ClearAmbientCube() {
    if (hasAmbientCube_) SetAmbientCube({});
    // This has to come after SetAmbientCube, which sets the flag to true.
    hasAmbientCube_ = false;
}

// --- Spherical harmonics

void Model::SetSHLighting(const SHCoefficients &coefficients) {
    GetExtras().shCoefficients = coefficients;
    isSHLightingSet_ = true;
}

std::optional<SHMainLight> Model::GetSHMainLight() const {
    if (!extras_ || !extras_->shCoefficients) return {};
    // A colour channel has nine coefficients in three places: four from 4 * channel, four from 12
    // + 4 * channel, and one at 24 + channel. For channel 1 these are 4 to 7, 16 to 19, and 25.
    const SHCoefficients &sh = *extras_->shCoefficients;
    const auto linearOf = [&](size_t channel) {
        return Vector3{sh[4 * channel], sh[4 * channel + 1], sh[4 * channel + 2]};
    };
    const Vector3 sum = linearOf(0) + linearOf(1) + linearOf(2);
    // x and y change their sign, but z does not: a sum of (1, 2, 2) gives (-1, -2, 2) / 3.
    SHMainLight light = {Vector3{-sum.x, -sum.y, sum.z}.Normalized()};

    const auto [x, y, z] = light.direction;
    const std::array basis = {x, y, z, 1.f, x * y, y * z, z * z, z * x, x * x - y * y};
    // The strength is the factor that fits the basis to the coefficients best: their dot product
    // divided by this sum. For the direction (0, 0, 1) the sum is 3, and channel 0 gets (sh[2] +
    // sh[3] + sh[14]) / 3. The constant 1 in the basis keeps the divisor from being 0.
    float squares = 0;
    for (const float value : basis) squares += value * value;
    for (size_t channel = 0; const auto axis : {&Vector3::x, &Vector3::y, &Vector3::z}) {
        float value = sh[24 + channel] * basis[8];
        for (size_t i = 0; i < 4; ++i)
            value += sh[4 * channel + i] * basis[i] + sh[12 + 4 * channel + i] * basis[4 + i];
        light.strength.*axis = value / squares;
        // The colour comes from what remains of the constant coefficient after the main light's
        // share is subtracted.
        light.color.*axis = (sh[4 * channel + 3] - 0.834095f * light.strength.*axis) * 0.88622f;
        ++channel;
    }
    return light;
}

} // namespace kivo::world
