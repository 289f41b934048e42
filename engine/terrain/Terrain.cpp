/*
 * Runs the terrain of one scene by joining its file, its stream of chunks and the style of their
 * drawing. The constructor registers with the scene, Load reads the file and opens the stream, and
 * Release takes all of this back. Update takes in finished loads, and chooses levels of detail
 * again when the chunks or the eye have changed. Queries find the active chunks concerned and ask
 * those in their own space. Settings are written to the style, after which the active chunks are
 * restyled.
 */
#include "engine/terrain/Terrain.h"

#include "engine/common/Hash.h"
#include "engine/common/Truncate.h"
#include "engine/game/ResourceFiles.h"
#include "engine/math3d/Components.h"
#include "engine/math3d/RayTests.h"
#include "engine/render/resource/RealTexture.h"
#include "engine/terrain/TerrainSystem.h"
#include "engine/world/IWorld.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/scenefile/ISceneFiles.h"

namespace kivo::terrain {

using common::g_interfaces;
using math3d::Vector2;
using math3d::Vector3;

namespace {

// An empty range starts as the chunk itself, so the first call gives a range of one chunk. Columns
// 2 to 2 widened by column 5 become 2 to 5.
void Widen(std::optional<ChunkRange> &range, ChunkId chunk) {
    const auto [left, right, near, far] = range.value_or(ChunkRange{chunk.column, chunk.column, chunk.row, chunk.row});
    range = {std::min(left, chunk.column), std::max(right, chunk.column), std::min(near, chunk.row),
             std::max(far, chunk.row)};
}

struct Ground final : ITerrain::IGround {
    void AABBCast(const AABB &box, ITerrain::IntersectCallback &callback) const override {
        for (const auto &[field, middle] : fields) field->AABBCast(box, middle, callback);
    }

    // Shares the ownership of the height fields, so they outlive their chunks and the terrain. The
    // vector is the center of the chunk in the space of the snapshot.
    std::vector<std::pair<std::shared_ptr<const HeightField>, Vector3>> fields;
};

// Searches start at 1, the end of the segment, so a result of 1 means that nothing was hit. Then
// `t` stays untouched.
bool Answer(float hit, float *t) {
    if (hit < 1 && t) *t = hit;
    return hit < 1;
}

} // namespace

// --- Life cycle

Terrain::Terrain(world::IScene &scene, uint32_t waterKind) : scene_(scene) {
    style_->settings.waterKind = waterKind;
    style_->settings.hasShadows = g_interfaces.world->IsShadowMapShaderEnabled();
    scene.RegisterObjectMgr(this);
    scene.SetTerrain(this);
}

Terrain::~Terrain() = default;

bool Terrain::Read(const std::string &path, TerrainFile &file, TerrainStyle &style) {
    const std::string name = path + ".ter";
    const game::FilePtr bytes = g_interfaces.resFileSystem->Open(name);
    const char *error = bytes ? file.Read(game::GetBytes(*bytes)) : "file not found";
    // The style is built from the file, so it is only tried after the file was read. The first
    // error is the one that is logged.
    if (!error) error = style.Init(file, path);
    if (error) common::LogError("Unable to load the terrain %s: %s", name.c_str(), error);
    return !error;
}

bool Terrain::Load(const std::string &path) {
    // Reading into a local keeps `file_` as it was if the file or the style turns out to be
    // invalid.
    TerrainFile file;
    const bool isRead = Read(path, file, *style_);
    if (isRead) {
        file_ = std::move(file);
        stream_.Open(path, style_);
        // Levels end at multiples of four chunks: with chunks of 32 units, at 128, 256, 384 and so
        // on. Viewer 0 starts with the first of these as its distance.
        for (size_t level = 0; level < kLevelCount; ++level)
            lodEnds_[level] = float(level + 1) * 4 * file_.GetChunkSize();
        SetViewerDistance(0, lodEnds_[0]);
    }
    // Also done after a failure, because the scene then keeps this terrain, without chunks.
    scene_.GetFiles().SetStreamedTerrain(&streamed_);
    return isRead;
}

void Terrain::Release() {
    // The script link goes first, so that no wrapper leads to a dying terrain. The chunks are
    // unloaded while the terrain is still registered as their manager. Nothing may touch a member
    // after the last line.
    link_.Detach();
    TerrainSystem::Instance().Remove(*this);
    stream_.UnloadAll();
    scene_.GetFiles().SetStreamedTerrain(nullptr);
    scene_.UnregisterObjectMgr(this);
    scene_.SetTerrain(nullptr);
    delete this;
}

// --- Chunks

world::ISpaceObject *Terrain::FindObject(const char *name) const {
    // Compares hashes instead of texts, and hashes the name of each chunk it passes, so the cost
    // grows with the number of active chunks.
    const auto found = std::ranges::find(stream_.GetActive(), common::HashString(name), [](const ChunkLod *chunk) {
        return common::HashString(chunk->GetName().c_str());
    });
    return found == stream_.GetActive().end() ? nullptr : *found;
}

bool Terrain::AddObject(world::ISpaceObject *object) {
    return ChunkLod::Of(object) && stream_.OnEnter(*ChunkLod::Of(object));
}

bool Terrain::RemoveObject(world::ISpaceObject *object) {
    return ChunkLod::Of(object) && stream_.OnLeave(*ChunkLod::Of(object));
}

void Terrain::Update() {
    // The exchange stores the new state and compares the old one, so the chunks are only restyled
    // when the switch flips.
    if (const bool hasShadows = g_interfaces.world->IsShadowMapShaderEnabled();
        std::exchange(style_->settings.hasShadows, hasShadows) != hasShadows)
        Restyle();
    // OnChunksChanged updates the levels itself, whether the eye has moved or not, so SelectLevels
    // is only needed otherwise.
    if (stream_.CompleteLoads())
        OnChunksChanged();
    else
        SelectLevels();
}

void Terrain::SelectLevels() {
    // A resting camera costs only this comparison. Gaining or losing the camera also counts as a
    // change.
    if (GetEye() != eye_) UpdateAllLevels();
}

void Terrain::OnChunksChanged() {
    UpdateAllLevels();
    scene_.GetFiles().RefreshChunkModels();
}

std::optional<Vector3> Terrain::GetEye() const {
    const world::ICamera *camera = scene_.GetActiveCamera();
    return camera ? std::optional(camera->GetSpaceNode()->GetWorldPosition()) : std::nullopt;
}

void Terrain::UpdateAllLevels() {
    // The assignment is meant: it remembers the eye for SelectLevels. Without a camera the chunks
    // keep their levels, but their borders are still matched below, since the set of chunks may
    // have changed.
    if ((eye_ = GetEye()))
        for (ChunkLod *chunk : stream_.GetActive()) chunk->UpdateLod(*eye_, std::span(lodEnds_).first(kLevelCount));
    // Needs a second pass, because a border depends on the levels of both chunks, which must all
    // be final. For chunk (3, 5), border 0 gets chunk (3, 4) and border 1 gets chunk (4, 5), or
    // null if that is not active.
    for (ChunkLod *chunk : stream_.GetActive())
        for (size_t border = 0; const auto [column, row] : Resolutions::kNeighbours)
            chunk->MatchNeighbour(border++,
                                  stream_.FindActive({chunk->GetId().column + column, chunk->GetId().row + row}));
}

// --- The grid

ChunkId Terrain::InWhichChunk(const Vector2 &position) const {
    const Vector3 &origin = stream_.GetOrigin();
    const auto number = [&](float coordinate) {
        // Adds a half because chunks are centered on their position. With a size of 32, an offset
        // of 20 gives floor(0.625 + 0.5) = 1, and -16 still belongs to chunk 0. Floor, unlike a
        // plain conversion, also rounds down below zero.
        return common::Truncate<int32_t>(std::floor(coordinate / file_.GetChunkSize() + 0.5f));
    };
    return {number(position.x - origin.x), number(position.y - origin.z)};
}

std::optional<ChunkId> Terrain::FindCell(const Vector2 &position) const {
    // The limit of 1e8 chunks keeps the numbers far below the 2.1e9 that an int32_t can hold. The
    // negated test also refuses coordinates that are not numbers, and refuses everything if the
    // size is 0, before InWhichChunk divides by it.
    const float farthest = 1e8f * file_.GetChunkSize();
    if (!(std::abs(position.x) < farthest && std::abs(position.y) < farthest)) return {};
    return InWhichChunk(position);
}

std::optional<ChunkRange> Terrain::GetRange() const {
    std::optional<ChunkRange> range;
    const ChunkRange grid = file_.GetGridRange();
    // The grid's rectangle can have gaps and empty edges, so each chunk in it is tested.
    for (int row = grid.rowBegin; row <= grid.rowEnd; ++row)
        for (int column = grid.columnBegin; column <= grid.columnEnd; ++column)
            if (file_.IsPresent({column, row})) Widen(range, {column, row});
    return range;
}

std::optional<ChunkRange> Terrain::GetViewRange() const {
    std::optional<ChunkRange> range;
    for (const ChunkLod *chunk : stream_.GetActive()) Widen(range, chunk->GetId());
    return range;
}

// --- Queries

bool Terrain::GetHeight(const Vector2 &position, float *height, Vector3 *normal, uint32_t *userData) const {
    const ChunkLod *chunk = stream_.FindActiveAt(position);
    if (!chunk) return false;
    const HeightField &ground = *chunk->GetData().ground;
    const Vector3 &middle = chunk->GetMiddle();
    HeightField::Spot spot;
    if (!ground.Locate(position.x - middle.x, position.y - middle.z, spot)) return false;
    // The normal is written here, after the last test that can fail, so a failed call leaves all
    // outputs alone.
    const float found = middle.y + ground.GetHeight(spot, normal);
    if (height) *height = found;
    // The cell is used as a vertex: the mask is that of its corner with the lowest column and row,
    // not a blend of the four.
    if (userData) *userData = ground.GetMask(spot.cell);
    return true;
}

// `spot` may only be used if the result is not null.
const ChunkLod *Terrain::Locate(const Vector2 &position, HeightField::Spot &spot) const {
    const ChunkLod *chunk = stream_.FindActiveAt(position);
    return chunk && chunk->Locate(position.x, position.y, spot) ? chunk : nullptr;
}

bool Terrain::GetWaterHeight(const Vector2 &position, float *height) const {
    HeightField::Spot spot;
    const ChunkLod *chunk = Locate(position, spot);
    // IsWater must come first, because `water` is only read for a cell that has some.
    if (!chunk || !chunk->GetData().IsWater(spot.cell)) return false;
    if (height) *height = chunk->GetMiddle().y + chunk->GetData().water->height;
    return true;
}

bool Terrain::HitByRay(const math3d::Line3 &segment, float *t) const {
    // A ray that is not a number would hit every box.
    if (!std::isfinite(segment.start.Dot(segment.vector))) return false;
    const math3d::BoxProbe probe(segment);
    // The nearest hit so far. It only shrinks, and so also shortens the part of the segment that
    // later boxes are tested against.
    float hit = 1;
    const Vector3 end = segment.start + segment.vector, low = Min(segment.start, end), high = Max(segment.start, end);
    for (const ChunkLod *chunk : stream_.GetActive()) {
        const AABB &box = chunk->GetWorldBox();
        // Most chunks fail the first test, which is the cheaper.
        if ((box.min.x > high.x) | (box.max.x < low.x) | (box.min.z > high.z) | (box.max.z < low.z)) continue;
        // HitByRay returns `hit` itself if the chunk has nothing nearer, so the order of the
        // chunks does not matter. After a hit at 0.6, a chunk is only searched if its box is met
        // before 0.6.
        if (probe.Meets(box.min, box.max, hit)) hit = chunk->HitByRay(segment, hit);
    }
    return Answer(hit, t);
}

bool Terrain::HitWaterByRay(const math3d::Line3 &segment, float *t) const {
    float hit = 1;
    for (const ChunkLod *chunk : stream_.GetActive()) hit = chunk->HitWaterByRay(segment, hit);
    return Answer(hit, t);
}

const char *Terrain::PickTexture(const math3d::Line3 &segment, bool *belowWater) const {
    float t;
    if (!HitByRay(segment, &t)) {
        // Without ground, the flag tells whether the segment meets water at all. With ground, it
        // tells whether the point of the hit is under water.
        if (belowWater) *belowWater = HitWaterByRay(segment, nullptr);
        return nullptr;
    }
    const Vector3 point = segment.start + segment.vector * t;
    HeightField::Spot spot;
    const ChunkLod *chunk = Locate({point.x, point.z}, spot);
    if (belowWater) *belowWater = false;
    // Rounding can move the point of a hit just off the active chunks, so finding the ground does
    // not guarantee a chunk here.
    if (!chunk) return nullptr;
    const ChunkData &data = chunk->GetData();
    // The water's height is relative to the chunk, so the point is made relative too. With the
    // chunk at 100, water at 5 and a point at 103, 5 > 3 means below water.
    if (belowWater && data.IsWater(spot.cell))
        *belowWater = data.water->height > point.y - chunk->GetSpaceNode()->GetWorldPosition().y;
    const NamedTexture &layer = data.layerColors[size_t(data.PickLayer(spot))];
    return layer.texture ? layer.texture->GetName() : nullptr;
}

std::unique_ptr<const ITerrain::IGround> Terrain::TakeGround(const Vector3 &origin) const {
    auto ground = std::make_unique<Ground>();
    // Subtracts the two origins first, because they may be large and close together. If both are
    // at 1,000,000 the difference is exactly 0, and the chunk's own offset is added without loss.
    const Vector3 displacement = stream_.GetOrigin() - origin;
    for (const ChunkLod *chunk : stream_.GetActive())
        ground->fields.emplace_back(chunk->GetData().ground, displacement + chunk->GetHome());
    return ground;
}

std::span<const float> Terrain::GetChunkHeights(ChunkId chunk) const {
    const ChunkLod *active = stream_.FindActive(chunk);
    // The span points into the chunk's height field, so it must not be kept after the chunk is
    // unloaded.
    return active ? active->GetData().ground->GetHeights() : std::span<const float>();
}

// --- Viewers

void Terrain::MoveViewer(ChunkStream::Viewer &viewer, std::optional<ChunkId> cell, float distance) {
    // The stream tells whether the active chunks changed; if not, the levels and the scene's
    // models stay as they are.
    if (stream_.MoveViewer(viewer, cell, distance)) OnChunksChanged();
}

bool Terrain::RemoveViewer(int id) {
    ChunkStream::Viewer *viewer = stream_.FindViewer(id);
    if (!viewer) return false;
    stream_.RemoveViewer(*viewer);
    OnChunksChanged();
    return true;
}

void Terrain::SetViewerPosition(int id, const Vector2 &position) {
    // A position that FindCell refuses leaves the viewer without a cell. The distance is kept.
    if (ChunkStream::Viewer *viewer = stream_.FindViewer(id)) MoveViewer(*viewer, FindCell(position), viewer->distance);
}

bool Terrain::SetViewerDistance(int id, float distance) {
    ChunkStream::Viewer *viewer = stream_.FindViewer(id);
    if (viewer) MoveViewer(*viewer, viewer->cell, distance);
    return viewer;
}

float Terrain::GetViewerDistance(int id) const {
    // FindViewer is not const, but the viewer is only read here.
    const ChunkStream::Viewer *viewer = const_cast<ChunkStream &>(stream_).FindViewer(id);
    return viewer ? viewer->distance : 0;
}

void Terrain::Streamed::MoveViewer(uint32_t id, const Vector3 &position, float range) {
    // Sets position and distance in one step, so the stream has to work out the chunks only once.
    if (ChunkStream::Viewer *viewer = terrain_.stream_.FindViewer(int(id)))
        terrain_.MoveViewer(*viewer, terrain_.FindCell({position.x, position.z}), range);
}

std::optional<AABB> Terrain::Streamed::GetChunkBox(int32_t x, int32_t z) const {
    const ChunkLod *chunk = terrain_.stream_.FindActive({x, z});
    return chunk ? std::optional(chunk->GetSpaceNode()->GetBounding(world::BoundsSpace::World)) : std::nullopt;
}

void Terrain::Streamed::Refresh() {
    // The old chunks must go before the new requests, so that they are read again instead of being
    // found still loaded.
    terrain_.stream_.UnloadAll();
    terrain_.stream_.RequestChunksAgain();
    terrain_.OnChunksChanged();
}

// --- Settings

void Terrain::Restyle() { std::ranges::for_each(stream_.GetActive(), &ChunkLod::Restyle); }

void Terrain::SetVisible(bool visible) {
    style_->settings.isVisible = visible;
    Restyle();
}

void Terrain::SetMacros(std::span<const world::SceneMacro> macros) {
    std::vector<world::SceneMacro> &own = style_->settings.macros;
    for (const world::SceneMacro &macro : macros) {
        // Searches the list as it grows, so of two given macros with the same name the last one
        // wins. A stored A=1 with the given A=2 and B=3 becomes A=2 and B=3.
        const auto known = std::ranges::find(own, macro.name, &world::SceneMacro::name);
        (known == own.end() ? own.emplace_back() : *known) = macro;
    }
    Restyle();
}

void Terrain::SetTexture(int slot, const char *path) {
    // A negative slot becomes a huge number in the conversion, so one comparison covers both ends.
    if (size_t(slot) >= style_->settings.textures.size()) return;
    style_->settings.textures[size_t(slot)] = render::LoadRealTexture(path);
    Restyle();
}

void Terrain::SetWaterTechnique(uint32_t kind) {
    style_->settings.waterKind = kind;
    Restyle();
}

void Terrain::SetLodDistance(uint32_t level, float distance) {
    if (level < lodEnds_.size()) lodEnds_[level] = distance;
    // Calls this directly, because SelectLevels would do nothing while the eye rests. Only the
    // first kLevelCount distances take part in the choice of levels.
    UpdateAllLevels();
}

} // namespace kivo::terrain
