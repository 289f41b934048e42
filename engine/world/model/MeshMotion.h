#pragma once

#include "engine/utils/curves/PlayClock.h"
#include "engine/world/track/ITrack.h"

#include <vector>

namespace kivo::world {

class MeshData;
class MeshSegment;

// Scripts know the numbers.
enum class AnimType : int { Skeletal = 1, Morph = 2, Track = 4, Sequence = 8 };

// What moves of one mesh of a model without the help of bones: its vertex frames, and the tracks of its sub-meshes and
// of its sockets. All of them play from the start. Its segment owns it. Main thread only.
class MeshMotion {
public:
    struct Changes {
        bool vertices = false;
        bool mirroring = false; // of a sub-mesh

        void operator|=(Changes other) { vertices |= other.vertices, mirroring |= other.mirroring; }
    };

    // Null when it has none of them. The data outlives it.
    static std::unique_ptr<MeshMotion> Make(MeshData &data);

    // Null for a type that it does not have. Whatever is done to it shows in the next update.
    utils::PlayClock *GetClock(AnimType type);
    // By the mesh's own number. Null for a socket without a track.
    const ITrack *GetSocketTrack(uint32_t socket) const;
    bool MovesSockets() const { return !sockets_.empty(); }
    // One frame.
    Changes Update(MeshSegment &segment);

private:
    struct SocketTrack {
        uint32_t socket;
        bool followsFrames;
        TrackPtr track;
    };

    void ShowFrame(MeshSegment &segment) const;
    // True when a sub-mesh has begun or ceased to be mirrored.
    bool ApplyTracks(MeshSegment &segment) const;

    utils::PlayClock frames_, tracks_;
    double shownFrameTime_ = -1, shownTrackTime_ = -1;
    std::vector<TrackPtr> subMeshTracks_;
    std::vector<SocketTrack> sockets_;
};

} // namespace kivo::world
