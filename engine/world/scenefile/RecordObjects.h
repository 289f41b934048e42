#pragma once

#include "engine/world/scenefile/SceneRecords.h"

namespace kivo {
class SharedObject;
}

// Single objects from their records. Each hangs below the given node; null when there is none. Main thread.

namespace kivo::world {

class IDecalObject;
class AreaReverb;
class IMirror;
class IModel;
class Speaker;

// With its name, placement, flags and attributes. The data may be null.
IModel *CreateModelEntity(SharedObject *meshData, const EntityRecord &record, ISpaceNode &parent);
ISpaceObject *CreateSfxEntity(SharedObject *effectData, const EntityRecord &record, ISpaceNode &parent);
// Without a parent its node is free. Null for a static one while the world ignores those.
ILight *CreateLight(const LightRecord &record, ISpaceNode *parent);
IMirror *CreateMirror(const MirrorRecord &record, ISpaceNode &parent);
IDecalObject *CreateDecal(const DecalRecord &record, ISpaceNode &parent);
// Both are silent until they are enabled, and log their failure.
Speaker *CreateSpeaker(const SpeakerRecord &record, ISpaceNode &parent);
AreaReverb *CreateAreaReverb(const ReverbRecord &record, ISpaceNode &parent);

// --- From small files of their own; what they give is free, and the caller's

ILight *CreateLightFromFile(const char *path);
// Effects, models and lights below one node. Null when the file has none.
ISpaceNode *LoadObjectGroup(const char *path);

} // namespace kivo::world
