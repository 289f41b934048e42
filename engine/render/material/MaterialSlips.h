#pragma once

#include <string_view>

namespace kivo::render {

// For xml::WarnOfSlips about a material, whoever has the document: what is written by Save and read by nobody, or only
// in some materials.
inline constexpr std::string_view kMaterialNotNeeded[] = {
    "<AnimParam>", "<ShaderMacro>", "<ParamTable>", "<LightingMaterial>", "<TextureStageState>", "Material.Name",
    "RenderStates.AlphaTestEnable",
    // of a stage, by its switches
    ".RotateAngle", ".RotateCenter", ".RotateSpeed", ".MirrorRepeat", ".UVOffsetCurvePath", ".UVOffsetCurveName",
    ".UOffset", ".UScale", ".ULoop", ".UTime", ".UEndOffset", ".UAutoPlay", ".USpeed", ".VOffset", ".VScale", ".VLoop",
    ".VTime", ".VEndOffset", ".VAutoPlay", ".VSpeed",
    // of a group, by its version
    ".Id", "MaterialGroup.Name", "MaterialGroup.MaterialCount", "MaterialGroup.SlotCount", "MaterialGroup.LevelCount"};

} // namespace kivo::render
