#include "engine/world/model/MeshMotion.h"

#include "engine/world/model/MeshSegment.h"
#include "engine/world/track/TrackData.h"
#include "engine/world/track/TrackFactory.h"
#include "engine/world/track/TrackSampled.h"

#include <utility>

namespace kivo::world {

using math3d::Vector3;

namespace {

constexpr auto kMinLength = float(utils::PlayClock::kMinRange);

TrackPtr MakeTrack(TrackData &data) {
    common::Held<TrackSampled> track = TrackFactory::Instance().CreateSampledTrack();
    track->BindSegment(data);
    track->Play();
    return track;
}

// Moves the track to the time of the clock. If the track is shorter and does not loop, it stays at its end.
void Follow(ITrack &track, const utils::PlayClock &clock) {
    const auto time = float(clock.GetPosition());
    track.SetTime(track.IsLoop() ? time : std::min(time, track.GetDuration()));
}

} // namespace

std::unique_ptr<MeshMotion> MeshMotion::Make(MeshData &data) {
    MeshMotion motion;
    for (uint32_t i = 0; const SocketData &socket : data.GetSockets()) {
        if (socket.track) motion.sockets_.push_back({i, socket.syncToMorph, MakeTrack(*socket.track)});
        ++i;
    }

    // If a mesh has a skeleton, only that moves its vertices.
    if (data.GetMeshFile().skeleton.GetBoneCount() == 0 && data.IsAnimated()) {
        const MeshFile &file = data.GetMeshFile();
        if (file.vertices.frameCount > 1 && file.keyTimes)
            motion.frames_.SetLength(std::max(float(file.keyTimes->GetLength()), kMinLength));
        motion.frames_.loop = file.loopsFrames;
        for (const std::shared_ptr<TrackData> &track : file.tracks) {
            motion.subMeshTracks_.push_back(MakeTrack(*track));
            const float length = motion.subMeshTracks_.back()->GetDuration();
            if (length <= motion.tracks_.GetRangeEnd()) continue;
            motion.tracks_.SetLength(length);
            motion.tracks_.loop = track->settings.loop;
        }
    }
    if (motion.sockets_.empty() && motion.subMeshTracks_.empty() && !motion.GetClock(AnimType::Morph)) return nullptr;
    return std::make_unique<MeshMotion>(std::move(motion));
}

utils::PlayClock *MeshMotion::GetClock(AnimType type) {
    utils::PlayClock *clock = type == AnimType::Morph ? &frames_ : type == AnimType::Track ? &tracks_ : nullptr;
    return clock && clock->GetLength() > 0 ? clock : nullptr;
}

const ITrack *MeshMotion::GetSocketTrack(uint32_t socket) const {
    const auto found = std::ranges::find(sockets_, socket, &SocketTrack::socket);
    return found == sockets_.end() ? nullptr : found->track.get();
}

MeshMotion::Changes MeshMotion::Update(MeshSegment &segment) {
    frames_.Update();
    tracks_.Update();
    const bool hasFrames = GetClock(AnimType::Morph);
    for (const auto &[socket, followsFrames, track] : sockets_) {
        if (followsFrames && hasFrames)
            Follow(*track, frames_);
        else
            TrackBase::Of(track.get())->Update();
    }
    if (!hasFrames && subMeshTracks_.empty()) return {};
    if (shownFrameTime_ == frames_.GetPosition() && shownTrackTime_ == tracks_.GetPosition()) return {};
    shownFrameTime_ = frames_.GetPosition();
    shownTrackTime_ = tracks_.GetPosition();
    ShowFrame(segment);
    return {true, ApplyTracks(segment)};
}

void MeshMotion::ShowFrame(MeshSegment &segment) const {
    const MeshFile &file = segment.GetMeshData().GetMeshFile();
    const MeshVertexData &from = file.vertices;
    utils::KeyTimeList::Place place = {};
    if (frames_.GetLength() > 0)
        place = file.keyTimes->Locate(float(frames_.GetPosition() / frames_.GetLength() * file.keyTimes->GetLength()));
    const uint32_t last = from.frameCount - 1, frame = std::min<uint32_t>(place.key, last),
                   next = std::min(frame + 1, last);
    const auto mix = [&](std::span<const Vector3> a, std::span<const Vector3> b, std::vector<Vector3> &out) {
        for (size_t i = 0; i < out.size(); ++i) out[i] = a[i] + (b[i] - a[i]) * place.fraction;
    };
    mix(from.GetPositions(frame), from.GetPositions(next), segment.GetOwnVertices()->positions);
    mix(from.GetNormals(frame), from.GetNormals(next), segment.GetOwnVertices()->normals);
}

bool MeshMotion::ApplyTracks(MeshSegment &segment) const {
    DeformedVertices &vertices = *segment.GetOwnVertices();
    bool hasFlipped = false;
    for (size_t subMesh = 0; subMesh < subMeshTracks_.size(); ++subMesh) {
        Follow(*subMeshTracks_[subMesh], tracks_);
        const Transform &placement = subMeshTracks_[subMesh]->GetTransform();
        bool &isMirrored = segment.GetSubMeshes()[subMesh].isMirrored;
        hasFlipped |= std::exchange(isMirrored, placement.IsMirrored()) != placement.IsMirrored();
        math3d::Matrix matrix;
        placement.ToMatrix(matrix);
        // Normals are transformed by the transposed inverse, so that they stay perpendicular if the scale is not
        // uniform.
        const math3d::Matrix inverse = Inverted(matrix);
        const SubMeshRange &range = segment.GetMeshData().GetVertexData().ranges[subMesh];
        for (uint32_t i = range.firstVertex; i < range.firstVertex + range.vertexCount; ++i) {
            math3d::TransformPointAffine(vertices.positions[i], matrix);
            Vector3 &n = vertices.normals[i];
            n = Vector3{n.Dot(inverse.GetRow(0)), n.Dot(inverse.GetRow(1)), n.Dot(inverse.GetRow(2))}.Normalized();
        }
    }
    return hasFlipped;
}

} // namespace kivo::world
