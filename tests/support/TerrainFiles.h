#pragma once

#include "engine/common/ByteWriter.h"
#include "engine/math3d/Vector.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <map>
#include <optional>
#include <set>

namespace kivo::tests {

// Writes a terrain (.ter and .chunk) from functions of the world's x and z, for tests and for the sample's assets:
//
//     TerrainFiles land{.height = [](float x, float z) { return x / 10; }, .layers = {{"grass.png"}}};
//     land.AddChunks(-2, 2);
//     for (const auto &[path, bytes] : land.Files("maps/land")) ...
struct TerrainFiles {
    template <class T>
    using Field = std::function<T(float x, float z)>;
    using Writer = common::ByteWriter;

    struct Layer {
        std::string color;
        Field<float> weight; // 0 to 1; no blend map if empty
        std::string normals;
    };
    struct Water {
        float height = 0;
        std::string texture;
        Field<bool> covers = [](float, float) { return true; }; // called with the center of each cell
        Field<uint32_t> color = [](float, float) { return 0xFFFFFFFF; };
    };
    struct LightMap {
        std::string texture;
        std::array<float, 4> corners = {0, 0, 1, 1}, factors = {0, 1, 1, 1};
    };

    // --- The terrain
    uint32_t version = 12;
    int dimension = 8;
    float unitSize = 1, defaultScale = 1;
    int gridSize = 100;
    std::set<std::pair<int, int>> chunks; // column and row
    std::array<float, 8> layerScales = {1, 1, 1, 1, 1, 1, 1, 1};
    std::array<int32_t, 8> layerIndices = {0, 1, 2, 3, 4, 5, 6, 7};
    float waterScale = 0.25f;
    std::string waterEffect;
    bool isTransposed = false, castsShadows = false;
    uint32_t blockSize = 10116;

    // --- Chunks. If a function is empty, its block is left out
    Field<float> height = [](float, float) { return 0.f; };
    std::vector<Layer> layers = {{}};
    Field<uint32_t> color, mask;
    Field<bool> isHole;
    std::optional<Water> water; // only written to chunks where it covers a cell
    std::optional<LightMap> lightMap;
    std::string effect;
    bool isReflected = false;
    uint32_t heightsTag = 9; // 9 or 2
    uint32_t blendTag = 10;  // 10; or 7 or 8, which need 4 texels
    int texels = 4;          // per side of a cell

    void AddChunks(int first, int last) {
        for (int row = first; row <= last; ++row)
            for (int column = first; column <= last; ++column) chunks.insert({column, row});
    }

    std::map<std::string, std::string> Files(const std::string &path) const {
        std::map<std::string, std::string> files = {{path + ".ter", Header()}};
        for (const auto &[column, row] : chunks)
            files[path + std::to_string(column) + '_' + std::to_string(row) + ".chunk"] = Chunk(column, row);
        return files;
    }

    std::string Header() const {
        Writer out;
        out.WriteText({"terrain\0", 8});
        Words(out, version, dimension, unitSize);
        version == 1 ? Words(out, int32_t(defaultScale)) : Words(out, defaultScale);
        Words(out, blockSize, gridSize);
        for (int row = 0; row < 100; ++row)
            for (int column = 0; column < 100; ++column)
                out.Write<uint8_t>(chunks.contains({column - gridSize / 2, row - gridSize / 2}));
        Words(out, 0, waterScale, uint32_t(waterEffect.size()), 1);
        for (const float scale : layerScales) Words(out, scale);
        for (const int32_t index : layerIndices) Words(out, index);
        Words(out, 1, -1, int32_t(isTransposed), 1.f, 1.f, 4, int32_t(castsShadows));
        std::string bytes = out.Take();
        bytes.resize(24 + std::max(blockSize, 4u));
        return bytes + waterEffect;
    }

    // Returns the chunk's blocks by tag. Each block begins with its tag.
    std::map<uint32_t, std::string> Blocks(int column, int row) const {
        const Place at = {*this, column, row};
        std::map<uint32_t, Writer> blocks;
        const auto begin = [&](uint32_t tag) -> Writer & { return Words(blocks[tag], tag), blocks[tag]; };
        WriteChunkHeader(begin(0), at);
        Words(begin(1), uint32_t(layers.size()));
        for (const Layer &layer : layers) Name(blocks[1], layer.color);
        WriteGround(begin(heightsTag), at);
        if (mask) at.ForEachVertex([&out = begin(5), this](float x, float z) { Words(out, mask(x, z)); });
        if (std::ranges::any_of(layers, [](const Layer &layer) { return bool(layer.weight); }))
            WriteBlend(begin(blendTag), at);
        if (std::ranges::any_of(layers, [](const Layer &layer) { return !layer.normals.empty(); })) {
            Words(begin(12), 4 * 64);
            for (size_t i = 0; i < 4; ++i)
                blocks[12].WriteText(
                    std::string(i < layers.size() ? layers[i].normals : "").append(64, '\0').substr(0, 64));
        }
        if (water && !WriteWater(begin(3), at)) blocks.erase(3);
        if (!effect.empty()) Name(begin(4), effect);
        if (isReflected) begin(14).Write<uint8_t>(1);
        if (lightMap) {
            Name(begin(13), lightMap->texture);
            begin(15);
            for (size_t i = 0; i < 4; ++i)
                Words(blocks[13], lightMap->corners[i]), Words(blocks[15], lightMap->factors[i]);
        }
        std::map<uint32_t, std::string> bytes;
        for (auto &[tag, block] : blocks) bytes[tag] = block.Take();
        return bytes;
    }
    static std::string Join(const std::map<uint32_t, std::string> &blocks) {
        std::string bytes = WordBytes(12);
        for (const auto &[tag, block] : blocks) bytes += block;
        return bytes;
    }
    std::string Chunk(int column, int row) const { return Join(Blocks(column, row)); }

    template <class... Numbers>
    static std::string WordBytes(Numbers... numbers) {
        Writer out;
        Words(out, numbers...);
        return out.Take();
    }

private:
    struct Place {
        const TerrainFiles &files;
        int column, row;

        // World coordinates of a point that is `cells` cells away from the chunk's first corner.
        float X(float cells) const {
            return (cells + (float(column) - 0.5f) * float(files.dimension)) * files.unitSize;
        }
        float Z(float cells) const { return (cells + (float(row) - 0.5f) * float(files.dimension)) * files.unitSize; }
        bool HasCell(const Field<bool> &field, int c, int r) const {
            return field && c < files.dimension && r < files.dimension && field(X(float(c) + 0.5f), Z(float(r) + 0.5f));
        }
        void ForEachVertex(const std::function<void(float, float)> &visit) const {
            for (int r = 0; r <= files.dimension; ++r)
                for (int c = 0; c <= files.dimension; ++c) visit(X(float(c)), Z(float(r)));
        }
    };

    template <class... Numbers>
    static void Words(Writer &out, Numbers... numbers) {
        static_assert(((sizeof(Numbers) == 4) && ...));
        (out.Write<Numbers>(numbers), ...);
    }
    static void Name(Writer &out, const std::string &name) { Words(out, uint32_t(name.size())), out.WriteText(name); }

    void WriteChunkHeader(Writer &out, const Place &at) const {
        std::array<uint64_t, 64> holes = {};
        for (int r = 0; r < 64; ++r)
            for (int c = 0; c < 64; ++c) holes[size_t(r)] |= uint64_t(at.HasCell(isHole, c, r)) << c;
        Words(out, 544, 0, dimension, 0, 0, 0, unitSize, int32_t(holes != decltype(holes){}));
        for (const uint64_t bits : holes) out.Write<uint64_t>(bits);
    }

    void WriteGround(Writer &out, const Place &at) const {
        Words(out, color ? 0x40 : 0);
        const float middle = float(dimension) / 2, u = unitSize;
        at.ForEachVertex([&](float x, float z) {
            heightsTag == 9 ? Words(out, height(x, z))
                            : Words(out, x - at.X(middle), height(x, z), z - at.Z(middle), 0, 0, 0);
        });
        at.ForEachVertex([&](float x, float z) {
            const auto normal =
                math3d::Vector3{height(x - u, z) - height(x + u, z), 2 * u, height(x, z - u) - height(x, z + u)}
                    .Normalized();
            for (const float part : {normal.x, normal.y, normal.z})
                if (heightsTag == 9) out.Write<uint16_t>(uint16_t(std::lround((part / 2 + 0.5f) * 65535)));
        });
        if (color) at.ForEachVertex([&](float x, float z) { Words(out, color(x, z)); });
    }

    void WriteBlend(Writer &out, const Place &at) const {
        if (blendTag == 10) Words(out, texels);
        Words(out, uint32_t(std::ranges::count_if(layers, [](const Layer &layer) { return bool(layer.weight); })));
        for (uint32_t i = 0; i < layers.size(); ++i) {
            if (!layers[i].weight) continue;
            const auto square = [&](int firstX, int firstY, int side) {
                std::string values;
                for (int y = firstY; y < firstY + side; ++y)
                    for (int x = firstX; x < firstX + side; ++x) {
                        const float weight = layers[i].weight(at.X((float(x) + 0.5f) / float(texels)),
                                                              at.Z((float(y) + 0.5f) / float(texels)));
                        values += char(std::lround(255 * std::clamp(weight, 0.f, 1.f)));
                    }
                return values;
            };
            const auto isEven = [](const std::string &values) {
                return values.find_first_not_of(values[0]) == values.npos;
            };
            const std::string whole = square(0, 0, dimension * texels);
            std::string packed = isEven(whole) ? std::string{0, whole[0]} : "";
            for (int cell = 0; !isEven(whole) && cell < dimension * dimension; ++cell) {
                const std::string values = square(cell % dimension * texels, cell / dimension * texels, texels);
                packed += isEven(values) ? std::string{0, values[0]} : '\1' + values;
            }
            Words(out, i);
            blendTag == 7 ? out.WriteText(whole) : Name(out, packed);
        }
    }

    // Returns false if the water covers no cell of this chunk.
    bool WriteWater(Writer &out, const Place &at) const {
        std::string map(4096, 1);
        for (int cell = 0; cell < std::min(dimension * dimension, 4096); ++cell)
            map[size_t(cell)] = !at.HasCell(water->covers, cell % dimension, cell / dimension);
        Words(out, dimension, water->height);
        out.Write<uint16_t>(1);
        out.WriteText(map);
        at.ForEachVertex([&](float x, float z) { Words(out, water->color(x, z)); });
        Name(out, water->texture);
        return map.find('\0') != map.npos;
    }
};

} // namespace kivo::tests
