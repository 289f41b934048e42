#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// The records of skeletal animation. Times are milliseconds.

namespace kivo::world {

// Counts through all animation files of a model, one after the other.
using AnimIndex = uint16_t;
// Where an animation is asked for, it often stands for the current one.
inline constexpr AnimIndex kNoAnim = 0xFFFF;

// An animation by its file, which a model calls a set, and its number in there.
struct AnimPlace {
    uint16_t set = 0;
    uint16_t anim = kNoAnim;

    explicit operator bool() const { return anim != kNoAnim; }
    bool operator==(const AnimPlace &) const = default;
};

// Animations, events and bones have 32 bytes for their names, the last of them a zero.
inline constexpr size_t kAnimNameSize = 32;
inline std::string CutAnimName(std::string_view text) {
    return std::string(text.substr(0, std::min(text.find('\0'), kAnimNameSize - 1)));
}

// How one play gives way to the next. Scripts and files know the numbers; those from 5 to 15 act as Cross.
enum class TransitType : int32_t {
    None = 0,
    Immediate = 1, // these two fade from the last pose, which stands still
    Delay = 2,
    Cross = 3,    // the old animation goes on while it fades
    Morph = 4,    // and keeps in step with the new one, by their morph triggers
    Default = 16, // what the file says; without a table, Morph
};

struct AnimTransit {
    float time = -1; // below 0: what the file says
    TransitType type = TransitType::Default;
};

// The bits of a request's loop flags.
struct PlayFlag {
    static constexpr uint32_t kLoop = 1;
    static constexpr uint32_t kOwnLoop = 2; // as the file says; goes before kLoop
};

struct PlayOptions {
    AnimTransit transition;
    float startTime = 0; // below 0: an animation that plays already goes on
    uint32_t flags = PlayFlag::kOwnLoop;
    float rate = 1; // a factor of the model's own
};

// Whether an animation's keys may go when nobody has used them for a while. Scripts know the numbers.
enum class AnimCacheMode : int32_t { None = 0, Always = 1, UntilUsed = 2 };

// One of several animations that play together.
struct AnimPlayRequest {
    std::string segment;      // that part of the animation; empty for all of it
    AnimIndex anim = kNoAnim; // in the groups of a file, its number in that file
    int16_t priority = 0;     // the higher one replaces the lower on the bones that it drives
    float weight = 1;         // among those of one priority
    bool loop = true;
    float startTime = -1;
    int32_t syncTo = -1; // the request whose cycle it follows
    float speedRate = 1;
    bool isMain = false; // it is the current animation, whatever its priority
};

// A named part of an animation.
struct AnimSegment {
    uint16_t anim = kNoAnim;
    float speedRate = 1;
    float startTime = 0, endTime = 0;
};

struct AnimGroup {
    std::string name;
    // With 1 or -1 it has two members: the first plays, and the way from its first pose to the second's is added to it
    // or taken away.
    int32_t addAnimType = 0;
    std::vector<AnimPlayRequest> members;
};

struct AnimSeqItem {
    enum class Kind { Anim, Segment, Group };

    Kind kind = Kind::Anim;
    std::string name;
    uint16_t target = kNoAnim; // a group, or else an animation, by its number in the file
    float speedRate = 1;
    float duration = 0; // below 0: until the animation ends
    AnimTransit transition;
};

struct AnimSeq {
    std::string name;
    std::vector<AnimSeqItem> items;
};

// An event that a playing animation has passed.
struct AnimEventRecord {
    AnimIndex anim;
    uint32_t animHash; // of its name
    uint32_t nameHash;
    uint32_t groupHash; // the name's, for an event without a group
    uint32_t step;      // the same for all that one clip has passed in one step
    char name[kAnimNameSize];
};

} // namespace kivo::world
