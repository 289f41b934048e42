/*
 * Turns records into live objects and hangs them below a parent node. Most creators follow the
 * same path: a factory makes the object, the record's values are applied, and Hang gives it a node
 * with the record's transform. Values that are stored in the node, such as flags and group masks,
 * can only follow once that node exists. Effects and lights go without Hang, because they are
 * added through a node of their own. The two loaders at the end read an XML document and feed its
 * records to the same creators.
 */
#include "engine/world/scenefile/RecordObjects.h"

#include "engine/game/ResourceFiles.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/render/IRenderer.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/WorldController.h"
#include "engine/world/WorldState.h"
#include "engine/world/decal/DecalObjFactory.h"
#include "engine/world/decal/IDecalObject.h"
#include "engine/world/mesh/IMeshData.h"
#include "engine/world/mirror/Mirror.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/ModelFactory.h"
#include "engine/world/objects/Light.h"
#include "engine/world/objects/LightMgr.h"
#include "engine/world/scenefile/SceneXml.h"
#include "engine/world/sfx/ISfxBase.h"
#include "engine/world/sfx/SfxFactory.h"
#include "engine/world/sound/AreaReverb.h"
#include "engine/world/sound/Speaker.h"
#include "engine/world/space/IAttribute.h"
#include "engine/world/space/SpaceNode.h"
#include "engine/world/track/TrackFactory.h"

namespace kivo::world {

using common::g_interfaces;
using common::LogError;
using utils::XmlDoc;

namespace {

// The node gets its transform before its object and its parent, so that they are only notified once. Returns null and
// releases the object if the parent refuses it.
template <class Object>
Object *Hang(Object *object, const Transform &placement, ISpaceNode &parent) {
    SpaceNode *node = NewSpaceNode();
    node->SetLocalTransform(placement);
    node->AttachObject(object);
    if (parent.AddChild(node, false)) return object;
    // The object is attached to the node by now, so it goes together with the node, and the caller
    // must not touch it again.
    node->Release();
    return nullptr;
}

// The object must already have a node, which is used here without a check. An empty name, a render
// level of 0 or a missing uuid leaves the object's own value as it is.
void ApplyObjectAttributes(IVisibleObject &object, const EntityRecord &record) {
    if (!record.name.empty()) object.SetName(record.name.c_str());
    if (record.flags & EntityFlag::kHidden) object.SetVisible(false);
    if (record.renderLevel != 0) object.SetRenderLevel(record.renderLevel);
    ISpaceNode &node = *object.GetSpaceNode();
    node.SetBillboardType(record.billboard);
    node.SetFlag(record.flags);
    if (record.uuid) node.SetGroupMask(*record.uuid);
    for (const auto &[key, value] : record.attributes) node.GetAttribute().SetValue(key.c_str(), value.c_str());
}

// The flags that the model's file sets for all of its entities.
uint32_t GetMeshFlags(const IMeshData &mesh) {
    constexpr std::pair<std::string_view, uint32_t> kFlags[] = {{"RecieveShadow", NodeFlag::kReceivesShadow},
                                                                {"CastShadow", NodeFlag::kCastsShadow},
                                                                {"Pickable", EntityFlag::kPickable},
                                                                {"RecieveDecal", NodeFlag::kReceivesDecals}};
    uint32_t flags = 0;
    // A property that is missing or is not a bool counts as off, because get_if then returns null.
    for (const auto &[name, flag] : kFlags)
        if (const bool *isOn = std::get_if<bool>(mesh.GetLogicProperty(name)); isOn && *isOn) flags |= flag;
    // A skeletal mesh never asks for decals itself: with CastShadow and RecieveDecal both on, only
    // kCastsShadow is left. The entity's record can still bring the decal flag, since the caller
    // combines both sets.
    return mesh.IsSkeletal() ? flags & ~NodeFlag::kReceivesDecals : flags;
}

void ApplyLightValues(ILight &light, const LightRecord &record) {
    light.SetShadowDuplex(record.shadowDuplex);
    light.SetDeferedLitEnable(record.deferredLit);
    light.SetDeferedShadowEnable(record.deferredShadow);
    light.SetLightInfo(record.info);
    light.SetPriority(record.priority);
    light.SetBakeBindRealtime(record.bakeBindRealtime);
    light.SetIntensity(record.intensity);
    light.SetShadowDepthBias(record.shadowDepthBias);
    light.SetShadowAlpha(record.shadowAlpha);
    light.SetShadowWidth(record.shadowWidth);
    light.SetShadowBlur(record.shadowBlur);
    light.SetShadowQuality(record.shadowQuality);
    light.SetShadowCasterInfo(record.shadowCasterCenter, record.shadowCasterRadius);
    light.SetLispsmEnable(record.lispsm);
    light.SetLispsmRate(record.lispsmRate);
    light.SetShadowBlendAll(record.shadowBlendAll);
    light.SetCustomAttr(record.customAttr);
    light.SetCustomAttr2(record.customAttr2);
    light.SetLightChannel(record.channel);
    if (record.diffuse) light.SetDiffuse(*record.diffuse);

    // Without bake values, the light is baked with its realtime color and intensity. They are read
    // back from the light, so these two lines must stay below SetLightInfo, SetIntensity and
    // SetDiffuse.
    light.SetBakeColor(record.bake ? record.bake->color : light.GetDiffuse());
    light.SetBakeIntensity(record.bake ? record.bake->intensity : light.GetIntensity());
    // Cutoff power, range and shadow have no realtime value to fall back on here, so the light
    // keeps what it has.
    if (!record.bake) return;
    light.SetBakeCutoffPower(record.bake->cutoffPower);
    light.SetBakeRange(record.bake->range);
    light.SetBakeCastShadow(record.bake->castsShadow);
}

void AttachTrack(ISpaceNode &node, const std::string &path) {
    // A track is optional for a light: if its file does not exist, the light simply stays without
    // one, and nothing is logged here.
    if (path.empty() || !g_interfaces.resFileSystem->Exists(path)) return;
    const TrackPtr track = TrackFactory::Instance().LoadTrack(path.c_str());
    if (!track) return;
    track->SetTime(0);
    node.AttachToTrack(track.get(), {.relative = true});
}

XmlDoc OpenDocument(const char *path) {
    // Without a path there is nothing to report, so the result is an empty document and no error.
    // Callers can go on with it, as LoadObjectGroup does.
    if (!path || !*path || !g_interfaces.resFileSystem) return {};
    const game::FilePtr file = g_interfaces.resFileSystem->Open(path);
    XmlDoc document = game::ParseXmlDocument(file.get(), path);
    // The file is null if it could not be opened, which tells the two messages apart.
    if (!document) LogError(file ? "unable to read %s" : "unable to open %s", path);
    return document;
}

} // namespace

IModel *CreateModelEntity(SharedObject *meshData, const EntityRecord &record, ISpaceNode &parent) {
    Model *model = ModelFactory::Instance().CreateModel(meshData);
    if (!model) return nullptr;
    // An omitted entity still gets a model and a node, but only with its name. Its transform stays
    // at the default, and flags, attributes and collision are not applied.
    if (record.flags & EntityFlag::kOmitted) {
        model->SetName(record.name.c_str());
        return Hang(model, {}, parent);
    }
    // Comes before the attributes, because they need the model's node.
    if (!Hang(model, record.transform, parent)) return nullptr;

    // A flag is on if either the record or the mesh file sets it. If only the mesh has
    // RecieveShadow, the model still receives shadows. The fog, pickable, shadow and collision
    // settings below all test this combined value.
    const uint32_t flags = record.flags | GetMeshFlags(*model->GetMeshData(0));
    model->SetFogEnable(flags & NodeFlag::kFog);
    model->SetFlag(record.modelFlags);
    ApplyObjectAttributes(*model, record);
    // ApplyObjectAttributes has given the node the record's flags alone, so the combined flags
    // must come after it.
    model->GetSpaceNode()->SetFlag(flags);
    model->SetPickable(flags & EntityFlag::kPickable);
    model->SetReceiveShadow(flags & NodeFlag::kReceivesShadow);
    model->SetDetourAttr(record.detourType);
    model->SetDetourFlag(record.detourArea);
    // Collision needs both the flag and a collision mesh. A model without such a mesh is still
    // created.
    if ((flags & EntityFlag::kCollides) && model->GetCollisionMesh()) model->ActiveCollision(true);
    return model;
}

ISpaceObject *CreateSfxEntity(SharedObject *effectData, const EntityRecord &record, ISpaceNode &parent) {
    ISfxBase *effect = SfxFactory::Instance().CreateFromData(effectData, {WorldController::Instance().GetSfxLevel()});
    if (!effect) return nullptr;
    // An effect already has its node when the factory returns it, so Hang is not used. As there,
    // the transform comes before the parent.
    effect->GetSpaceNode()->SetLocalTransform(record.transform);
    ApplyObjectAttributes(*effect, record);
    if (parent.AddChild(effect, false)) return effect;
    SafeReleaseWithChildren(*effect);
    return nullptr;
}

ILight *CreateLight(const LightRecord &record, ISpaceNode *parent) {
    // Checked before anything is created. Null is thus a normal result for a static light, and
    // callers should not take it for an error.
    if (g_worldSettings.ignoreStaticLight && (record.info.usage & LightUse::kStatic)) return nullptr;
    Light *light = LightFactory::Instance().CreateLight(record.info.type);
    if (!light) return nullptr;
    if (!record.info.name.empty()) light->SetName(record.info.name.c_str());
    // Position and direction of a light are stored in its node.
    ISpaceNode *node = EnsureSpaceNode(*light);
    // Fills in the node's position before the parent gets to see it. The track follows last, when
    // the light has been accepted.
    ApplyLightValues(*light, record);
    if (parent && !parent->AddChild(node, false)) return node->Release(), nullptr;
    AttachTrack(*node, record.track);
    return light;
}

Speaker *CreateSpeaker(const SpeakerRecord &record, ISpaceNode &parent) {
    // Held releases the speaker if one of the sounds fails to load. Only the last line gives it
    // away.
    common::Held<Speaker> speaker(SpeakerFactory::Instance().CreateEmptySpeaker(record.area == AreaType::None));
    // The main sound comes last, because any later load would drop its file.
    for (const uint32_t slot : {Speaker::kEffectSlot, Speaker::kMainSlot}) {
        const auto &[name, isCue] = record.sounds[slot];
        const bool isMain = slot == Speaker::kMainSlot;
        // An unused slot is no failure, so a speaker without any sound is still created.
        if (name.empty()) continue;
        // The record's sound flags apply only to a main sound that is not a cue. An effect file is
        // loaded with 0, and cues take no flags.
        if (isCue ? speaker->LoadCue(slot, name.c_str())
                  : speaker->Load(slot, name.c_str(), isMain ? record.soundFlags : 0, AreaType::None))
            continue;
        LogError(isMain ? "Failed to load speaker %s!" : "Failed to load speaker effect %s!", name.c_str());
        return nullptr;
    }
    // The files above are loaded with AreaType::None. The speaker gets its real area only now.
    speaker->SetAreaType(record.area);
    speaker->SetEnabled(false);
    return Hang(speaker.release(), record.transform, parent);
}

AreaReverb *CreateAreaReverb(const ReverbRecord &record, ISpaceNode &parent) {
    AreaReverb *reverb = ReverbFactory::Instance().CreateAreaReverb(record.preset.c_str());
    if (!reverb) return LogError("Failed to create area-reverb %s!", record.preset.c_str()), nullptr;
    reverb->SetEnabled(false);
    reverb->SetRadius(record.innerRadius, record.outerRadius);
    return Hang(reverb, record.transform, parent);
}

IMirror *CreateMirror(const MirrorRecord &record, ISpaceNode &parent) {
    IMirror *mirror = new Mirror(record.name.c_str(), record.asReflection);
    mirror->SetQuality(record.quality);
    mirror->SetBackground(record.background.c_str());
    mirror->SetBackgroundProp(record.backgroundProp);
    mirror->SetBackgroundMove(record.backgroundMove);
    // Hang returns null if the parent refuses the mirror, so the pointer is overwritten and cannot
    // be used by mistake afterwards.
    if (!(mirror = Hang(mirror, record.transform, parent))) return LogError("Load mirror failed!"), nullptr;
    if (record.uuid) mirror->GetSpaceNode()->SetGroupMask(*record.uuid);
    return mirror;
}

IDecalObject *CreateDecal(const DecalRecord &record, ISpaceNode &parent) {
    // A decal is nothing without its texture, so a failed texture ends the function before a decal
    // exists.
    const render::TexturePtr texture = common::g_interfaces.renderer->CreateTexture(record.texture.c_str());
    IDecalObject *decal = texture ? DecalObjFactory::Instance().CreateDecal(texture.get()) : nullptr;
    if (!decal) return nullptr;
    decal->SetName(record.name.c_str());
    decal->SetUV(record.uv1, record.uv2);
    decal->SetQuad(record.isQuad);
    decal->SetRenderLevel(record.renderLevel);
    if (!record.technique.empty()) decal->SetTechniqueByName(record.technique.c_str());
    if (!Hang(decal, record.transform, parent)) return nullptr;
    // The node exists only since Hang, so its flags cannot be set together with the other values.
    decal->GetSpaceNode()->SetFlag(record.flags);
    return decal;
}

ILight *CreateLightFromFile(const char *path) {
    const XmlDoc element = xml::FindTop(OpenDocument(path), "light");
    if (!element) return nullptr;
    const LightRecord record = ReadLight(element);
    LogDiagnostics(element, path);
    return CreateLight(record, nullptr);
}

ISpaceNode *LoadObjectGroup(const char *path) {
    const XmlDoc document = OpenDocument(path);
    // A string must not be built from a null pointer, so a null path becomes an empty name.
    const std::string name = path ? path : "";
    const std::vector<std::string> files = ReadPaths(document, "AllFiles");
    ISpaceNode *node = nullptr;
    // Handles one list of entities. The lists differ only in their element name, resource type and
    // creator, and all entities refer to the same table of files by index.
    const auto addEntities = [&](const char *list, ResType type, auto create) {
        const auto read = [&](const XmlDoc &element) { return ReadEntity(element, {name, files.size()}); };
        for (const EntityRecord &entity : xml::ReadEach(document, list, read)) {
            // With 3 files, the valid indices are 0 to 2, and an entity with index 3 is skipped.
            if (entity.file >= files.size() || (entity.flags & EntityFlag::kOmittedInGroup)) continue;
            // The node is created for the first usable entity, so that a file without any content
            // returns null.
            if (!node) node = NewSpaceNode();
            // Held drops this function's reference to the resource at the end of each pass, after
            // the creator has used it.
            const common::Held<SharedObject> data(
                g_interfaces.asyncLoader->LoadRes(files[entity.file].c_str(), type, {}, nullptr));
            create(data.get(), entity, *node);
        }
    };
    addEntities("Fxes", ResType::Sfx, CreateSfxEntity);
    addEntities("Models", ResType::Mesh, CreateModelEntity);
    // A file may have lights only. Without this node they would be created without a parent, and
    // nobody would hold them, because the results of CreateLight are ignored below.
    if (!node && document.FindChild("Lights")) node = NewSpaceNode();
    for (const LightRecord &light : ReadLights(document)) CreateLight(light, node);
    LogDiagnostics(document, path);
    if (node) node->SetResName(path);
    return node;
}

} // namespace kivo::world
