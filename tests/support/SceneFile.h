#pragma once

#include "engine/math3d/Vector.h"
#include "tests/support/XmlFile.h"

#include <algorithm>
#include <array>
#include <optional>

namespace kivo::tests {

// Writes scene files (.scn), for tests and for the sample's assets:
//
//     SceneFile file;
//     file.AddModel("crate.gim", {0, 0, 4}, {{"Name", "crate"}});
//     file.Add("Scene/Global/AmbientLight", {{"Color", "255,90,90,90"}});
//     file.Bytes()
//
// References to elements are only valid until the next element is added.
struct SceneFile {
    using Vector3 = math3d::Vector3;

    // Bits of the attribute "Flag".
    static constexpr uint32_t kModel = 0x2, kEffect = 0x20, kPickable = 0x100, kFog = 0x1000, kUnique = 0x4000;
    static constexpr uint32_t kCastsShadow = 0x400000, kReceivesShadow = 0x800000, kPlant = 0x1000000;
    static constexpr uint32_t kDetour = 0x80000;

    BinaryXmlNode root = {"Kivo", {}, {}, {{"Scene"}}};
    bool isBinary = false;

    static std::vector<float> Xyz(const Vector3 &v) { return {v.x, v.y, v.z}; }
    // Returns a matrix.
    static std::vector<float> Placed(const Vector3 &at, float scale = 1) {
        return {scale, 0, 0, 0, 0, scale, 0, 0, 0, 0, scale, 0, at.x, at.y, at.z, 1};
    }

    // Returns the first element with this path from the root. Adds all that is missing on the way.
    BinaryXmlNode &At(std::string_view path) {
        BinaryXmlNode *node = &root;
        while (!path.empty()) {
            const std::string name(path.substr(0, path.find('/')));
            path.remove_prefix(std::min(name.size() + 1, path.size()));
            const auto found = std::ranges::find(node->children, name, &BinaryXmlNode::name);
            node = found != node->children.end() ? &*found : &node->children.emplace_back(name);
        }
        return *node;
    }
    // Adds an element, even if there is already one with this path.
    BinaryXmlNode &Add(std::string_view path, XmlAttributes attributes = {}, std::vector<BinaryXmlNode> children = {}) {
        const size_t name = path.rfind('/') + 1;
        return At(path.substr(0, name))
            .children.emplace_back(std::string(path.substr(name)), attributes, BinaryXmlValue(), children);
    }

    // Returns the file's index in the scene's table of files. Adds the file if it is missing.
    uint32_t UseFile(const std::string &path) {
        const std::vector<BinaryXmlNode> &files = At("Scene/Entities/AllFiles").children;
        for (uint32_t i = 0; i < files.size(); ++i)
            if (files[i].attributes.at("Path") == BinaryXmlValue(path)) return i;
        Add("Scene/Entities/AllFiles/File", {{"Path", path}});
        return uint32_t(files.size() - 1);
    }
    // `more` wins over the builder's own attributes.
    BinaryXmlNode Entity(const std::string &path, const Vector3 &position, XmlAttributes more = {}) {
        const uint32_t flags = path.ends_with("fx") ? kEffect : kModel | kFog;
        more.insert({{"FilePathIndex", UseFile(path)}, {"Position", Xyz(position)}, {"Flag", flags}});
        return {"Entity", std::move(more)};
    }
    BinaryXmlNode &AddModel(const std::string &path, const Vector3 &position, XmlAttributes more = {}) {
        return Add("Scene/Entities/Models/Model", Entity(path, position, std::move(more)).attributes);
    }
    BinaryXmlNode &AddEffect(const std::string &path, const Vector3 &position, XmlAttributes more = {}) {
        return Add("Scene/Entities/Fxes/Fx", Entity(path, position, std::move(more)).attributes);
    }
    // Lets the engine load up to `count` plants of this file that use this light map. It ignores all others. `lightMap`
    // is an index.
    void AdmitPlants(const std::string &path, uint32_t count, uint32_t lightMap = ~0u) {
        Add("Scene/Entities/Vegetation/Mesh",
            {{"FilePathIndex", UseFile(path)}, {"Size", count}, {"LightMapPathIdx", lightMap}});
    }
    BinaryXmlNode &AddPlant(const std::string &path, const Vector3 &position, uint32_t flags = 0) {
        return AddModel(path, position, {{"Flag", kModel | kPlant | flags}});
    }
    void AddGroup(const std::string &name, const std::vector<uint32_t> &models) {
        BinaryXmlNode &group = Add("Scene/Entities/Groups/Group", {{"Name", name}});
        for (const uint32_t index : models) group.children.push_back({"Member", {{"Type", 0}, {"Index", index}}});
    }
    void AddLight(std::string_view holder, XmlAttributes attributes, std::vector<float> color) {
        Add(std::string(holder) + "/Lights/Light", attributes, {{"Diffuse", {}, {}, {{"Key", {{"Color", color}}}}}});
    }
    // Adds a trigger in the shape of a cube.
    void AddTrigger(const Vector3 &center, float size, const std::vector<XmlAttributes> &events) {
        BinaryXmlNode &trigger = Add("Triggers/Trigger", {{"pos", Xyz(center)}, {"scale", Xyz({size, size, size})}});
        for (const XmlAttributes &event : events) trigger.children.push_back({"Event", event});
    }
    void SetBounds(const Vector3 &center, const Vector3 &half) {
        At("Scene/Bounding").attributes = {{"Center", Xyz(center)}, {"HalfSize", Xyz(half)}};
    }

    std::string Bytes() const { return isBinary ? EncodeBinaryXml(root) : EncodeTextXml(root); }
};

// Writes a chunked scene: a header, and a scene file for each chunk.
struct ChunkedWorld {
    using Chunks = std::map<std::pair<int, int>, SceneFile>; // by x and z

    std::string contentPath = "world_content";
    float chunkSize = 640;
    Chunks chunks, coarseChunks;
    std::optional<SceneFile> preload;
    SceneFile header = {{"Kivo"}}; // elements beside "SceneHeader", such as "Global" and "Triggers"

    // Returns the files' contents by path. `path` is that of the header.
    std::map<std::string, std::string> Files(const std::string &path) const {
        std::map<std::string, std::string> files;
        const auto add = [&](const char *prefix, std::pair<int, int> place, const SceneFile &file) {
            const std::string name = std::to_string(place.first) + '_' + std::to_string(place.second);
            files[contentPath + '/' + prefix + name + ".scn"] = file.Bytes();
        };
        std::vector<uint32_t> words(3200);
        for (const auto &[place, file] : chunks) {
            words.at(size_t((place.second + 160) * 10 + (place.first + 160) / 32)) |= 1u << (place.first + 160) % 32;
            add("", place, file);
        }
        std::string digits, pairs;
        for (char text[9]; const uint32_t word : words) digits.append(text, size_t(std::sprintf(text, "%08X", word)));
        for (const auto &[place, file] : coarseChunks) {
            pairs += (pairs.empty() ? "" : ",") + std::to_string(place.first) + ',' + std::to_string(place.second);
            add("l1_", place, file);
        }
        if (preload) files[contentPath + "/preload.scn"] = preload->Bytes();

        SceneFile whole = header;
        whole.At("SceneHeader")
            .attributes.insert({{"ContentPath", contentPath}, {"ChunkRecord", digits}, {"ChunkSize", chunkSize}});
        if (!pairs.empty()) whole.At("SceneHeader/LODChunk").attributes.insert({"ChunkRecord", pairs});
        files[path] = whole.Bytes();
        return files;
    }
};

// Writes point clouds. Cell n uses record n. Cells are ordered by x first, then by y.
struct PointCloudFile {
    std::array<int32_t, 3> size = {2, 2, 2};
    math3d::Vector3 min; // corner of the bounds
    float unit = 1;
    std::vector<float> levels;           // one for each record: coefficient i is level + i / 100
    std::optional<uint32_t> version = 1; // no value: the older format, which has no version

    std::string Bytes() const {
        common::ByteWriter out;
        const auto writeWords = [&](std::initializer_list<size_t> words) {
            for (const size_t word : words)
                if (version) out.Write<uint32_t>(uint32_t(word));
        };
        writeWords({0x50047448, version.value_or(0), 0});
        for (const int32_t count : size) out.Write<int32_t>(count);
        const auto half = math3d::Vector3{float(size[0] - 1), float(size[1] - 1), float(size[2] - 1)} * (unit / 2);
        for (const math3d::Vector3 &v : {min + half, half})
            for (const float number : {v.x, v.y, v.z}) out.Write<float>(number);
        out.Write<float>(unit);
        writeWords({1, levels.size()});
        for (size_t i = 0; i < levels.size(); ++i) writeWords({i});
        writeWords({2, levels.size()});
        for (const float level : levels)
            for (int i = 0; i < 27; ++i) out.Write<float>(level + float(i) / 100);
        return out.Take();
    }
};

} // namespace kivo::tests
