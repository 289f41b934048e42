/*
 * Lets a node follow a track through a NodeTracks helper that is created on first need. Attaching
 * and detaching both run through AttachToTrack, which then puts the helper into the scene's
 * per-depth lists or takes it out.
 */
#include "engine/world/scene/Scene.h"
#include "engine/world/space/NodeTracks.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

NodeTracks &SpaceNode::GetTracks() {
    if (!tracks_) tracks_ = std::make_unique<NodeTracks>(*this, local_);
    return *tracks_;
}

bool SpaceNode::AttachToTrack(ITrack *track, const TrackOptions &options) {
    // A null track detaches. On a node that never had tracks this fails before GetTracks would
    // create a helper.
    if (isReleased_ || (!track && !tracks_) || !GetTracks().Attach(track, options)) return false;
    ListTracks(track != nullptr);
    return true;
}

TrackPtr SpaceNode::DetachFromTrack(float blendTime) {
    // Fetched before the detach, so that the caller gets the track that was current until now.
    TrackPtr track = common::Hold(GetTrack());
    AttachToTrack(nullptr, {.blendTime = blendTime, .relative = true});
    return track;
}

void SpaceNode::ListTracks(bool isListed) {
    if (!scene_ || !tracks_) return;
    DepthLists<NodeTracks> &lists = scene_->GetTrackedNodes();
    if (isListed && GetTrack())
        lists.Add(*tracks_, depth_, tracks_->sceneListIndex);
    else
        lists.Remove(depth_, tracks_->sceneListIndex);
}

ITrack *SpaceNode::GetTrack() const { return tracks_ ? tracks_->GetCurrent() : nullptr; }
void SpaceNode::SetTrackTime(float time, bool takesNodeAlong) {
    if (GetTrack()) tracks_->SetTime(time, takesNodeAlong);
}
void SpaceNode::SetTrackEnabled(bool enable) { GetTracks().isEnabled = enable; }
bool SpaceNode::IsTrackEnabled() const { return !tracks_ || tracks_->isEnabled; }
bool SpaceNode::UpdateTrack() { return tracks_ && tracks_->Update(); }

} // namespace kivo::world
