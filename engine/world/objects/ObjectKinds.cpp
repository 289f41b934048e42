/*
 * Lists the kinds of space objects in one constant table, from which the world gets their
 * factories, managers and start and stop functions. Small templates turn each class into plain
 * function pointers that fit the table.
 */
#include "engine/world/objects/ObjectKinds.h"

#include "engine/world/decal/DecalObjFactory.h"
#include "engine/world/decal/DecalObjMgr.h"
#include "engine/world/label/SimUiObjectMgr.h"
#include "engine/world/label/TextObject.h"
#include "engine/world/mirror/MirrorMgr.h"
#include "engine/world/model/ModelFactory.h"
#include "engine/world/objects/CameraMgr.h"
#include "engine/world/objects/LightMgr.h"
#include "engine/world/sfx/SfxFactory.h"
#include "engine/world/shapes/PrimObject.h"
#include "engine/world/shapes/SpaceLines.h"
#include "engine/world/sound/SpeakerMgr.h"
#include "engine/world/vegetation/VegetationMgr.h"

namespace kivo::world {

namespace {

// The wrapper is needed because a pointer to a function that returns a derived reference does not
// convert to the table's pointer type.
template <class Factory>
IObjectFactory &FactoryOf() {
    return Factory::Instance();
}

// A constructor has no address, so this function stands in for it. The caller owns the result.
template <class Manager>
IObjectMgr *NewManager(Scene &scene) {
    return new Manager(scene);
}

// The order matters: Sfx starts before Decal and Model, and Model stops before Sfx. Functions left
// out at the end of a row are null. The name and the type id in a row must belong together.
constexpr ObjectKind kKinds[] = {
    {"Mirror", TypeId::kMirror, nullptr, NewManager<MirrorMgr>},
    {"Sfx", TypeId::kSfx, FactoryOf<SfxFactory>, nullptr, SfxFactory::Start, SfxFactory::Stop},
    {"Light", TypeId::kLight, FactoryOf<LightFactory>, NewManager<LightMgr>},
    {"Camera", TypeId::kCamera, FactoryOf<CameraFactory>, NewManager<CameraMgr>},
    {"Line", TypeId::kLine, FactoryOf<SpaceLinesFactory>, NewManager<SpaceLinesMgr>},
    {"Decal", TypeId::kDecal, FactoryOf<DecalObjFactory>, NewManager<DecalObjMgr>, DecalObjFactory::Start},
    {"Primitives", TypeId::kPrimitives, FactoryOf<PrimObjectFactory>, NewManager<PrimObjectMgr>},
    {"TextObject", TypeId::kTextObject, FactoryOf<TextObjectRegistry>, NewManager<TextObjectMgr>},
    {"SimUiObject", TypeId::kSimUiObject, FactoryOf<SimUiObjectRegistry>, NewManager<SimUiObjectMgr>},
    {"Model", TypeId::kModel, FactoryOf<ModelFactory>, nullptr, ModelFactory::Start, ModelFactory::Stop},
    {"Vegetation", TypeId::kVegetation, nullptr, NewManager<VegetationMgr>},
    {"Speaker", TypeId::kSpeaker, nullptr, NewManager<SpeakerMgr>},
};

} // namespace

std::span<const ObjectKind> GetObjectKinds() { return kKinds; }

} // namespace kivo::world
