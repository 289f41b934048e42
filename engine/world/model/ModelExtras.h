#pragma once

#include "engine/render/resource/ITexture.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/ModelShadowSet.h"
#include "engine/world/model/ModelSurroundings.h"
#include "engine/world/model/ModelTechniques.h"

namespace kivo::world {

// Members that most models never need.
struct Model::Extras {
    explicit Extras(Model &model) : surroundings(model) {}

    ModelSurroundings surroundings;

    std::vector<render::InstanceRecord> instances;
    std::vector<render::TexturePtr> instanceLightMaps; // those that the instances refer to
    std::vector<ISpaceNode *> cloneNodes;              // one for each instance

    LightMapRegion lightMapRegion;
    std::optional<SHCoefficients> shCoefficients;
    render::LightOrder chosenLights;

    ModelTechniques techniques;
    std::unique_ptr<ModelShadowSet> planarShadows;
    int32_t shadowType = 0;

    uint32_t debugShapes = 0; // the shapes that are visible

    math3d::Color32 rendererColor = 0xFFCC8DBD;
    bool rendererOption = true;
};

} // namespace kivo::world
