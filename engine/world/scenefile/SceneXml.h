#pragma once

#include "engine/world/scenefile/SceneRecords.h"

#include <set>

// The elements of scene files, text or binary, as records. Any thread.

namespace kivo::world {

// The chunk whose part of a music file counts.
struct ChunkPlace {
    int32_t x = 0, z = 0;
};

// --- One element

// What an element can only be read with: the file that it stands in, and the lengths of the lists that its indices
// count in.
struct EntityFile {
    const std::string &path;
    size_t fileCount;
    size_t lightMapCount = kNoIndex; // an object group has no such list, and needs none
};

// "Position", "Rotation" and "Scale".
Transform LoadTransform(const utils::XmlDoc &element, const EntityFile &file);
std::optional<GroupMask> ReadUuid(const utils::XmlDoc &element);
std::optional<AABB> ReadBounding(const utils::XmlDoc &bounding); // nothing for a box without size, or without end
// The number of a thing in a list of the same file, which has `count` of them. One that is not there is rejected,
// unless it is kNoIndex, and answered all the same.
uint32_t ReadIndex(const utils::XmlDoc &element, std::string_view name, size_t count, uint32_t fallback = kNoIndex);
EntityRecord ReadEntity(const utils::XmlDoc &element, const EntityFile &file);
LightRecord ReadLight(const utils::XmlDoc &element);

// --- Children of the given element

// The attribute "Path" of each child of that list.
std::vector<std::string> ReadPaths(const utils::XmlDoc &element, std::string_view list);
std::vector<LightRecord> ReadLights(const utils::XmlDoc &element);
std::vector<TriggerRecord> ReadTriggers(const utils::XmlDoc &root);
// In each event whose target is none of the file's own names. Other files, and scripts, may bring it: the triggers tell
// whether it is there.
void NoteForeignTargets(std::vector<TriggerRecord> &triggers, const std::set<std::string> &own,
                        const std::string &path);
std::optional<TerrainRecord> ReadTerrain(const utils::XmlDoc &scene);
// Without a child "Audio", from "music.scn" in the content folder.
AudioRecord ReadAudio(const utils::XmlDoc &scene, const std::string &contentPath, std::optional<ChunkPlace> chunk);
// False when the file, whose path is only for the log, is broken.
bool ReadEntities(const utils::XmlDoc &scene, const std::string &path, const std::string &contentPath,
                  SceneRecords &out);
// All that goes below the file's node, but for its bounds and its sound.
bool ReadContent(const utils::XmlDoc &root, const std::string &path, const std::string &contentPath, SceneRecords &out);
// All but the content path, the terrain and the sound.
void ReadSettings(const utils::XmlDoc &scene, SceneSettings &out);

// What "Global" names; else the file's own path with "_content" for its extension, or nothing if it has none.
std::optional<std::string> ReadContentPath(const utils::XmlDoc &scene, std::string_view filePath);
// What the file or a part of it has misspelt, in the log. Comes after all else, also where that has failed. The scene
// tells of "Global", which it reads.
void WarnOfSlips(const utils::XmlDoc &element, const std::string &path);
// With one separator between them.
std::string JoinPath(std::string_view folder, std::string_view name);

} // namespace kivo::world
