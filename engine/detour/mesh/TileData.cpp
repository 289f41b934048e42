#include "engine/detour/mesh/TileData.h"

#include "engine/common/ByteReader.h"
#include "engine/common/ByteWriter.h"
#include "engine/common/log/LogPrint.h"
#include "engine/math3d/Components.h"

#include <climits>

namespace kivo::detour {

using common::LogError;

namespace {

// The arrays that follow the header, in this order. All sizes are multiples of four, so there is no padding between
// them.
struct Layout {
    dtMeshHeader &header;
    std::span<Vector3> vertices;
    std::span<dtPoly> polys; // those of the ground, then one for each off-mesh connection
    std::span<dtLink> links; // only reserved space: the mesh writes all links itself
    std::span<dtPolyDetail> details;
    std::span<Vector3> detailVertices;
    std::span<std::array<uint8_t, 4>> triangles; // three corners, and two bits for each edge
    std::span<dtBVNode> nodes;
    std::span<dtOffMeshConnection> connections;
    bool fits = true;

    // There must be enough bytes for a header.
    explicit Layout(std::span<uint8_t> bytes) : header(*reinterpret_cast<dtMeshHeader *>(bytes.data())) {
        bytes = bytes.subspan(sizeof header);
        const auto take = [&]<class T>(std::span<T> &array, int count) {
            fits = fits && count >= 0 && size_t(count) <= bytes.size() / sizeof(T);
            if (!fits) return;
            array = {reinterpret_cast<T *>(bytes.data()), size_t(count)};
            bytes = bytes.subspan(array.size_bytes());
        };
        take(vertices, header.vertCount);
        take(polys, header.polyCount);
        take(links, header.maxLinkCount);
        take(details, header.detailMeshCount);
        take(detailVertices, header.detailVertCount);
        take(triangles, header.detailTriCount);
        take(nodes, header.bvNodeCount);
        take(connections, header.offMeshConCount);
    }

    size_t GetGroundCount() const { return size_t(header.offMeshBase); }
};

bool AreWithinLimits(std::span<const Vector3> positions) {
    // No early return, so that the compiler can check several positions at once.
    int unsound = 0;
    for (const Vector3 &position : positions)
        unsound |= !IsWithinLimits(position.x) | !IsWithinLimits(position.y) | !IsWithinLimits(position.z);
    return !unsound;
}

bool IsHeaderValid(const Layout &tile) {
    const dtMeshHeader &header = tile.header;
    const auto isCell = [](int number) { return number >= -Cell::kMaxCoordinate && number <= Cell::kMaxCoordinate; };
    return tile.fits && !tile.links.empty() && isCell(header.x) && isCell(header.y) && header.offMeshBase > 0 &&
           tile.GetGroundCount() + tile.connections.size() == tile.polys.size() &&
           tile.details.size() >= tile.GetGroundCount() && IsWithinLimits(ToVector(header.bmin)) &&
           IsWithinLimits(ToVector(header.bmax)) && IsWithinLimits(header.walkableClimb) &&
           IsWithinLimits(header.bvQuantFactor);
}

bool IsPolyValid(const Layout &tile, const dtPoly &poly) {
    if (poly.getType() != DT_POLYTYPE_GROUND || poly.vertCount < 3 || poly.vertCount > DT_VERTS_PER_POLYGON)
        return false;
    for (int corner = 0; corner < poly.vertCount; ++corner) {
        const uint16_t neighbour = poly.neis[corner]; // counted from 1
        if (poly.verts[corner] >= tile.vertices.size() ||
            (!(neighbour & DT_EXT_LINK) && neighbour > tile.GetGroundCount()))
            return false;
    }
    return true;
}

bool IsDetailSound(const Layout &tile, const dtPoly &poly, const dtPolyDetail &detail) {
    constexpr uint8_t kOnRim = DT_DETAIL_EDGE_BOUNDARY * 0b010101;
    if (size_t(detail.vertBase) + detail.vertCount > tile.detailVertices.size() ||
        size_t(detail.triBase) + detail.triCount > tile.triangles.size())
        return false;
    uint8_t highest = 0, edges = 0;
    for (const auto &[a, b, c, flags] : tile.triangles.subspan(detail.triBase, detail.triCount))
        highest = std::max({highest, a, b, c}), edges |= flags;
    // To find the nearest point from outside, the library searches the edges on the boundary, and it has to find one.
    return highest < poly.vertCount + detail.vertCount && (edges & kOnRim);
}

bool IsConnectionValid(const Layout &tile, size_t index) {
    const dtOffMeshConnection &connection = tile.connections[index];
    const dtPoly &poly = tile.polys[tile.GetGroundCount() + index];
    return connection.poly == tile.GetGroundCount() + index && poly.getType() == DT_POLYTYPE_OFFMESH_CONNECTION &&
           poly.vertCount == 2 && std::max(poly.verts[0], poly.verts[1]) < tile.vertices.size() && !poly.neis[0] &&
           !poly.neis[1] && IsWithinLimits(ToVector(connection.pos)) && IsWithinLimits(ToVector(connection.pos + 3)) &&
           IsWithinLimits(connection.rad);
}

bool IsTileValid(const Layout &tile) {
    if (!IsHeaderValid(tile) || !AreWithinLimits(tile.vertices) || !AreWithinLimits(tile.detailVertices)) return false;
    const std::span ground = tile.polys.first(tile.GetGroundCount());
    for (size_t i = 0; i < ground.size(); ++i)
        if (!IsPolyValid(tile, ground[i]) || !IsDetailSound(tile, ground[i], tile.details[i])) return false;
    for (size_t i = 0; i < tile.connections.size(); ++i)
        if (!IsConnectionValid(tile, i)) return false;
    // `i` is the index of a polygon, or if it is negative, the number of nodes in the subtree.
    return std::ranges::all_of(tile.nodes, [&](const dtBVNode &node) {
        return node.i < int(ground.size()) && node.i >= -int(tile.nodes.size());
    });
}

// Marks the nodes after the tree as unused. The library leaves a node of zeros there, which queries would take for
// polygon 0 in the tile's smallest corner.
void MarkUnusedNodes(std::span<dtBVNode> nodes) {
    for (size_t i = nodes.empty() ? 0 : size_t(std::max(-nodes[0].i, 1)); i < nodes.size(); ++i) nodes[i].i = -1;
}

} // namespace

std::optional<TileData> TileData::Check(std::span<const uint8_t> bytes, const std::string &source) {
    const auto refuse = [&] { return LogError("detour tile is damaged, %s", source.c_str()), std::nullopt; };
    if (bytes.size() < sizeof(dtMeshHeader) || bytes.size() > INT_MAX) return refuse();
    TileData tile;
    tile.size_ = int(bytes.size());
    tile.bytes_.reset(static_cast<uint8_t *>(dtAlloc(bytes.size(), DT_ALLOC_PERM)));
    if (!tile.bytes_) return LogError("tile allocate error, size:%d", tile.size_), std::nullopt;
    std::memcpy(tile.bytes_.get(), bytes.data(), bytes.size());
    if (tile.GetHeader().magic != DT_NAVMESH_MAGIC) return refuse();
    if (tile.GetHeader().version != DT_NAVMESH_VERSION)
        return LogError("detour version error, please update .nav file, %s", source.c_str()), std::nullopt;

    const Layout layout({tile.bytes_.get(), bytes.size()});
    if (!IsTileValid(layout)) return refuse();
    MarkUnusedNodes(layout.nodes);
    Vector3 min = layout.vertices[0], max = min;
    for (const Vector3 &vertex : layout.vertices) min = Min(min, vertex), max = Max(max, vertex);
    tile.min_ = min, tile.max_ = max;
    return tile;
}

std::optional<TileData> TileData::FromFile(std::span<const uint8_t> bytes, const std::string &path) {
    common::ByteReader in(bytes);
    const auto reference = in.Read<int32_t>(), size = in.Read<int32_t>();
    const std::span<const uint8_t> tile = in.ReadBytes(uint32_t(size));
    if (reference != 0 && !tile.empty()) return Check(tile, path);
    LogError("tile file error, ref:%d, size:%d", reference, size);
    return {};
}

std::string TileData::ToFile(const dtMeshTile &tile) {
    common::ByteWriter out;
    out.Write<uint32_t>(~0u);
    out.Write<int32_t>(tile.dataSize);
    out.WriteBytes(tile.data, size_t(tile.dataSize));
    return out.Take();
}

void TileData::Shift(Cell cells, const Vector3 &offset) {
    if (cells == Cell()) return;
    const Layout tile({bytes_.get(), size_t(size_)});
    tile.header.x += cells.x, tile.header.y += cells.y;
    for (const std::span<Vector3> positions : {tile.vertices, tile.detailVertices})
        for (Vector3 &position : positions) position += offset;
    const auto move = [&](float *xyz) { xyz[0] += offset.x, xyz[1] += offset.y, xyz[2] += offset.z; };
    move(tile.header.bmin), move(tile.header.bmax);
    for (dtOffMeshConnection &connection : tile.connections) move(connection.pos), move(connection.pos + 3);
    min_ += offset, max_ += offset;
}

dtTileRef TileData::MoveInto(dtNavMesh &mesh, dtTileRef wanted) {
    // A reference only has enough bits for this many polygons. A reference with a salt of 0 could be null, so it is not
    // used.
    if (unsigned(GetHeader().polyCount - 1) > mesh.decodePolyIdPoly(~0u)) return 0;
    if (mesh.decodePolyIdSalt(wanted) == 0) wanted = 0;
    dtTileRef added = 0;
    if (dtStatusFailed(mesh.addTile(bytes_.get(), size_, DT_TILE_FREE_DATA, wanted, &added))) return 0;
    bytes_.release();
    return added;
}

std::string GetTileFileName(Cell cell, int layer) {
    return std::to_string(cell.x) + '_' + std::to_string(cell.y) + '_' + std::to_string(layer) + ".tile";
}

} // namespace kivo::detour
