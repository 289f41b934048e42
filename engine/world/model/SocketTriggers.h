#pragma once

#include "engine/world/mesh/MeshAnimEntries.h"

// What the triggers in a mesh description do to a character. The caller must have a GraphOperation open, and keep the
// mesh data alive.

namespace kivo::world {

class ISfxBase;
class Model;
class ModelSkeletal;

// Call when the animation has passed the trigger's event.
void FireTrigger(const AnimTrigger &trigger, ModelSkeletal &model);
// Call when the animation has been replaced, or has stopped. `responds` is the trigger's flag for that case.
void EndTrigger(const AnimTrigger &trigger, ModelSkeletal &model, bool responds);
// Removes the trigger's object if it is an effect that has ended.
void ResetEffect(const AnimTrigger &trigger, ModelSkeletal &model);
void PauseTrigger(const AnimTrigger &trigger, ModelSkeletal &model, bool paused);

// Used by both kinds of triggers. The model must have a node. The flags of the node may mute the model, and forbid
// camera shakes.
float GetTriggerVolume(const Model &model);
void TuneEffect(ISfxBase &effect, const Model &model);

} // namespace kivo::world
