#pragma once

#include "engine/utils/curves/PlayClock.h"
#include "engine/world/track/ITrack.h"

#include <vector>

namespace kivo::world {

class MeshData;
class MeshSegment;

// Scripts use these values.
enum class AnimType : int { Skeletal = 1, Morph = 2, Track = 4, Sequence = 8 };

// The animations of one mesh that need no bones: vertex frames, and tracks for sub-meshes and sockets. All of them play
// from the start. Owned by a MeshSegment. Main thread only.
class MeshMotion {
public:
    struct Changes {
        bool vertices = false;
        bool mirroring = false; // a sub-mesh has changed between mirrored and not mirrored

        void operator|=(Changes other) { vertices |= other.vertices, mirroring |= other.mirroring; }
    };

    // Returns null if the mesh has no such animations. `data` must outlive the result.
    static std::unique_ptr<MeshMotion> Make(MeshData &data);

    // Returns null if the mesh has no animation of this type. Changes take effect in the next update.
    utils::PlayClock *GetClock(AnimType type);
    // `socket` is an index within this mesh. Returns null if the socket has no track.
    const ITrack *GetSocketTrack(uint32_t socket) const;
    bool MovesSockets() const { return !sockets_.empty(); }
    // Advances by one frame.
    Changes Update(MeshSegment &segment);

private:
    struct SocketTrack {
        uint32_t socket;
        bool followsFrames;
        TrackPtr track;
    };

    void ShowFrame(MeshSegment &segment) const;
    // Returns true if a sub-mesh has changed between mirrored and not mirrored.
    bool ApplyTracks(MeshSegment &segment) const;

    utils::PlayClock frames_, tracks_;
    double shownFrameTime_ = -1, shownTrackTime_ = -1;
    std::vector<TrackPtr> subMeshTracks_;
    std::vector<SocketTrack> sockets_;
};

} // namespace kivo::world
