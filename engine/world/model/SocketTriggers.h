#pragma once

#include "engine/world/mesh/MeshAnimEntries.h"

// What the triggers of a mesh's description do to a character. The caller has a GraphOperation open, and holds the
// mesh data.

namespace kivo::world {

class ISfxBase;
class Model;
class ModelSkeletal;

// The animation has passed the trigger's event.
void FireTrigger(const AnimTrigger &trigger, ModelSkeletal &model);
// The animation has given way to another, or has stopped. `responds` is the trigger's flag for that.
void EndTrigger(const AnimTrigger &trigger, ModelSkeletal &model, bool responds);
// Takes its object away if that is an effect that has ended.
void ResetEffect(const AnimTrigger &trigger, ModelSkeletal &model);
void PauseTrigger(const AnimTrigger &trigger, ModelSkeletal &model, bool paused);

// For both kinds of triggers. The model has a node, whose flags may mute it and forbid camera shakes.
float GetTriggerVolume(const Model &model);
void TuneEffect(ISfxBase &effect, const Model &model);

} // namespace kivo::world
