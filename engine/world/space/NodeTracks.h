#pragma once

#include "engine/world/space/ISpaceNode.h"
#include "engine/world/track/TrackBase.h"

namespace kivo::world {

class SpaceNode;

// The track that drives a node, and the previous track while it is blended out.
//
// An absolute track moves the node inside its local transform, which it does not change. The node shows the track's
// result of the previous frame. A relative track continues from where it found the node, because its offset is set to
// that. It writes its result to the local transform in the same step, so the track's time and the local transform are
// the complete state of a walking character.
class NodeTracks {
public:
    // `local` is the node's local transform.
    NodeTracks(SpaceNode &node, Transform &local) : node_(node), local_(local) {}

    bool Attach(ITrack *track, const ISpaceNode::TrackOptions &options);
    // Releases both tracks.
    void Clear();
    ITrack *GetCurrent() const { return current_.track.get(); }
    // Sets the time of the current track, and ends a running blend. If the track is relative, the node either stays
    // where it is and the track continues from there, or, with `takesNodeAlong`, the node moves to where the track is
    // at that time.
    void SetTime(float time, bool takesNodeAlong);

    // Advances both tracks by one frame. True if the current track has moved. Does nothing while physics moves the
    // node's object. Hot path.
    bool Update();
    // The transform that an absolute track applies inside the local one. Null if there is none.
    const Transform *GetTrackTransform() const { return current_.track && !isRelative_ ? &shown_ : nullptr; }
    // Call after anything but the track has set the local transform.
    void OnNodeMoved() {
        if (isRelative_ && !IsBlending()) SyncOrigin();
    }

    bool isEnabled = true;       // if false, the tracks run but do not move the node
    int32_t sceneListIndex = -1; // written only by the scene's list

private:
    struct Player {
        common::Held<TrackBase> track;
        uint16_t channels = 0;
        bool isRelative = false;

        Transform GetAbsoluteResult() const;
    };

    bool IsBlending() const { return blendRemaining_ > 0; }
    void Start(TrackBase &track, const ISpaceNode::TrackOptions &options);
    void EndBlend();
    void SyncOrigin();
    bool Step();
    bool StepBlend();
    bool Show();
    void ShowAbsoluteBlend(float weight);
    void ShowRelativeBlend(float weight);

    SpaceNode &node_;
    Player current_;
    float blendRemaining_ = 0; // milliseconds
    bool isRelative_ = false;
    // What was last applied to the node: the mix of the absolute tracks, or the complete result of the relative track.
    Transform shown_;

    Transform &local_;
    Player previous_;
    float blendDuration_ = 0;
    Transform previousShown_;
    // Offset between the previous track and the node, if the current track interrupted a blend.
    Transform interruptedOffset_;
};

} // namespace kivo::world
