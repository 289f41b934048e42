#pragma once

#include "engine/common/memory/Held.h"
#include "engine/math3d/Angles.h"
#include "engine/world/mesh/IMeshData.h"
#include "engine/world/sfx/data/SfxBaseData.h"
#include "engine/world/sfx/data/SfxShaderComponent.h"

namespace kivo::world {

// Loads a mesh. Null if the path is empty, or if neither the model nor its replacement exists.
common::Held<IMeshData> LoadSfxMesh(const std::string &path);

class ModelFxData final : public SfxBaseData {
public:
    ModelFxData() : SfxBaseData(SfxType::Model) {}

    std::string modelName;
    std::string animName;
    std::string animSeqName;
    int32_t dirType = 2;
    float sprSpeedRate = 1;
    uint32_t sprWorkMode = 0;
    math3d::Vector3 portalNormal0;
    math3d::Vector3 portalDisp0;
    math3d::Vector3 portalNormal1;
    math3d::Vector3 portalDisp1;
    int32_t transparentMode = 0;
    float roundRadius = 0;
    KeyCurve scaleFrame;
    common::Held<IMeshData> mesh; // null when it is missing
    SfxShaderComponent shaderComponent;
    int32_t postProcessKind = 0;
    SfxShaderComponent modelPostProcessComponent;

private:
    bool Load(const utils::XmlDoc &element) override;
};

// Base class of the records of swarms: many copies of a model that move about in a region.
class ClusterSfxBaseData : public SfxBaseData {
public:
    static constexpr int32_t kMaxModels = 2000;

    std::string modelName;
    int32_t modelCount = 10;
    float modelSizeRandom = 0;
    uint32_t regionType = 0;
    math3d::Vector3 regionSize = {100, 100, 100};
    float viewHideDist = 50;
    float updownAngle = 60 * math3d::kRadiansPerDegree;
    float turningSpeed = 5 * math3d::kRadiansPerDegree;
    float speedMin = 1;
    float speedMax = 2;
    common::Held<IMeshData> mesh; // null when it is missing

protected:
    using SfxBaseData::SfxBaseData;
    bool Load(const utils::XmlDoc &element) override;
};

class WanderClusterData final : public ClusterSfxBaseData {
public:
    WanderClusterData() : ClusterSfxBaseData(SfxType::WanderCluster) {}

    float wanderRadiusMin = 5;
    float wanderRadiusMax = 10;
    float wanderLenMin = 1;
    float wanderLenMax = 10;

private:
    bool Load(const utils::XmlDoc &element) override;
};

class GroupClusterData final : public ClusterSfxBaseData {
public:
    GroupClusterData() : ClusterSfxBaseData(SfxType::GroupCluster) {}

    float cohesion = 10;
    float alignment = 10;
    float separation = 10;
    float separationSpaceFactor = 3;

private:
    bool Load(const utils::XmlDoc &element) override;
};

} // namespace kivo::world
