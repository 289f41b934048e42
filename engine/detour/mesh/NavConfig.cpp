/*
 * Converts navigation settings to and from XML, and decides whether two meshes have settings that
 * fit together. The build settings are listed in one table of attributes, labels and members.
 * Reading, writing and comparing all walk through it, so a new member takes part in all three with
 * a single entry. The search settings are handled separately, with one numbered attribute for each
 * area cost.
 */
#include "engine/detour/mesh/NavConfig.h"

#include "engine/common/log/LogPrint.h"
#include "engine/detour/mesh/TileCells.h"
#include "engine/utils/xml/XmlFields.h"

namespace kivo::detour {

using common::LogError;
using utils::XmlDoc;

namespace {

constexpr int32_t kConfigVersion = 6;

// One of the two members is null.
struct Field {
    const char *attribute;
    const char *label; // for messages; null: meshes may differ in it
    float RecastConfig::*real;
    // Defaults to null so that entries for float members can leave it out. Entries for integers
    // have to give a null for `real` first.
    int32_t RecastConfig::*whole = nullptr;
};

// The attributes are the file format: after renaming one, the value in existing files would no
// longer be found, and the caller's value would stay. The order decides which difference is logged
// first.
constexpr Field kFields[] = {
    {"CellSize", "cell size", &RecastConfig::CellSize},
    {"CellHeight", "cell height", &RecastConfig::CellHeight},
    {"AgentHeight", "agent height", &RecastConfig::AgentHeight},
    {"AgentRadius", "agent radius", &RecastConfig::AgentRadius},
    {"AgentMaxClimb", "agent max climb", &RecastConfig::AgentMaxClimb},
    {"AgentMaxSlope", "agent max slope", &RecastConfig::AgentMaxSlope},
    {"RegionMinSize", nullptr, &RecastConfig::RegionMinSize},
    {"RegionMergeSize", "region merge size", &RecastConfig::RegionMergeSize},
    {"EdgeMaxLen", "edge max len", &RecastConfig::EdgeMaxLen},
    {"EdgeMaxError", "edge max error", &RecastConfig::EdgeMaxError},
    {"VertsPerPoly", "verts per poly", nullptr, &RecastConfig::VertsPerPoly},
    {"DetailSampleDist", "detail sample dist", &RecastConfig::DetailSampleDist},
    {"DetailSampleMaxError", "detail sample max error", &RecastConfig::DetailSampleMaxError},
    {"TileSize", "tile size", nullptr, &RecastConfig::TileSize},
    {"MaxTile", "max tile", nullptr, &RecastConfig::MaxTile},
};

// The costs run from "area0" to "area15".
std::string GetAreaName(size_t area) { return "area" + std::to_string(area); }

// Written as a negation so that NaN counts as different: each comparison with NaN is false, and a
// plain "greater than" would take it for equal.
bool Differ(float a, float b) { return !(std::abs(a - b) <= math3d::kTolerance); }

} // namespace

bool RecastConfig::IsUsable() const {
    // The comparisons also fail for NaN, and for the zeros of a default RecastConfig. The product
    // is tested too, since two valid factors can still give a tile that is too large.
    return CellSize > 0 && CellHeight > 0 && TileSize > 0 && IsWithinLimits(GetTileWorldSize()) &&
           IsWithinLimits(CellHeight);
}

// May already have changed `config` when it returns false, so a caller that wants to keep its
// settings should pass a copy, as LoadConfig does.
bool ReadNavConfig(const XmlDoc &document, NavConfig &config) {
    const XmlDoc element = document.FindChild("Config");
    const XmlDoc recast = element.FindChild("Recast"), detour = element.FindChild("Detour");
    for (const auto &[attribute, label, real, whole] : kFields) {
        if (real) config.recast.*real = xml::Float(recast, attribute, config.recast.*real);
        if (whole) config.recast.*whole = xml::Int(recast, attribute, config.recast.*whole);
    }
    DetourConfig &search = config.detour;
    search.PickExtension = xml::Vector3(detour, "PickExtension", search.PickExtension);
    // Only the low 16 bits are kept: -1 becomes 0xFFFF, and 65536 becomes 0, which closes all
    // polygons.
    search.Flag = uint16_t(xml::Int(detour, "Flag", search.Flag));
    const XmlDoc costs = detour.FindChild("AreaCost");
    for (size_t area = 0; float &cost : search.AreaCost) cost = xml::Float(costs, GetAreaName(area++), cost);
    return recast && detour;
}

std::string WriteNavConfig(const NavConfig &config) {
    XmlDoc document;
    document.CreateRoot("Kivo");
    const XmlDoc element = document.AddChild("Config"), recast = element.AddChild("Recast"),
                 detour = element.AddChild("Detour");
    element->SetAttributeInt({}, "Version", kConfigVersion);
    for (const auto &[attribute, label, real, whole] : kFields) {
        if (real) recast->SetAttributeFloat({}, attribute, config.recast.*real);
        if (whole) recast->SetAttributeInt({}, attribute, config.recast.*whole);
    }
    detour->SetAttributeString({}, "PickExtension", math3d::Vector3ToString(config.detour.PickExtension));
    detour->SetAttributeInt({}, "Flag", config.detour.Flag);
    const XmlDoc costs = detour.AddChild("AreaCost");
    for (size_t area = 0; const float cost : config.detour.AreaCost)
        costs->SetAttributeFloat({}, GetAreaName(area++), cost);
    return document->GetXmlText();
}

bool RecastConfigsMatch(const RecastConfig &a, const RecastConfig &b) {
    for (const auto &[attribute, label, real, whole] : kFields) {
        // The label is tested first, which lets RegionMinSize differ. Floats may differ by the
        // tolerance, as they can change slightly when written as text.
        if (label && real && Differ(a.*real, b.*real))
            return LogError("recast config different: %s %f, %f", label, a.*real, b.*real), false;
        // Integers must be equal. The label is not tested here, so an entry for an integer needs
        // one for the message.
        if (whole && a.*whole != b.*whole)
            return LogError("recast config different: %s %d, %d", label, a.*whole, b.*whole), false;
    }
    return true;
}

// Compares only the area costs. The pick extension and the flag may differ, and Load then keeps
// those of the existing mesh.
bool DetourConfigsMatch(const DetourConfig &a, const DetourConfig &b) {
    for (size_t area = 0; area < a.AreaCost.size(); ++area)
        if (Differ(a.AreaCost[area], b.AreaCost[area]))
            return LogError("detour config deffrent:area cost %d  %f, %f", int(area), a.AreaCost[area],
                            b.AreaCost[area]),
                   false;
    return true;
}

} // namespace kivo::detour
