#include "engine/world/model/MeshMotion.h"

#include "engine/world/model/MeshSegment.h"
#include "engine/world/model/Model.h"
#include "engine/world/track/TrackData.h"
#include "engine/world/track/TrackFactory.h"
#include "engine/world/track/TrackSampled.h"

namespace kivo::world {

using math3d::Vector3;

namespace {

constexpr auto kShortestLength = float(utils::PlayClock::kShortestRange);

TrackPtr MakeTrack(TrackData &data) {
    common::Held<TrackSampled> track = TrackFactory::Instance().CreateSampledTrack();
    track->BindSegment(data);
    track->Play();
    return track;
}

} // namespace

std::unique_ptr<MeshMotion> MeshMotion::Make(const Model &model) {
    MeshMotion motion;
    for (uint32_t i = 0; const SocketData *socket = model.GetSocket(i); ++i)
        if (socket->track) motion.sockets_.push_back({i, socket->syncToMorph, MakeTrack(*socket->track)});

    // A skeleton alone moves the vertices of its meshes.
    if (const MeshData &data = model.GetSegment(0)->GetMeshData(); !data.IsSkeletal() && data.IsAnimated()) {
        const MeshFile &file = data.GetMeshFile();
        if (file.vertices.frameCount > 1 && file.keyTimes)
            motion.frames_.SetLength(std::max(float(file.keyTimes->GetLength()), kShortestLength));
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

bool MeshMotion::Update(MeshSegment &segment) {
    frames_.Update();
    tracks_.Update();
    const bool hasFrames = GetClock(AnimType::Morph);
    for (const auto &[socket, followsFrames, track] : sockets_) {
        if (followsFrames && hasFrames)
            track->SetTime(float(frames_.GetPosition()));
        else
            TrackBase::Of(track.get())->Update();
    }
    if (!hasFrames && subMeshTracks_.empty()) return false;
    if (shownFrameTime_ == frames_.GetPosition() && shownTrackTime_ == tracks_.GetPosition()) return false;
    shownFrameTime_ = frames_.GetPosition();
    shownTrackTime_ = tracks_.GetPosition();
    ShowFrame(segment);
    ApplyTracks(segment);
    return true;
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

void MeshMotion::ApplyTracks(MeshSegment &segment) const {
    DeformedVertices &vertices = *segment.GetOwnVertices();
    for (size_t subMesh = 0; subMesh < subMeshTracks_.size(); ++subMesh) {
        math3d::Matrix matrix;
        subMeshTracks_[subMesh]->SetTime(float(tracks_.GetPosition()));
        if (!subMeshTracks_[subMesh]->GetMatrix(matrix)) continue;
        // Normals go by the transpose of the inverse, which keeps them upright under an uneven scale.
        math3d::Matrix inverse = matrix;
        inverse.Inverse();
        const SubMeshRange &range = segment.GetMeshData().GetVertexData().ranges[subMesh];
        for (uint32_t i = range.firstVertex; i < range.firstVertex + range.vertexCount; ++i) {
            math3d::TransformPointAffine(vertices.positions[i], matrix);
            Vector3 &n = vertices.normals[i];
            n = Vector3{n.Dot(inverse.GetRow(0)), n.Dot(inverse.GetRow(1)), n.Dot(inverse.GetRow(2))}.Normalized();
        }
    }
}

} // namespace kivo::world
