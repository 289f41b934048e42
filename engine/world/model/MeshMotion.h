#pragma once

#include "engine/utils/curves/PlayClock.h"
#include "engine/world/track/ITrack.h"

#include <vector>

namespace kivo::world {

class MeshSegment;
class Model;

// Scripts know the numbers.
enum class AnimType : int { Skeletal = 1, Morph = 2, Track = 4, Sequence = 8 };

// What moves of a model without bones: the vertex frames and the sub-meshes' tracks of its first mesh, and the tracks
// of its sockets. All of them play from the start. Main thread only.
class MeshMotion {
public:
    // Null when it has none of them. It is made anew whenever the model's meshes change.
    static std::unique_ptr<MeshMotion> Make(const Model &model);

    // Null for a type that it does not have. Whatever is done to it shows in the next update.
    utils::PlayClock *GetClock(AnimType type);
    // Null for a socket without a track.
    const ITrack *GetSocketTrack(uint32_t socket) const;
    bool MovesSockets() const { return !sockets_.empty(); }
    // One frame. True when the segment's vertices have changed.
    bool Update(MeshSegment &segment);

private:
    struct SocketTrack {
        uint32_t socket;
        bool followsFrames;
        TrackPtr track;
    };

    void ShowFrame(MeshSegment &segment) const;
    void ApplyTracks(MeshSegment &segment) const;

    utils::PlayClock frames_, tracks_;
    double shownFrameTime_ = -1, shownTrackTime_ = -1;
    std::vector<TrackPtr> subMeshTracks_;
    std::vector<SocketTrack> sockets_;
};

} // namespace kivo::world
