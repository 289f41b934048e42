#pragma once

#include "engine/world/script/ModelArguments.h"

// Shared by world.model and world.anim_ctrl: functions that play and query a model's animations.

namespace kivo::world {

using TransitTime = python::Opt<float, -1.f>;
using TransitKind = python::Opt<int, int(TransitType::Default)>;
using LoopFlags = python::Opt<int, int(PlayFlag::kOwnLoop)>;
using Rate = python::Opt<float, 1.f>;

// Returns false or an empty value for a model without a skeleton.
template <auto operation, class... Arguments>
auto CallSkeletal(IModel &self, Arguments... arguments) {
    ModelSkeletal *character = ModelSkeletal::Of(&self);
    using Result = decltype((character->*operation)(arguments...));
    return character ? (character->*operation)(arguments...) : Result();
}

// `anim` is an index or a name.
bool PlayAnimation(IModel &model, PyObject *anim, TransitTime time, TransitKind kind, python::Opt<float> start,
                   LoopFlags loop, Rate rate);
// `group` is a name, or a list of tuples (anim, priority, weight, start time, sync to[, loop[, rate]]). Short members
// have neither a loop nor a rate.
bool PlayAnimGroup(IModel &model, PyObject *group, TransitTime time, TransitKind kind, Rate rate, int addType,
                   bool hasShortMembers);

// kNoAnim stands for the current animation.
float TimeOf(const SkeletalAnim &player, AnimIndex anim);
float RateOf(const SkeletalAnim &player, AnimIndex anim);
float LengthOf(const SkeletalAnim &player, AnimIndex anim);
bool Loops(const SkeletalAnim &player, AnimIndex anim);
bool Plays(const SkeletalAnim &player, AnimIndex anim);
bool IsAtEnd(const SkeletalAnim &player, AnimIndex anim);

} // namespace kivo::world
