/*
 * Fills the fields that drawn effect records share, and turns a texture outline from text into a
 * triangle list. GeometrySfxBaseData::Load must run before a derived loader uses HasSheet,
 * HasFramesToBlend or LoadOutline, because these rely on the texture and decalTech it sets.
 * LoadOutline hands a child element to TextureTrimInfo::Load, which yields a complete outline or
 * an empty one.
 */
#include "engine/world/sfx/data/GeometrySfxBaseData.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/IRenderer.h"
#include "engine/world/sfx/SfxFileChain.h"
#include "engine/world/sfx/data/Fields.h"

namespace kivo::world {

using namespace fields;
using common::g_interfaces;

void TextureTrimInfo::Load(const utils::XmlDoc &element) {
    *this = {.insideTrimming = ReadField(element, "InsideTrimming", false)};
    const auto text = ReadField<std::string>(element, "Vertices", {}, Longest(1023));

    // "x,y x,y", perhaps with a blank after a comma.
    bool isSound = true;
    for (size_t start = text.find_first_not_of(' '); start != text.npos && isSound;) {
        // The search for the closing blank starts at the second number, so a blank after the comma
        // does not split the point: in "1, 2 3,4" the first piece is "1, 2". Without a comma, end
        // is npos and the rest of the text is one piece.
        const size_t end = text.find(' ', text.find_first_not_of(", ", text.find(',', start)));
        float point[2] = {};
        const FloatListRead read = ReadFloatList(std::string_view(text).substr(start, end - start), point);
        isSound = read.count == 2;
        if (!read.isWhole) element->Reject({}, "Vertices");
        vertices.push_back({point[0], point[1]});
        start = text.find_first_not_of(' ', end);
    }

    const auto count = uint32_t(vertices.size());
    // A bad point is already in the list, so the count in the warning includes it. An outline
    // without points is cleared without a warning.
    if (!isSound || (insideTrimming ? count != kRingVertices : count < 3 || count > kMaxVertices)) {
        if (count > 0)
            common::LogWarning("Sfx file %s: a texture outline of %u points is not used",
                               SfxFileChain::GetInnermost(SfxFileChain::kLoading), count);
        *this = {};
    } else if (insideTrimming) {
        for (uint32_t i = 0; i < 4; ++i) indices.insert(indices.end(), {i, i + 1, (i + 5) % 8, i, (i + 5) % 8, i + 4});
    } else {
        // A fan around vertex 0, which is enough for a convex polygon: four points give the
        // triangles 0,1,2 and 0,2,3.
        for (uint32_t i = 2; i < count; ++i) indices.insert(indices.end(), {0, i - 1, i});
    }
}

bool GeometrySfxBaseData::Load(const utils::XmlDoc &element) {
    SfxBaseData::Load(element);
    std::string path;
    ReadFields(element,
               {
                   {"RoundRadius", roundRadius},
                   {"DepthBiasWorld", depthBiasWorld},
                   {"EnableZBuffer", enableZBuffer},
                   {GetKind() == SfxType::Sprite ? "DecalColorName" : "EffectColorName", effectColorName, Longest(63)},
                   {"BlendMode", blendMode},
                   {"Texture", path},
                   {"DecalTech", decalTech, kAnyLength},
                   {"ShaderComponent", shaderComponent},
               });
    // A missing texture only leaves the pointer null and the record still loads, so users of
    // texture must test it as HasSheet does.
    if (!path.empty() && !(texture = g_interfaces.renderer->CreateTexture(path.c_str())))
        common::LogWarning("Failed to load fx's texture file %s!", path.c_str());
    if (!decalTech.empty()) technique = g_interfaces.renderer->CreateTechniqueByName(decalTech);
    return true;
}

bool GeometrySfxBaseData::CanBeSoft(uint32_t dirType) {
    return dirType == 0 && g_interfaces.renderer->IsSoftParticleSupported();
}

// A custom technique may also draw where the texture is transparent, so it needs the whole quad.
void GeometrySfxBaseData::LoadOutline(const utils::XmlDoc &element, TextureTrimInfo &outline) const {
    if (!decalTech.empty()) return;
    if (const utils::XmlDoc child = element.FindChild("Texture_TexTrimInfo")) outline.Load(child);
}

} // namespace kivo::world
