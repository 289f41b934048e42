#pragma once

#include <string_view>

namespace kivo::render {

// Names in material files that xml::LogDiagnostics does not report if they were not read. Save writes them, but nothing
// reads them, or only for some materials.
inline constexpr std::string_view kMaterialNotNeeded[] = {
    "<AnimParam>", "<ShaderMacro>", "<ParamTable>", "<LightingMaterial>", "<TextureStageState>", "Material.Name",
    "RenderStates.AlphaTestEnable",
    // for a stage, depending on its switches
    ".RotateAngle", ".RotateCenter", ".RotateSpeed", ".MirrorRepeat", ".UVOffsetCurvePath", ".UVOffsetCurveName",
    ".UOffset", ".UScale", ".ULoop", ".UTime", ".UEndOffset", ".UAutoPlay", ".USpeed", ".VOffset", ".VScale", ".VLoop",
    ".VTime", ".VEndOffset", ".VAutoPlay", ".VSpeed",
    // for a group, depending on its version
    ".Id", "MaterialGroup.Name", "MaterialGroup.MaterialCount", "MaterialGroup.SlotCount", "MaterialGroup.LevelCount"};

} // namespace kivo::render
