#pragma once

#include <string_view>

namespace kivo::render {

// For xml::WarnOfSlips about a material, whoever has the document: what is written by Save and read by nobody, or only
// in some materials.
inline constexpr std::string_view kMaterialNotNeeded[] = {"<AnimParam>", "<ShaderMacro>", "<ParamTable>",
                                                          "<LightingMaterial>", "<RenderStates>", "<TextureStageState>",
                                                          "Material.Name", "RenderStates.AlphaTestEnable",
                                                          // of a group
                                                          ".Id", "MaterialGroup.SlotCount", "MaterialGroup.LevelCount"};

} // namespace kivo::render
