#pragma once

#include "engine/render/resource/ITexture.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/ModelTechniques.h"

#include <string>

namespace kivo::world {

// What most models never use.
struct Model::Extras {
    std::vector<render::InstanceRecord> instances;
    std::vector<render::TexturePtr> instanceLightMaps; // that those name
    std::vector<ISpaceNode *> cloneNodes;              // one for each

    LightMapPlace lightMapPlace;
    std::optional<SHCoefficients> shCoefficients;
    render::LightOrder chosenLights;

    ModelTechniques techniques;

    std::string lodGroup;
    std::function<void(LodLevel)> lodCallback;

    math3d::Color32 rendererColor = 0xFFCC8DBD;
    bool rendererOption = true;
};

} // namespace kivo::world
