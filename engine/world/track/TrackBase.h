#pragma once

#include "engine/utils/curves/PlayClock.h"
#include "engine/world/space/Transform.h"
#include "engine/world/track/ITrack.h"
#include "engine/world/track/TransInfo.h"

#include <string>

namespace kivo::world {

struct SfxTrackData;
struct TrackParams;

// Base class of all tracks. A derived class only computes its own motion, and Recompute adds the parent and the offset.
// Members that a frame uses are at the front.
class TrackBase : public ITrack {
public:
    static TrackBase *Of(ITrack *track) { return static_cast<TrackBase *>(track); }

    // --- Initialization. False if the parameters, the record or the file are for another type of track.

    virtual bool Init(const TrackParams &) { return false; }
    virtual bool InitFromEffectData(const SfxTrackData &) { return false; }
    virtual bool LoadFromFile(const char * /*path*/) { return false; }

    // --- For its player

    // Advances by one frame. False if the result has not changed. Hot path: a paused track costs only a look at its
    // clock.
    bool Update() {
        isFresh_ = (clock_.IsPlaying() || parent_ || isDirty_) && Step();
        return isFresh_;
    }
    // Plays from `time`, with the offset that was last set by SetOffset.
    void Start(float time);
    // If the track faces forward, turns it to where the next frame will lead. Call after a start, because there is no
    // previous position yet.
    void FaceAhead();
    // Sets an offset that is valid until the next start.
    void SetCurrentOffset(const Transform &offset);
    // The return value of GetTransformParts.
    bool IsFresh() const { return isFresh_; }
    int GetRefCount() const { return references_; }
    // True if the track's own motion is constant. The parent can still move.
    virtual bool IsStatic() const { return clock_.GetLength() == 0; }
    // The axis of a rotation or circle. Other tracks do not change the argument.
    virtual void GetAxis(math3d::Vector3 &) const {}
    // Multiplies the positions of the offsets, and of recorded keys.
    virtual void ScaleOffset(float factor);
    // Replaces the result until the next step that moves.
    void SetTransformDirect(const math3d::Vector3 &position, const math3d::Matrix3 &rotation,
                            const math3d::Vector3 &scale) {
        current_.Set(position, rotation, scale);
    }

    // --- ITrack

    int AddRef() final { return ++references_; }
    void Release() final;
    const char *GetName() const final { return name_.c_str(); }
    void SetName(const char *name) final;
    const char *GetFileName() const final { return fileName_.c_str(); }

    bool Play() final;
    void Pause() final;
    bool IsPlaying() const final { return clock_.IsPlaying(); }
    bool IsFinished() const final { return clock_.GetEvent() == utils::PlayClock::Event::RangeEnd; }
    void SetTime(double time) final;
    float GetTime() const final { return float(clock_.GetPosition()); }
    float GetDuration() const final { return float(clock_.GetLength()); }
    void SetSpeed(float speed) final;
    float GetSpeed() const final { return clock_.GetSpeed(); }
    void SetReverse(bool reverse) final;
    bool IsReverse() const final { return clock_.reverse; }
    void SetLoop(bool loop) override;
    bool IsLoop() const final { return clock_.loop; }
    void SetPlayMode(PlayMode mode) override { playMode_ = mode; }
    PlayMode GetPlayMode() const final { return playMode_; }
    void SetRange(float start, float end) final;
    void GetRange(float &start, float &end) const final;
    void SetAccumulate(uint16_t flags) final;
    uint16_t GetAccumulate() const final { return accumulate_; }

    const Transform &GetTransform() const final { return current_; }
    bool GetTransformParts(math3d::Vector3 *position, math3d::Matrix3 *rotation, math3d::Vector3 *scale) const final;
    bool GetMatrix(math3d::Matrix &out, bool withoutOffset = false) const final;
    void SetOffset(const Transform &offset) final;
    const Transform &GetOffset() const final { return offset_; }
    void SetTransform(const Transform &transform) final;
    void SetTransformParts(const math3d::Vector3 *position, const math3d::Matrix3 *rotation,
                           const math3d::Vector3 *scale) final;

    bool SetParent(ITrack *parent, bool deep) final;
    ITrack *GetParent(bool deep) const final;
    TrackPtr DetachParent(bool deep) final;

protected:
    TrackBase() = default;
    ~TrackBase() override = default;

    // Computes the track's own motion at `time` on its clock. `motion` is initially the identity.
    virtual void GetMotion(float time, Transform &motion) = 0;
    void Recompute();

    // If the length is 0 or not finite, stops and clears the clocks.
    void SetLength(float length);
    // Returns `time` as a fraction of the length, or 0 if there is no length.
    float GetFraction(float time) const { return length_ > 0 ? time / length_ : 0; }
    void SetFileName(const char *path);

    // Makes `link` the parent and a part of this track: changes to the clock apply to both. Null removes the link.
    void SetChainLink(common::Held<TrackBase> link);
    TrackBase *GetChainLink() const { return isChained_ ? parent_.get() : nullptr; }

    utils::PlayClock clock_;
    PlayMode playMode_ = PlayMode::Loop;
    TrackOrientation orientation_;
    uint16_t components_ = TransChannel::kAll; // parts of the result that are kept, besides the position

private:
    bool Step();
    bool Advance();
    void FaceForward(const math3d::Vector3 &displacement);
    // Returns the vector between the positions at two times.
    math3d::Vector3 GetDisplacement(double from, double to);
    void ComputeLoopDelta();
    Transform GetWithoutOffset() const;
    template <class Visit>
    void ForChain(Visit visit);
    template <class Track>
    static Track &GetChainEnd(Track &track);
    // Returns the track whose parent is the one that `deep` selects.
    template <class Track>
    static Track &GetParentHolder(Track &track, bool deep);

    bool isFresh_ = true;
    bool isDirty_ = false; // the parent has been changed
    bool isChained_ = false;
    bool hasOffset_ = false;
    uint16_t accumulate_ = 0;
    float length_ = 0; // the clock's length, but without its minimum PlayClock::kMinRange
    common::Held<TrackBase> parent_;
    Transform current_;

    Transform offset_;
    Transform givenOffset_; // the offset after each start; loops and the node change only offset_
    Transform loopDelta_;
    math3d::Vector3 forward_ = {0, 0, 1};
    int references_ = 1;
    std::string name_, fileName_;
};

} // namespace kivo::world
