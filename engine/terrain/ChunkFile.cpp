/*
 * Parses a chunk's file, a version followed by tagged blocks, into ChunkData. Blocks are mostly
 * stored as read; the Finish functions then combine them into the height field, bounds, triangles,
 * directions, blend picture and water. Errors are not passed up from function to function: Refuse
 * notes the message and fails the shared reader, which ends the loop over the blocks, and Read
 * reports it once. The ground has to be finished before the water, which uses its heights and
 * holes.
 */
#include "engine/terrain/ChunkFile.h"

#include "engine/common/ByteReader.h"
#include "engine/kvimage/SurfaceDataBitmap.h"
#include "engine/math3d/Components.h"
#include "engine/terrain/TerrainFile.h"

namespace kivo::terrain {

using common::ByteReader;
using math3d::Vector3;

namespace {

// Numbers absent both here and in kSkippedBlocks, such as 20, make the file invalid.
enum class Tag : uint32_t {
    Header = 0,
    Layers = 1,
    Vertices = 2,
    Water = 3,
    Effect = 4,
    UserMasks = 5,
    Blend = 7,
    PackedBlend = 8,
    Heights = 9,
    SizedBlend = 10,
    LayerNormals = 12,
    LightMap = 13,
    Reflection = 14,
    LightMapFactors = 15,
    WaterFlow = 19,
};

// Blocks that older editors wrote, and their sizes; 0 for those that begin with their length.
constexpr std::pair<uint32_t, uint32_t> kSkippedBlocks[] = {{6, 0}, {11, 4}, {16, 12}, {17, 16}, {18, 4}, {21, 0}};

// The largest header is 4 bytes of size, 28 of fields, and 64 rows of holes with 8 bytes each: 4 +
// 28 + 512 = 544.
constexpr uint32_t kMaxHeaderSize = 544, kMaxNameLength = 259, kHasColors = 0x40;
constexpr int kMaskSide = 64; // of the maps of holes and of water
constexpr int kDefaultTexels = 4, kMaxBlendSide = 2048;
constexpr float kTangentLength = 10;

class ChunkReader {
public:
    ChunkReader(std::span<const uint8_t> bytes, int dimension, ChunkData &out)
        : in_(bytes), dimension_(dimension), vertexCount_(size_t((dimension + 1) * (dimension + 1))), out_(out) {}

    const char *Read() {
        if (in_.Read<uint32_t>() > TerrainFile::kVersion) Refuse("the version is too new");
        while (in_.Ok() && in_.Remaining() > 0) ReadBlock(in_.Read<Tag>());
        // Without a message, the reader failed by itself, because a block wanted more bytes than
        // were left.
        if (!in_.Ok()) return error_ ? error_ : "the file is truncated";
        if (unitSize_ == 0 || out_.layerCount == 0 || heights_.empty())
            return "the header, layers, or heights are missing";
        FinishGround();
        FinishBlend();
        if (out_.water) FinishWater();
        return nullptr;
    }

private:
    // --- Fields

    // Keeps the first error, because everything after it is read as zeros.
    void Refuse(const char *why) {
        if (in_.Ok()) error_ = why;
        in_.Fail();
    }
    float ReadFinite() {
        const auto number = in_.Read<float>();
        if (!std::isfinite(number)) Refuse("a number is not finite");
        return number;
    }
    // Maps 0 to -1 and 65535 to 1. The braces guarantee that x is read before y and z.
    Vector3 ReadPacked() {
        const auto unpack = [&] { return in_.Read<uint16_t>() * (2.f / 65535) - 1; };
        return {unpack(), unpack(), unpack()};
    }
    // The field takes `length` bytes in the file, but the name ends at its first zero byte, if
    // there is one.
    std::string ReadName(uint32_t length) {
        const std::string_view field = in_.ReadText(length), name = field.substr(0, field.find('\0'));
        if (name.size() > kMaxNameLength) Refuse("a name is too long");
        return std::string(name);
    }
    std::string ReadName() { return ReadName(in_.Read<uint32_t>()); }
    std::vector<uint32_t> ReadWords() {
        std::vector<uint32_t> words(vertexCount_);
        for (uint32_t &word : words) in_.Read(word);
        return words;
    }

    // --- Blocks

    void ReadBlock(Tag tag) {
        switch (tag) {
        case Tag::Header:
            return ReadHeader();
        case Tag::Layers:
            return ReadLayers();
        case Tag::Vertices:
        case Tag::Heights:
            return ReadGround(tag);
        case Tag::Water:
            return ReadWater();
        case Tag::Effect:
            out_.effect = ReadName();
            return;
        case Tag::UserMasks:
            masks_ = ReadWords();
            return;
        case Tag::Blend:
            return ReadBlendMaps(kDefaultTexels, false);
        case Tag::SizedBlend:
            // The size stays in texels_, so a later PackedBlend block uses it as well.
            in_.Read(texels_);
            [[fallthrough]];
        case Tag::PackedBlend:
            return ReadBlendMaps(texels_, true);
        case Tag::LayerNormals:
            return ReadLayerNormals();
        case Tag::LightMap:
            out_.lightMap.path = ReadName();
            out_.lightMapRect = {ReadFinite(), ReadFinite(), ReadFinite(), ReadFinite()};
            return;
        case Tag::Reflection:
            out_.isReflected = in_.Read<uint8_t>();
            return;
        case Tag::LightMapFactors:
            for (float &factor : out_.lightMapFactors) factor = ReadFinite();
            return;
        case Tag::WaterFlow:
            // The flow has no count of its own. It fills the vertices that the water block
            // created, so that block has to come first.
            if (!out_.water) return Refuse("fatal error, water flow without water!");
            for (WaterVertex &vertex : out_.water->vertices) vertex.flow = ReadPacked() * 2;
            return;
        }
        const auto skipped = std::ranges::find(kSkippedBlocks, uint32_t(tag), &std::pair<uint32_t, uint32_t>::first);
        if (skipped == std::end(kSkippedBlocks)) return Refuse("unknown block type");
        in_.Skip(skipped->second ? skipped->second : in_.Read<uint32_t>());
    }

    // The size counts its own 4 bytes. A separate reader gets the fields, so that a short header
    // does not fail the reader of the file.
    void ReadHeader() {
        const auto size = in_.Read<uint32_t>();
        if (size < 4 || size > kMaxHeaderSize) return Refuse("invalid header size");
        // Fields that a short header lacks are read as zeros.
        ByteReader header(in_.ReadBytes(size - 4));
        header.Skip(4);
        if (header.Read<int32_t>() != dimension_) Refuse("the dimension differs from the terrain's");
        header.Skip(12);
        if (!IsUnitSize(unitSize_ = header.Read<float>())) Refuse("invalid unit size");
        out_.hasHoles = header.Read<uint32_t>();
        if (out_.hasHoles && dimension_ > kMaskSide) Refuse("it is too large to have holes");
        for (uint64_t &row : holes_) header.Read(row);
    }

    void ReadLayers() {
        const auto count = in_.Read<uint32_t>();
        if (count < 1 || count > ChunkData::kMaxLayers) return Refuse("invalid number of layers");
        out_.layerCount = int(count);
        for (uint32_t layer = 0; layer < count; ++layer) out_.layerColors[layer].path = ReadName();
    }

    void ReadLayerNormals() {
        const auto length = in_.Read<uint32_t>();
        // The block has four names of equal length. With a length of 1042, each takes 260 bytes,
        // and the 2 left over are skipped.
        for (NamedTexture &normals : out_.layerNormals) normals.path = ReadName(length / ChunkData::kMaxLayers);
        in_.Skip(length % ChunkData::kMaxLayers);
    }

    // A Vertices block has 24 bytes per vertex, the position and 12 that are skipped; its normals
    // are computed in FindDirections. A Heights block has all heights, then all packed normals;
    // FinishGround adds the positions.
    void ReadGround(Tag tag) {
        const auto switches = in_.Read<uint32_t>();
        hasWholeVertices_ = tag == Tag::Vertices;
        heights_.resize(vertexCount_);
        out_.vertices.assign(vertexCount_, {});
        for (size_t i = 0; i < vertexCount_ && hasWholeVertices_; ++i) {
            out_.vertices[i].position = {ReadFinite(), heights_[i] = ReadFinite(), ReadFinite()};
            in_.Skip(12);
        }
        if (!hasWholeVertices_) {
            for (float &height : heights_) height = ReadFinite();
            for (GroundVertex &vertex : out_.vertices) vertex.normal = ReadPacked().Normalized();
        }
        out_.colors = switches & kHasColors ? ReadWords() : std::vector<uint32_t>();
    }

    void ReadWater() {
        if (in_.Read<int32_t>() != dimension_ || dimension_ > kMaskSide)
            return Refuse("the water's dimension differs from the terrain's, or is too large");
        ChunkWater &water = out_.water.emplace();
        water.height = ReadFinite();
        in_.Skip(2); // "at full resolution": water always is
        // The map takes 4096 bytes for any dimension, but its rows are packed without gaps: at
        // dimension 32, the first 1024 bytes are used.
        const std::span<const uint8_t> map = in_.ReadBytes(kMaskSide * kMaskSide);
        if (in_.Ok()) water.map.assign(map.begin(), map.begin() + dimension_ * dimension_);
        water.vertices.resize(vertexCount_);
        for (WaterVertex &vertex : water.vertices) in_.Read(vertex.color);
        water.texture.path = ReadName();
    }

    // --- Blend maps

    void ReadBlendMaps(uint32_t texels, bool isPacked) {
        // At dimension 64, a cell may have up to 2048 / 64 = 32 texels along a side.
        if (texels < 1 || texels > uint32_t(kMaxBlendSide / dimension_)) return Refuse("invalid blend map size");
        const int side = int(texels) * dimension_;
        for (uint32_t left = in_.Read<uint32_t>(); left > 0 && in_.Ok(); --left) {
            const auto layer = in_.Read<uint32_t>();
            if (layer >= ChunkData::kMaxLayers) return Refuse("invalid blend map layer");
            if (out_.blend.side != 0 && out_.blend.side != side) return Refuse("the blend maps differ in size");
            out_.blend.side = side;
            BlendMap &map = blendMaps_[layer];
            map = {in_.ReadBytes(isPacked ? in_.Read<uint32_t>() : uint32_t(side * side)), isPacked};
            // Tries the map without storing anything, because an error can still be reported here;
            // FinishBlend ignores the result of Unpack. This relies on blend.side, set just above.
            if (isPacked && !Unpack(map.bytes, [](int, int, const uint8_t *, int) {}))
                Refuse("a blend map cannot be unpacked");
        }
    }

    // Unpacks a blend map, and calls `put(x, y, values, stride)` for each row of texels in each cell. A cell is stored
    // as a 0 and one value for all its texels, or as another byte and one value for each texel. If there are only two
    // bytes, they apply to all cells.
    template <class Put>
    bool Unpack(std::span<const uint8_t> bytes, Put put) const {
        const int texels = out_.blend.side / dimension_;
        // The longest form stores every cell texel by texel: with 4 texels and dimension 64, 4096
        // * (16 + 1) = 69632 bytes.
        if (bytes.size() > size_t(dimension_ * dimension_ * (texels * texels + 1))) return false;
        ByteReader in(bytes);
        for (int y = 0; y < out_.blend.side; y += texels)
            for (int x = 0; x < out_.blend.side; x += texels) {
                if (bytes.size() == 2) in.Seek(0);
                // A stride of 0 makes every texel of the cell read its single value. With two
                // bytes in total, the first is ignored, and the Seek above repeats the second for
                // all cells.
                const int stride = in.Read<uint8_t>() != 0 && bytes.size() != 2;
                const uint8_t *values = in.ReadBytes(uint64_t(stride ? texels * texels : 1)).data();
                if (!in.Ok()) return false;
                for (int row = 0; row < texels; ++row) put(x, y + row, values + row * texels * stride, stride);
            }
        return true;
    }

    // Layer 0 is the base, and needs no map.
    void FinishBlend() {
        BlendPicture &blend = out_.blend;
        // Without any map, one texel per cell is enough, and ChunkData::PickLayer still gets a
        // whole number of texels.
        if (blend.side == 0) blend.side = dimension_;
        const auto side = uint32_t(blend.side);
        blend.pixels = image::SurfaceDataBitmap::Create(side, side, blend.format, 0);
        uint8_t *const pixels = blend.pixels->GetData();
        std::memset(pixels, 0, blend.pixels->GetSize());
        for (int layer = 1; layer < out_.layerCount; ++layer) {
            const auto [bytes, isPacked] = blendMaps_[size_t(layer)];
            // Unpack delivers one row of one cell per call, whereas an unpacked map is copied as
            // one long row. A layer without a map has length 0, and keeps its weights of 0.
            const int length = isPacked ? blend.side / dimension_ : int(bytes.size());
            const auto put = [&, channel = pixels + blend.GetByte(layer)](int x, int y, const uint8_t *values,
                                                                          int stride) {
                uint8_t *to = channel + 4 * (y * blend.side + x);
                for (int i = 0; i < length; ++i) to[4 * i] = values[i * stride];
            };
            if (isPacked)
                Unpack(bytes, put);
            else
                put(0, 0, bytes.data(), 1);
        }
    }

    // --- After all blocks have been read

    void FinishGround() {
        if (!out_.hasHoles) holes_.clear();
        out_.ground = std::make_shared<HeightField>(dimension_, unitSize_, std::move(heights_), std::move(masks_),
                                                    std::move(holes_));
        out_.indices = ListCells(dimension_, [&](GridPoint cell) { return !out_.ground->IsHole(cell); });
        Vector3 low = out_.ground->GetVertex({0, 0}), high = out_.ground->GetVertex({dimension_, dimension_});
        for (int row = 0; row <= dimension_; ++row)
            for (int column = 0; column <= dimension_; ++column) {
                // After a Vertices block, positions stay as the file has them; otherwise they come
                // from the height field. Either way they must be final before FindDirections.
                Vector3 &position = At({column, row}).position;
                if (!hasWholeVertices_) position = out_.ground->GetVertex({column, row});
                low = Min(low, position), high = Max(high, position);
            }
        // Otherwise water far above the ground would be culled with the ground.
        if (out_.water) low.y = std::min(low.y, out_.water->height), high.y = std::max(high.y, out_.water->height);
        out_.bounds.SetMinMax(low, high);
        FindDirections();
    }

    GroundVertex &At(GridPoint vertex) const { return out_.vertices[GetIndex(vertex, dimension_)]; }

    // The tangent of a vertex is the average direction of its triangles along a row. The normals are only computed if
    // the file lacks them.
    void FindDirections() {
        // Cells with holes count too, so a hole does not change the directions at its edge.
        for (int row = 0; row < dimension_; ++row)
            for (int column = 0; column < dimension_; ++column)
                for (const auto &[a, b, c] : SplitCell({column, row})) {
                    // A triangle has two corners in one row and the third in the other. If a
                    // shares its row with neither b nor c, the pair is b and c: rows 3, 4, 4 give
                    // 4.
                    const int edgeRow = a.row == b.row || a.row == c.row ? a.row : b.row;
                    const Vector3 along = At({column + 1, edgeRow}).position - At({column, edgeRow}).position;
                    for (const GridPoint corner : {a, b, c}) At(corner).tangent += along;
                    if (!hasWholeVertices_) continue;
                    // Not normalized yet: its length is twice the triangle's area, so large
                    // triangles count for more in the sum.
                    const Vector3 normal = (At(b).position - At(a).position).Cross(At(c).position - At(a).position);
                    for (const GridPoint corner : {a, b, c}) At(corner).normal += normal;
                }
        for (auto &[position, normal, tangent] : out_.vertices) {
            if (hasWholeVertices_) normal = normal.Normalized();
            // Removes the part along the normal, which must have unit length by now: normal (0, 1,
            // 0) and sum (2, 1, 0) give (2, 0, 0), scaled to (10, 0, 0).
            tangent = (tangent - normal * normal.Dot(tangent)).Normalized() * kTangentLength;
        }
    }

    void FinishWater() {
        ChunkWater &water = *out_.water;
        // Taken from the height field, because FinishGround has moved heights_ into it.
        const std::span<const float> heights = out_.ground->GetHeights();
        for (size_t i = 0; i < vertexCount_; ++i) water.vertices[i].groundHeight = heights[i];
        water.indices = ListCells(dimension_, [&](GridPoint cell) {
            const float *near = &heights[GetIndex(cell, dimension_)], *far = near + dimension_ + 1;
            // Keeps a cell if the water reaches its lowest corner: height 5 over corners at 4, 6,
            // 7, 8 is kept, but not over 6, 6, 7, 8. In a hole there is no ground to hide it.
            return out_.IsWater(cell) &&
                   (out_.ground->IsHole(cell) || water.height >= std::min({near[0], near[1], far[0], far[1]}));
        });
    }

    // Refers to the file's bytes, which therefore have to exist until FinishBlend has copied the
    // weights.
    struct BlendMap {
        std::span<const uint8_t> bytes;
        bool isPacked = false;
    };

    ByteReader in_;
    const int dimension_;
    const size_t vertexCount_;
    ChunkData &out_;
    const char *error_ = nullptr;

    float unitSize_ = 0;
    uint32_t texels_ = kDefaultTexels; // along a cell, in packed blend maps
    bool hasWholeVertices_ = false;
    std::vector<uint64_t> holes_ = std::vector<uint64_t>(kMaskSide);
    std::vector<float> heights_;
    std::vector<uint32_t> masks_;
    std::array<BlendMap, ChunkData::kMaxLayers> blendMaps_;
};

} // namespace

// `dimension` has to be positive, since sizes are divided by it. The caller sets
// `out.blend.format` beforehand if the default does not fit. After an error, `out` may be partly
// filled.
const char *ReadChunkFile(std::span<const uint8_t> bytes, int dimension, ChunkData &out) {
    return ChunkReader(bytes, dimension, out).Read();
}

} // namespace kivo::terrain
