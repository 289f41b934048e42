#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Data types of skeletal animation. Times are in milliseconds.

namespace kivo::world {

// The index of an animation within a model. It counts through all animation files of the model.
using AnimIndex = uint16_t;
// No animation. As an argument, this often means the current one.
inline constexpr AnimIndex kNoAnim = 0xFFFF;

// An animation, given by its file (called "set" in a model) and its index in that file.
struct AnimLocation {
    uint16_t set = 0;
    uint16_t anim = kNoAnim;

    explicit operator bool() const { return anim != kNoAnim; }
    bool operator==(const AnimLocation &) const = default;
};

// In files, the names of animations, events, and bones have 32 bytes, including a zero at the end.
inline constexpr size_t kAnimNameSize = 32;
inline std::string TruncateAnimName(std::string_view text) {
    return std::string(text.substr(0, std::min(text.find('\0'), kAnimNameSize - 1)));
}

// How one animation changes to the next. Scripts and files use these values; 5 to 15 work like Cross.
enum class TransitType : int32_t {
    None = 0,
    Immediate = 1, // these two blend from the last pose, which is frozen
    Delay = 2,
    Cross = 3,    // the old animation keeps playing while it fades out
    Morph = 4,    // and morph triggers synchronize it with the new one
    Default = 16, // as in the file; if that has no entry, Morph
};

struct AnimTransit {
    float time = -1; // below 0: as in the file
    TransitType type = TransitType::Default;
};

// The bits of PlayOptions::flags.
struct PlayFlag {
    static constexpr uint32_t kLoop = 1;
    static constexpr uint32_t kOwnLoop = 2; // as in the file; takes precedence over kLoop
};

struct PlayOptions {
    AnimTransit transition;
    float startTime = 0; // below 0: an animation that is already playing continues
    uint32_t flags = PlayFlag::kOwnLoop;
    float rate = 1; // multiplied by the model's own rate
};

// Whether the keys of an animation can be freed when they have not been used for a while. Scripts use these values.
enum class AnimCacheMode : int32_t { None = 0, Always = 1, UntilUsed = 2 };

// One of several animations that play together.
struct AnimPlayRequest {
    std::string segment;      // name of the part that plays; empty: the whole animation
    AnimIndex anim = kNoAnim; // in the groups of a file: the index in that file
    int16_t priority = 0;     // higher priorities replace lower ones on the bones that they drive
    float weight = 1;         // relative to others of the same priority
    bool loop = true;
    float startTime = -1;
    int32_t syncTo = -1; // index of the request to which its cycle is synchronized
    float speedRate = 1;
    bool isMain = false; // becomes the current animation, whatever its priority
};

// A named part of an animation.
struct AnimSegment {
    uint16_t anim = kNoAnim;
    float speedRate = 1;
    float startTime = 0, endTime = 0;
};

struct AnimGroup {
    std::string name;
    // If this is 1 or -1, the group has two members. The first one plays. The difference between the first pose of the
    // second one and its own first pose is added (1) or subtracted (-1).
    int32_t addAnimType = 0;
    std::vector<AnimPlayRequest> members;
};

struct AnimSeqItem {
    enum class Kind { Anim, Segment, Group };

    Kind kind = Kind::Anim;
    std::string name;
    uint16_t target = kNoAnim; // index of a group or of an animation in the file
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
    uint32_t animHash; // hash of the animation's name
    uint32_t nameHash;
    uint32_t groupHash; // if the event has no group, the same as nameHash
    uint32_t step;      // the same for all events that one clip has passed in one step
    char name[kAnimNameSize];
};

} // namespace kivo::world
