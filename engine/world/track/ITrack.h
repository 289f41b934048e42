#pragma once

#include "engine/common/memory/Held.h"
#include "engine/math3d/Forward.h"
#include "engine/world/track/TrackTypes.h"

#include <optional>

namespace kivo::world {

class ITrack;
struct Transform;

using TrackPtr = common::Held<ITrack>;

// A placement as a function of a clock of its own: the parent's result, inside the track's own motion, inside its
// offset. TrackFactory makes it. It has one player, who steps it once a frame. Times are milliseconds. Not locked: a
// track stays on the thread that made it, and only the main thread plays one.
class ITrack {
public:
    virtual int AddRef() = 0;
    virtual void Release() = 0;

    virtual const char *GetName() const = 0;
    virtual void SetName(const char *name) = 0; // keeps 259 bytes
    virtual const char *GetFileName() const = 0;

    // --- The clock

    virtual bool Play() = 0; // anew when it has finished; false without a length
    virtual void Pause() = 0;
    virtual bool IsPlaying() const = 0;
    // It stands at the end, or will wrap in the next step.
    virtual bool IsFinished() const = 0;
    // A time behind the end wraps; one that is not finite is ignored.
    virtual void SetTime(double time) = 0;
    virtual float GetTime() const = 0;
    virtual float GetDuration() const = 0;
    virtual void SetSpeed(float speed) = 0;
    virtual float GetSpeed() const = 0;
    virtual void SetReverse(bool reverse) = 0;
    virtual bool IsReverse() const = 0;
    virtual void SetLoop(bool loop) = 0;
    virtual bool IsLoop() const = 0;
    virtual void SetPlayMode(PlayMode mode) = 0;
    virtual PlayMode GetPlayMode() const = 0;
    virtual void SetRange(float start, float end) = 0;
    virtual void GetRange(float &start, float &end) const = 0;
    virtual void SetAccumulate(uint16_t flags) = 0; // bits of Accumulate
    virtual uint16_t GetAccumulate() const = 0;

    // --- The result

    virtual const Transform &GetTransform() const = 0;
    // Both answer whether the result is new: the last step has changed it, or it has been set since. Null is skipped.
    virtual bool GetTransformParts(math3d::Vector3 *position, math3d::Matrix3 *rotation,
                                   math3d::Vector3 *scale) const = 0;
    virtual bool GetMatrix(math3d::Matrix &out, bool withoutOffset = false) const = 0;
    virtual void SetOffset(const Transform &offset) = 0;
    virtual const Transform &GetOffset() const = 0;
    // Both change the offset, so that the motion goes on from there.
    virtual void SetTransform(const Transform &transform) = 0;
    virtual void SetTransformParts(const math3d::Vector3 *position, const math3d::Matrix3 *rotation,
                                   const math3d::Vector3 *scale) = 0;

    // --- The parent, which the track holds and steps. `deep` means the outermost of all. The further segments of a
    // file count as the track itself.

    // False for null and for what would close a ring.
    virtual bool SetParent(ITrack *parent, bool deep) = 0;
    virtual ITrack *GetParent(bool deep) const = 0;
    virtual TrackPtr DetachParent(bool deep) = 0;

    // --- Keys, which all tracks of a file share. What stands here is the answer of a track without keys, and for a key
    // that is not there.

    virtual uint16_t GetKeyCount() const { return 0; }
    virtual float GetKeyTime(int /*key*/) const { return 0; }
    // The last key at or before the time.
    virtual int GetKeyIndex(float /*time*/) const { return -1; }
    virtual void GetKeyTransform(math3d::Matrix &, int /*key*/) const {}
    virtual void SetKeyTransform(int /*key*/, const math3d::Matrix &) {}
    virtual std::optional<uint16_t> AddKey(float /*time*/) { return std::nullopt; }
    virtual void RemoveKey(int /*key*/) {}
    virtual bool SetKeyTime(int /*key*/, float /*time*/) { return false; }
    virtual void ScaleKeyTimes(float /*factor*/) {}
    // A relative path is taken from the resource root, if the game has set one.
    virtual bool Save(const char * /*path*/) const { return false; }

    // --- Splines. The one kind there is joins its keys by straight lines, so it has no type and nothing to build.

    virtual void SetDuration(float /*seconds*/) {}
    virtual void BuildSpline() {}
    virtual int GetSplineType() const { return -1; }
    virtual void SetSplineType(int) {}

protected:
    virtual ~ITrack() = default;
};

} // namespace kivo::world
