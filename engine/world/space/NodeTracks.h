#pragma once

#include "engine/world/space/ISpaceNode.h"
#include "engine/world/track/TrackBase.h"

namespace kivo::world {

class SpaceNode;

// The track that drives a node, and the one before it while that is blended out.
//
// An absolute track moves the node inside its local placement, which it leaves alone; the node shows the result of the
// frame before. A relative one has had its offset set to where it found the node, and writes the local placement
// itself, with each step at once: the track's time and that placement are all that there is to know about a character
// that walks.
class NodeTracks {
public:
    // `local` is the node's.
    NodeTracks(SpaceNode &node, Transform &local) : node_(node), local_(local) {}

    bool Attach(ITrack *track, const ISpaceNode::TrackOptions &options);
    // Lets go of both.
    void Clear();
    ITrack *GetCurrent() const { return current_.track.get(); }
    // Of the current track, whose blend it ends. A relative one goes on from where the node stands, or takes it along
    // to where its way leads by then.
    void SetTime(float time, bool takesNodeAlong);

    // One frame. True when the track has moved. Both rest while physics moves the node's object. Hot.
    bool Update();
    // The placement inside the local one; null for none.
    const Transform *GetTrackTransform() const { return current_.track && !isRelative_ ? &shown_ : nullptr; }
    // Somebody else has set the local placement.
    void OnNodeMoved() {
        if (isRelative_ && !IsBlending()) SyncOrigin();
    }

    bool isEnabled = true;       // off: the tracks run, but the node stays
    int32_t sceneListIndex = -1; // the scene's list alone writes it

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
    // What the node has taken last: all that it shows of absolute tracks, or the current relative track's whole result.
    Transform shown_;

    Transform &local_;
    Player previous_;
    float blendDuration_ = 0;
    Transform previousShown_;
    Transform leftOfBlend_; // how far the node still was from the previous track when the current one came
};

} // namespace kivo::world
