#pragma once

#include "engine/utils/curves/PlayClock.h"
#include "engine/world/space/Transform.h"
#include "engine/world/track/ITrack.h"
#include "engine/world/track/TransInfo.h"

#include <string>

namespace kivo::world {

struct SfxTrackData;
struct TrackParams;

// All that the kinds of tracks have in common, and the only base they have. A kind tells its own motion at a time;
// Recompute alone adds the parent and the offset. What a frame touches stands at the front.
class TrackBase : public ITrack {
public:
    static TrackBase *Of(ITrack *track) { return static_cast<TrackBase *>(track); }

    // --- For whoever makes it. False for a record or file that is not the kind's.

    virtual bool Init(const TrackParams &) { return false; }
    virtual bool InitFromEffectData(const SfxTrackData &) { return false; }
    virtual bool LoadFromFile(const char * /*path*/) { return false; }

    // --- For its player

    // One frame's step. False when the result is as it was. Hot: a paused track costs a look at its clock.
    bool Update() {
        isFresh_ = (clock_.IsPlaying() || parent_ || isDirty_) && Step();
        return isFresh_;
    }
    // Plays from there, inside the offset that it was given.
    void Start(float time);
    // If it faces forward, it does so to where the next frame will lead: a start has no way behind it.
    void FaceAhead();
    // An offset until it is next started.
    void CarryTo(const Transform &offset);
    // What GetTransformParts answers.
    bool IsFresh() const { return isFresh_; }
    int GetRefCount() const { return references_; }
    // Its own motion never changes; a parent's may.
    virtual bool IsStatic() const { return clock_.GetLength() == 0; }
    // About which it turns, if it is a circle or a rotation.
    virtual void GetAxis(math3d::Vector3 &) const {}
    // Multiplies the positions of the offsets, and of recorded keys.
    virtual void ScaleOffset(float factor);
    // Stands until the next step that moves.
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

    // The kind's own motion at a time of its clock. `motion` comes as the identity.
    virtual void GetMotion(float time, Transform &motion) = 0;
    void Recompute();

    // Without a length the clocks are stopped and cleared.
    void SetLength(float length);
    // How far through the length a time is; 0 without a length.
    float GetFraction(float time) const { return length_ > 0 ? time / length_ : 0; }
    void SetFileName(const char *path);

    // Makes the parent a part of this track, which shares all that is done to its clock. Null for none.
    void SetChainLink(common::Held<TrackBase> link);
    TrackBase *GetChainLink() const { return isChained_ ? parent_.get() : nullptr; }

    utils::PlayClock clock_;
    PlayMode playMode_ = PlayMode::Loop;
    TrackOrientation orientation_;
    uint16_t components_ = TransChannel::kAll; // of the result that are kept; the position always is

private:
    bool Step();
    bool Advance();
    void FaceForward(const math3d::Vector3 &way);
    // From its place at one time to that at another.
    math3d::Vector3 GetWay(double from, double to);
    void ComputeLoopDelta();
    Transform GetWithoutOffset() const;
    template <class Visit>
    void ForChain(Visit visit);
    template <class Track>
    static Track &GetChainEnd(Track &track);
    // The track that holds the parent which `deep` means.
    template <class Track>
    static Track &GetParentHolder(Track &track, bool deep);

    bool isFresh_ = true;
    bool isDirty_ = false; // the parent has been changed
    bool isChained_ = false;
    bool hasOffset_ = false;
    uint16_t accumulate_ = 0;
    float length_ = 0; // the clock's, but that is never below PlayClock::kShortestRange
    common::Held<TrackBase> parent_;
    Transform current_;

    Transform offset_;
    Transform givenOffset_; // where each start begins, however far loops or a rider have carried it
    Transform loopDelta_;
    math3d::Vector3 forward_ = {0, 0, 1};
    int references_ = 1;
    std::string name_, fileName_;
};

} // namespace kivo::world
