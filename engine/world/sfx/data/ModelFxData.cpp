/*
 * Loads the records that show whole meshes: a single model, and swarms of two kinds. Each reads
 * its fields and gets its mesh from LoadSfxMesh, and a record without a mesh fails to load. The
 * two swarm loaders call ClusterSfxBaseData::Load first and stop if it fails, so their own fields
 * are read only once there is a mesh.
 */
#include "engine/world/sfx/data/ModelFxData.h"

#include "engine/common/log/LogPrint.h"
#include "engine/world/mesh/MeshDataMgr.h"
#include "engine/world/sfx/data/Fields.h"

namespace kivo::world {

using namespace fields;
using common::LogError;
using utils::XmlDoc;

common::Held<IMeshData> LoadSfxMesh(const std::string &path) {
    // The empty path is caught before the manager is asked, so callers can pass an unset name and
    // get null.
    return common::Held<IMeshData>(path.empty() ? nullptr
                                                : AsMeshData(MeshDataMgr::Instance().Create(path.c_str(), true)));
}

// The mesh test sits between two batches of fields, so a failed record keeps the defaults of its
// shader and post-process settings.
bool ModelFxData::Load(const XmlDoc &element) {
    SfxBaseData::Load(element);
    ReadFields(element, {
                            {"ModelName", modelName},
                            {"AnimName", animName, Longest(63)},
                            {"AnimSeqName", animSeqName, Longest(63)},
                            {"DirType", dirType},
                            {"SprSpeedRate", sprSpeedRate},
                            {"SprWorkMode", sprWorkMode},
                            {"PortalNormal0", portalNormal0},
                            {"PortalDisp0", portalDisp0},
                            {"PortalNormal1", portalNormal1},
                            {"PortalDisp1", portalDisp1},
                            {"TransparentMode", transparentMode},
                            {"RoundRadius", roundRadius},
                            {"ScaleFrame", scaleFrame, kNeeded},
                        });
    if (!(mesh = LoadSfxMesh(modelName))) {
        // The two messages separate a record that names no model from one whose mesh cannot be
        // found.
        modelName.empty() ? LogError("Model-fx's ModelName is empty!")
                          : LogError("Model-fx's mesh file %s is not found!", modelName.c_str());
        return false;
    }
    ReadFields(element, {{"ShaderComponent", shaderComponent},
                         {"PostProcessKind", postProcessKind},
                         {"ModelPostProcessComponent", modelPostProcessComponent}});
    return true;
}

bool ClusterSfxBaseData::Load(const XmlDoc &element) {
    SfxBaseData::Load(element);
    // The file gives updownAngle and turningSpeed in degrees, and kDegrees turns them into
    // radians, the unit of their defaults: 60 becomes about 1.047.
    ReadFields(element, {
                            {"ModelName", modelName},
                            {"ModelCount", modelCount, Within(0, kMaxModels)},
                            {"ModelSizeRandom", modelSizeRandom},
                            {"RegionType", regionType},
                            {"RegionSize", regionSize},
                            {"ViewHideDist", viewHideDist},
                            {"UpdownAngle", updownAngle, kDegrees},
                            {"TurningSpeed", turningSpeed, kDegrees},
                            {"SpeedMin", speedMin},
                            {"SpeedMax", speedMax},
                        });
    if (!(mesh = LoadSfxMesh(modelName))) LogError("Cluster sfx's mesh file %s is not found!", modelName.c_str());
    // The derived loaders must test this result, unlike that of SfxBaseData::Load, which is
    // ignored above.
    return mesh != nullptr;
}

bool WanderClusterData::Load(const XmlDoc &element) {
    if (!ClusterSfxBaseData::Load(element)) return false;
    ReadFields(element, {
                            {"WanderRadiusMin", wanderRadiusMin},
                            {"WanderRadiusMax", wanderRadiusMax},
                            {"WanderLenMin", wanderLenMin},
                            {"WanderLenMax", wanderLenMax},
                        });
    return true;
}

bool GroupClusterData::Load(const XmlDoc &element) {
    if (!ClusterSfxBaseData::Load(element)) return false;
    ReadFields(element, {
                            {"Cohesion", cohesion},
                            {"Alignment", alignment},
                            {"Separation", separation},
                            {"SeparationSpaceFactor", separationSpaceFactor},
                        });
    return true;
}

} // namespace kivo::world
