#pragma once

#include "engine/math3d/Color.h"
#include "tests/support/XmlFile.h"

#include <utility>

namespace kivo::tests {

// Writes effect files, for tests and for the sample's assets. A file is its root element:
//
//     SfxFile({{"Loop", true}}, {SfxRecord("Sprite", "glow", {{"FxLifeSpan", 2.f}, {"Direction", Xyz(0, 1, 0)}},
//                                          {SfxCurve("ScaleFrame", {{0, 1}, {1, 4}})})}).Text()
using SfxElement = BinaryXmlNode;
using SfxElements = std::vector<SfxElement>;

// Element names of the 30 kinds of effects, by the number of the kind.
inline constexpr const char *kSfxElements[] = {
    "ParticleSystem", "ParticleModel", "ParticleRes",  "ParticlePolyTube", "Model",       "VegCollision",
    "Sprite",         "Leading",       "LeadingEx",    "LightingFx",       "FxSound",     "Zrigvjdy",
    "PolyTube",       "PolyTubeEx",    "Dummy",        "FxGroup",          "SpeedRate",   "MtlCtrl",
    "ShaderCtrl",     "FxCamera",      "LensFlare",    "PostProcess",      "GpuParticle", "WanderCluster",
    "GroupCluster",   "PForceMagnet",  "PForceVortex", "PForceWave",       "PForceScale", "PhyExplodeSfx"};

inline std::vector<float> Xyz(float x, float y, float z) { return {x, y, z}; }

// `children` can be records, curves, a track, and components, in any order.
inline SfxElement SfxRecord(std::string kind, std::string name, XmlAttributes fields = {}, SfxElements children = {}) {
    fields["Name"] = std::move(name);
    return {std::move(kind), std::move(fields), {}, std::move(children)};
}

template <class Value>
SfxElement SfxKeys(std::string name, const std::vector<std::pair<float, Value>> &keys, int32_t changeType = 0) {
    SfxElement curve = {std::move(name), {{"ChangeType", changeType}}};
    for (const auto &[time, value] : keys) curve.children.push_back({"Frame", {{"Time", time}, {"Value", value}}});
    return curve;
}

inline SfxElement SfxCurve(std::string name, const std::vector<std::pair<float, float>> &keys, int32_t changeType = 0) {
    return SfxKeys(std::move(name), keys, changeType);
}

inline SfxElement SfxColorCurve(std::string name, const std::vector<std::pair<float, math3d::Color32>> &keys) {
    std::vector<std::pair<float, std::string>> texts;
    for (const auto &[time, color] : keys)
        texts.emplace_back(time, std::to_string(color.Alpha()) + ',' + std::to_string(color.Red()) + ',' +
                                     std::to_string(color.Green()) + ',' + std::to_string(color.Blue()));
    return SfxKeys(std::move(name), texts);
}

// Adds a track to the record. `track` is the track's element, for example "TrackLine".
inline SfxElement WithTrack(SfxElement record, SfxElement track) {
    constexpr std::string_view kTypes[] = {"TrackFixPoint", "TrackLine",    "TrackCircle", "TrackRotate",
                                           "TrackScale",    "TrackSampled", "TrackSpline"};
    for (int32_t type = 0; type < int32_t(std::size(kTypes)); ++type)
        if (kTypes[type] == track.name) record.attributes["TrackType"] = type;
    record.children.push_back(std::move(track));
    return record;
}

// Variables of a component: the first function sets a constant value, the second one uses the keys and the name of a
// curve.
inline SfxElement SfxVariable(std::string type, std::string name, std::string value) {
    return {"Variable", {{"Type", std::move(type)}, {"Name", std::move(name)}, {"Value", std::move(value)}}};
}
inline SfxElement SfxVariable(std::string type, SfxElement curve) {
    curve.attributes["Type"] = std::move(type);
    curve.attributes["Name"] = std::exchange(curve.name, "Variable");
    return curve;
}

inline SfxElement SfxComponent(std::string name, SfxElements uniforms, SfxElements macros = {}) {
    const auto list = [](std::string listName, SfxElements variables) {
        return SfxElement{std::move(listName), {}, {}, {{"Variables", {}, {}, std::move(variables)}}};
    };
    return {std::move(name), {}, {}, {list("Uniforms", std::move(uniforms)), list("Macros", std::move(macros))}};
}

struct SfxFile {
    SfxFile(XmlAttributes fields = {}, SfxElements records = {})
        : root{"FxGroup", std::move(fields), {}, std::move(records)} {}

    std::string Text() const { return EncodeTextXml(root); }
    std::string Binary() const { return EncodeBinaryXml(root); }

    SfxElement root;
};

} // namespace kivo::tests
