#pragma once

#include "engine/world/scenefile/SceneRecords.h"

namespace kivo {
class SharedObject;
}

// Functions that create single objects from records, below the given node. They return null if that fails. Main thread
// only.

namespace kivo::world {

class IDecalObject;
class AreaReverb;
class IMirror;
class IModel;
class Speaker;

// Also sets the name, transform, flags, and attributes. The data may be null.
IModel *CreateModelEntity(SharedObject *meshData, const EntityRecord &record, ISpaceNode &parent);
ISpaceObject *CreateSfxEntity(SharedObject *effectData, const EntityRecord &record, ISpaceNode &parent);
// If `parent` is null, the light's node has no parent. Returns null for a static light if the world ignores those.
ILight *CreateLight(const LightRecord &record, ISpaceNode *parent);
IMirror *CreateMirror(const MirrorRecord &record, ISpaceNode &parent);
IDecalObject *CreateDecal(const DecalRecord &record, ISpaceNode &parent);
// Both are silent until they are enabled. Both functions log an error if they fail.
Speaker *CreateSpeaker(const SpeakerRecord &record, ISpaceNode &parent);
AreaReverb *CreateAreaReverb(const ReverbRecord &record, ISpaceNode &parent);

// --- From separate files. The result has no parent, and belongs to the caller

ILight *CreateLightFromFile(const char *path);
// Loads effects, models, and lights below one node. Returns null if the file has none.
ISpaceNode *LoadObjectGroup(const char *path);

} // namespace kivo::world
