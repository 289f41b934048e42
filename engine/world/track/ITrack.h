#pragma once

#include "engine/common/memory/Held.h"
#include "engine/math3d/Forward.h"
#include "engine/world/track/TrackTypes.h"

#include <optional>

namespace kivo::world {

class ITrack;
struct Transform;

using TrackPtr = common::Held<ITrack>;

// A transform that changes over time, with its own clock. The result is the parent's result, transformed by the track's
// own motion and then by its offset. Created by TrackFactory. A track has one player, which updates it once per frame.
// Times are in milliseconds. Not thread-safe: a track stays on the thread that created it, and only the main thread
// plays tracks.
class ITrack {
public:
    virtual int AddRef() = 0;
    virtual void Release() = 0;

    virtual const char *GetName() const = 0;
    virtual void SetName(const char *name) = 0; // truncated to 259 bytes
    virtual const char *GetFileName() const = 0;

    // --- The clock

    virtual bool Play() = 0; // starts again if it has finished; false if the length is 0
    virtual void Pause() = 0;
    virtual bool IsPlaying() const = 0;
    // True at the end of the range, even if the next step will wrap around.
    virtual bool IsFinished() const = 0;
    // A time beyond the end wraps around. Ignores a time that is not finite.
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
    // Both return whether the result is new: changed by the last step, or set since then. Null arguments are skipped.
    virtual bool GetTransformParts(math3d::Vector3 *position, math3d::Matrix3 *rotation,
                                   math3d::Vector3 *scale) const = 0;
    virtual bool GetMatrix(math3d::Matrix &out, bool withoutOffset = false) const = 0;
    virtual void SetOffset(const Transform &offset) = 0;
    virtual const Transform &GetOffset() const = 0;
    // Both change the offset so that the motion continues from the given transform.
    virtual void SetTransform(const Transform &transform) = 0;
    virtual void SetTransformParts(const math3d::Vector3 *position, const math3d::Matrix3 *rotation,
                                   const math3d::Vector3 *scale) = 0;

    // --- The parent, which the track owns a reference to and updates. `deep` selects the outermost of all parents.
    // Further segments of a file do not count as parents.

    // False if `parent` is null, or if it would close a cycle.
    virtual bool SetParent(ITrack *parent, bool deep) = 0;
    virtual ITrack *GetParent(bool deep) const = 0;
    virtual TrackPtr DetachParent(bool deep) = 0;

    // --- Keys, which all tracks of a file share. The defaults are for tracks without keys. For a key that does not
    // exist, other tracks return the same.

    virtual uint16_t GetKeyCount() const { return 0; }
    virtual float GetKeyTime(int /*key*/) const { return 0; }
    // Returns the last key at or before `time`.
    virtual int GetKeyIndex(float /*time*/) const { return -1; }
    virtual void GetKeyTransform(math3d::Matrix &, int /*key*/) const {}
    virtual void SetKeyTransform(int /*key*/, const math3d::Matrix &) {}
    virtual std::optional<uint16_t> AddKey(float /*time*/) { return std::nullopt; }
    virtual void RemoveKey(int /*key*/) {}
    virtual bool SetKeyTime(int /*key*/, float /*time*/) { return false; }
    virtual void ScaleKeyTimes(float /*factor*/) {}
    // A relative path is taken from the resource root, if the game has set one.
    virtual bool Save(const char * /*path*/) const { return false; }

    // --- Splines. The only kind connects its keys by straight lines, so it has no type and nothing to build.

    virtual void SetDuration(float /*seconds*/) {}
    virtual void BuildSpline() {}
    virtual int GetSplineType() const { return -1; }
    virtual void SetSplineType(int) {}

protected:
    virtual ~ITrack() = default;
};

} // namespace kivo::world
