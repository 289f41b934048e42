#include "engine/world/objects/ObjectKinds.h"

#include "engine/world/mirror/MirrorMgr.h"
#include "engine/world/model/ModelFactory.h"
#include "engine/world/objects/CameraMgr.h"
#include "engine/world/objects/LightMgr.h"
#include "engine/world/sfx/SfxFactory.h"
#include "engine/world/sound/SpeakerMgr.h"
#include "engine/world/vegetation/VegetationMgr.h"

namespace kivo::world {

namespace {

template <class Factory>
IObjectFactory &FactoryOf() {
    return Factory::Instance();
}

template <class Manager>
IObjectMgr *NewManager(Scene &scene) {
    return new Manager(scene);
}

constexpr ObjectKind kKinds[] = {
    {"Mirror", TypeId::kMirror, nullptr, NewManager<MirrorMgr>},
    {"Sfx", TypeId::kSfx, FactoryOf<SfxFactory>, nullptr, SfxFactory::Start, SfxFactory::Stop},
    {"Light", TypeId::kLight, FactoryOf<LightFactory>, NewManager<LightMgr>},
    {"Camera", TypeId::kCamera, FactoryOf<CameraFactory>, NewManager<CameraMgr>},
    {"Line", TypeId::kLine},
    {"Decal", TypeId::kDecal},
    {"Primitives", TypeId::kPrimitives},
    {"TextObject", TypeId::kTextObject},
    {"SimUiObject", TypeId::kSimUiObject},
    {"Model", TypeId::kModel, FactoryOf<ModelFactory>, nullptr, ModelFactory::Start, ModelFactory::Stop},
    {"Vegetation", TypeId::kVegetation, nullptr, NewManager<VegetationMgr>},
    {"Speaker", TypeId::kSpeaker, nullptr, NewManager<SpeakerMgr>},
};

} // namespace

std::span<const ObjectKind> GetObjectKinds() { return kKinds; }

} // namespace kivo::world
