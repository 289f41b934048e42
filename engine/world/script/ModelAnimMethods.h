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

constexpr const char *kPlayDoc =
    "play_animation(anim, transit_time = -1, transit_type = 16, init_time = 0, loop = 2, speed_rate = 1) -> bool\n"
    "Plays an animation, given by its name or index. transit_time is how long it blends from the current one, in "
    "milliseconds, and transit_type how, for example TRANSIT_TYPE_CROSS. By default, the .ags file decides both. It "
    "begins at init_time, in milliseconds. loop is a LOOP_FLAG_ constant. Returns False if there is no such animation.";
constexpr const char *kGroupDoc =
    "play_anim_group(group, transit_time = -1, transit_type = 16, speed_rate = 1, add_anim_type = 0) -> bool\n"
    "Plays several animations at once: a group of the .ags file by its name, or a list of tuples (animation, priority, "
    "weight, start time, member to follow). A start time of -1 continues the animation. A LOOP_FLAG_ constant and a "
    "speed can follow in each tuple. The other arguments are those "
    "of play_animation.";

} // namespace kivo::world
