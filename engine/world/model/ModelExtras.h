#pragma once

#include "engine/render/resource/ITexture.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/ModelShadowSet.h"
#include "engine/world/model/ModelTechniques.h"
#include "engine/world/vegetation/VegHitter.h"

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
    std::unique_ptr<ModelShadowSet> planarShadows;
    int32_t shadowType = 0;

    std::string mirror; // its identifier
    VegHitterPtr hitter;
    float hitterRadius = -1;

    uint32_t debugShapes = 0; // that are shown

    math3d::Color32 rendererColor = 0xFFCC8DBD;
    bool rendererOption = true;
};

} // namespace kivo::world
