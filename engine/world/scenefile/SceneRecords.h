#pragma once

#include "engine/math3d/AABB.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/model/IModelLighting.h"
#include "engine/world/objects/ILight.h"
#include "engine/world/scene/ILODGroup.h"
#include "engine/world/sound/ISpeaker.h"
#include "engine/world/space/GroupMask.h"
#include "engine/world/space/ISpaceNode.h"
#include "engine/world/trigger/TriggerRecord.h"

// The contents of a scene file as plain values, which any thread may create. Indices are those of the file, and must be
// checked before they are used. Transforms are relative to the file's node.

namespace kivo::world {

inline constexpr uint32_t kNoIndex = ~0u;

// --- Models and effects

// These bits are used together with those of NodeFlag. The node of the entity gets all of them.
struct EntityFlag {
    static constexpr uint32_t kHidden = 0x1, kModel = 0x2, kCollides = 0x10, kEffect = 0x20, kPickable = 0x100;
    static constexpr uint32_t kOmitted = 0x200;
    static constexpr uint32_t kUnique = 0x4000;            // never an instance of another model
    static constexpr uint32_t kPlant = 0x1000000;          // not a model, but part of the file's vegetation
    static constexpr uint32_t kOmittedInGroup = 0x4000000; // in a component group, or in an object group file
};

struct LightMapRecord {
    LightMapRegion region;
    uint32_t texture = kNoIndex; // index in SceneRecords::lightMaps
    uint32_t submesh = 0;        // only used if a model has several
};

struct LodRecord {
    std::string preset; // takes precedence over the distances
    LodDistances distances = {-1, -1};
    uint32_t coarseFile = kNoIndex;

    bool operator==(const LodRecord &) const = default;
};

// What models must have in common to become instances of one model. Each instance has its own transform and light map.
struct SharedTraits {
    uint32_t file = kNoIndex; // index in SceneRecords::files
    uint32_t flags = 0;
    std::string name;
    int32_t renderLevel = 0;
    uint32_t modelFlags = 0;
    int32_t lightChannel = IModelLighting::kAllChannels;
    int32_t detourType = 0, detourArea = 1;

    auto operator<=>(const SharedTraits &) const = default;
};

// What instances cannot have. If one of these is not the default, the entity gets its own model.
struct OwnTraits {
    BillboardType billboard = BillboardType::None;
    std::vector<std::pair<std::string, std::string>> attributes;
    std::optional<LodRecord> lod;
    std::string mirror; // its UUID

    bool operator==(const OwnTraits &) const = default;
};

// A model or an effect. Add a new attribute to OwnTraits if it cannot be set for an instance, otherwise to
// SharedTraits.
struct EntityRecord : SharedTraits, OwnTraits {
    Transform transform;
    std::optional<GroupMask> uuid;
    std::optional<std::vector<LightMapRecord>> lightMaps;

    bool IsPlant() const { return (flags & EntityFlag::kModel) && (flags & EntityFlag::kPlant); }
};

// Entities that the editor has grouped. They get a common parent node.
struct ComponentGroupRecord {
    std::string path; // path of the editor's file
    uint32_t flags = 0;
    Transform transform;
    std::vector<EntityRecord> entities;
};

struct ObjectGroupRecord {
    struct Member {
        bool isEffect;
        uint32_t index; // index in the models or in the effects
    };

    std::string name;
    std::vector<Member> members;
};

// One mesh of the vegetation. Its plants are the models of that file with EntityFlag::kPlant.
struct VegetationRecord {
    uint32_t file, capacity, lightMap;
};

// --- Lights, sound, and others

struct LightRecord {
    struct Bake {
        math3d::Color color;
        float intensity, range, cutoffPower;
        bool castsShadow;
    };

    LightInfo info;
    std::string track;
    std::optional<math3d::Color> diffuse;
    std::optional<Bake> bake;
    ILight::Four customAttr, customAttr2;
    int32_t priority = 0, channel = -1, shadowQuality = 1;
    float intensity, lispsmRate;
    float shadowDepthBias, shadowAlpha, shadowWidth, shadowCasterCenter, shadowCasterRadius;
    bool bakeBindRealtime, deferredLit, deferredShadow, lispsm, shadowDuplex, shadowBlur, shadowBlendAll;
};

// A sound event, a file, or a cue. Empty if there is none.
struct SoundRecord {
    std::string name;
    bool isCue = false;
};
using SoundSlots = std::array<SoundRecord, ISpeaker::kSlotCount>;

struct SpeakerRecord {
    SoundSlots sounds;
    uint32_t soundFlags = 0;
    AreaType area = AreaType::None; // None: a standalone speaker
    Transform transform;
};

struct ReverbRecord {
    std::string preset;
    float innerRadius = 0, outerRadius = 0;
    Transform transform;
};

struct AudioRecord {
    std::vector<std::string> projects;
    SoundSlots defaultSounds;
    std::vector<SpeakerRecord> speakers;
    std::vector<ReverbRecord> reverbs;
};

struct TrackRecord {
    std::string path, name;
    Transform base;
};

struct DecalRecord {
    std::string texture, name;
    std::string technique; // empty: the default
    uint32_t flags = 0;    // of its node
    Transform transform;
    math3d::Vector2 uv1, uv2;
    int32_t renderLevel = 0;
    bool isQuad = true;
};

// The contents of one scene node.
struct SceneRecords {
    std::optional<AABB> bounds;
    std::vector<std::string> files;     // of models and effects
    std::vector<std::string> lightMaps; // full paths; empty if the file does not have this number
    std::vector<EntityRecord> models, effects;
    std::vector<ComponentGroupRecord> components;
    std::vector<ObjectGroupRecord> groups;
    std::vector<VegetationRecord> vegetation;
    std::vector<LightRecord> lights;
    AudioRecord audio;
    std::vector<TrackRecord> tracks;
    std::vector<TriggerRecord> triggers;
    std::vector<DecalRecord> decals;
    std::string pointCloud; // its path
    bool hasCollision = false;
};

// --- Settings of the whole scene

struct TerrainRecord {
    std::string file;
    int32_t detourColor = -1;
    std::vector<float> lodDistances;
};

struct MirrorRecord {
    std::string name, background;
    bool asReflection = false;
    int32_t quality = -1;
    std::array<float, 4> backgroundProp, backgroundMove;
    Transform transform;
    std::optional<GroupMask> uuid;
};

struct SceneSettings {
    std::string contentPath; // folder of the additional files
    std::optional<TerrainRecord> terrain;
    // The element "Global", if there is one. The scene reads it, because many missing entries keep the scene's current
    // values.
    utils::XmlDoc environment;
    std::vector<LightRecord> lights;
    std::vector<MirrorRecord> mirrors;
    std::vector<std::pair<std::string, LodDistances>> lodLevels;
    std::vector<std::pair<std::string, math3d::Matrix>> cameras;
    AudioRecord audio; // its projects and default sounds
    bool hasDetour = false, hasTerrainDetour = false, hasCollision = false;
};

} // namespace kivo::world
