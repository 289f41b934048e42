#pragma once

#include "engine/world/scenefile/SceneRecords.h"

#include <set>

// Converts the elements of scene files, text or binary, to records. Any thread.

namespace kivo::world {

// Selects the part of a music file that belongs to a chunk.
struct ChunkPlace {
    int32_t x = 0, z = 0;
};

// --- One element

// What is needed to read an element: the path of its file, and the lengths of the lists to which its indices refer.
struct EntityFile {
    const std::string &path;
    size_t fileCount;
    size_t lightMapCount = kNoIndex; // object groups have no such list
};

// Reads "Position", "Rotation", and "Scale".
Transform LoadTransform(const utils::XmlDoc &element, const EntityFile &file);
std::optional<GroupMask> ReadUuid(const utils::XmlDoc &element);
std::optional<AABB> ReadBounding(const utils::XmlDoc &bounding); // nothing if the box is empty or infinite
// Reads an index into a list of the same file, which has `count` items. Rejects the attribute if the index is out of
// range and not kNoIndex, but still returns the index.
uint32_t ReadIndex(const utils::XmlDoc &element, std::string_view name, size_t count, uint32_t fallback = kNoIndex);
EntityRecord ReadEntity(const utils::XmlDoc &element, const EntityFile &file);
LightRecord ReadLight(const utils::XmlDoc &element);

// --- Children of the given element

// Reads the attribute "Path" of each child of the list.
std::vector<std::string> ReadPaths(const utils::XmlDoc &element, std::string_view list);
std::vector<LightRecord> ReadLights(const utils::XmlDoc &element);
std::vector<TriggerRecord> ReadTriggers(const utils::XmlDoc &root);
// Stores `path` in each event whose target is not in `own`, the names in this file. Other files or scripts may provide
// the target, so the triggers report whether it exists.
void RecordForeignTargets(std::vector<TriggerRecord> &triggers, const std::set<std::string> &own,
                          const std::string &path);
std::optional<TerrainRecord> ReadTerrain(const utils::XmlDoc &scene);
// If there is no child "Audio", reads "music.scn" in the content folder.
AudioRecord ReadAudio(const utils::XmlDoc &scene, const std::string &contentPath, std::optional<ChunkPlace> chunk);
// Returns false if the file is invalid. `path` is only used for messages.
bool ReadEntities(const utils::XmlDoc &scene, const std::string &path, const std::string &contentPath,
                  SceneRecords &out);
// Reads everything that belongs below the file's node, except the bounds and the sound.
bool ReadContent(const utils::XmlDoc &root, const std::string &path, const std::string &contentPath, SceneRecords &out);
// Reads everything except the content path, the terrain, and the sound.
void ReadSettings(const utils::XmlDoc &scene, SceneSettings &out);

// Returns the path from "Global". If there is none, returns the file's own path with "_content" instead of its
// extension, or nothing if it has no extension.
std::optional<std::string> ReadContentPath(const utils::XmlDoc &scene, std::string_view filePath);
// Logs entries that nothing has read, which are probably misspelled. Call after everything else, even if that has
// failed. The scene reads "Global", and reports its errors.
void LogDiagnostics(const utils::XmlDoc &element, const std::string &path);
// Puts exactly one separator between the two.
std::string JoinPath(std::string_view folder, std::string_view name);

} // namespace kivo::world
