// A navigation mesh's files.

#include "engine/common/WholeFile.h"
#include "engine/common/log/LogOnce.h"
#include "engine/detour/mesh/DetourMesh.h"
#include "engine/detour/mesh/NavFile.h"
#include "engine/framework/Path.h"
#include "engine/game/ResourceFiles.h"
#include "engine/utils/xml/Diagnostics.h"
#include "platform/Files.h"

namespace kivo::detour {

using common::g_interfaces;
using common::LogError;

namespace {

// Also accepts a path that was given to Save, if it is in a resource folder.
game::FilePtr Open(const std::string &path) {
    std::string relative;
    g_interfaces.resFileSystem->MakeRelativePath(relative, path);
    return g_interfaces.resFileSystem->Open(relative);
}

// Lists the tile files next to the header, in the first resource root that has the header.
std::vector<std::string> ListTileFiles(const std::string &headerPath) {
    std::vector<framework::Path> entries;
    // The list of roots ends with a null. An absolute header path ignores the root, so each turn
    // tests the same file.
    for (int32_t i = 0; const char *root = g_interfaces.resFileSystem->GetResourceRoot(i); ++i) {
        const framework::Path header =
            framework::IsRelativePath(headerPath) ? framework::JoinFolder(root, headerPath) : headerPath;
        if (platform::FindPathNoCase(header.ToString()).empty()) continue;
        framework::ListDirectory(platform::FindPathNoCase(GetTileFolder(header.ToString())), entries);
        // Stops at the first root with the header even if its folder has no tiles, so files of
        // different roots are never mixed.
        break;
    }
    std::vector<std::string> names;
    // Anything else in the folder must be left out, because LoadTiles compares the number of names
    // with the count in the header.
    for (const framework::Path &entry : entries)
        if (framework::Path(entry.GetExtension()).EqualsNoCase(".tile") && !sys::IsDirectory(entry))
            names.push_back(entry.GetFileName());
    return names;
}

bool Write(const std::string &path, const std::string &bytes) {
    if (common::WriteWholeFile(path, bytes.data(), bytes.size())) return true;
    LogError("can not create file %s", path.c_str());
    return false;
}

// A file that is missing or cannot be read counts as different, so Save writes it.
bool TileFileDiffers(const std::string &path, const std::string &bytes) {
    std::string stored;
    return !common::ReadWholeFile(path, stored) || stored != bytes;
}

} // namespace

// Fills an uninitialized mesh with the file's own parameters and settings, or adds the file's
// tiles to an existing mesh, which keeps its settings. The file and the offset are checked before
// anything is changed.
bool DetourMesh::Load(const std::string &path, const Vector3 &offset) {
    const game::FilePtr bytes = Open(path);
    if (!bytes) return LogError("Unable to open %s", path.c_str()), false;
    if (!IsWithinLimits(offset)) return LogError("The offset of %s is out of range", path.c_str()), false;
    NavFile file;
    if (!file.Read(game::GetBytes(*bytes), path.c_str())) return false;

    if (!tiles_) {
        if (!Init(file.params, file.config, kLoadedSearchNodes)) return false;
        if (LoadTiles(file, path, offset)) return true;
        // Also removes the tiles that were added before the failure, so that the next Load starts
        // from an uninitialized mesh again.
        Clear();
        return LogError("buildTiledNavigation: Could not init Detour navmesh query"), false;
    }
    if (file.version < NavFile::kNamingVersion)
        return LogError("%s version too old, do not support add in", path.c_str()), false;
    if (!RecastConfigsMatch(file.config.recast, config_.recast) ||
        !DetourConfigsMatch(file.config.detour, config_.detour))
        return LogError("%s has different recast/detour config with current nav mesh!", path.c_str()), false;
    // If this fails, the mesh stays initialized, with its earlier tiles and those that were added
    // so far.
    return LoadTiles(file, path, offset);
}

// The offset only applies to tiles that are named in a header.
bool DetourMesh::LoadTiles(const NavFile &file, const std::string &path, const Vector3 &offset) {
    // These tiles are added under the reference stored with them. One that fails the check is
    // skipped, and the others are still loaded.
    for (const auto &[reference, bytes] : file.innerTiles)
        if (std::optional<TileData> tile = TileData::Check(bytes, path)) tiles_->Add(std::move(*tile), reference);
    if (file.version != NavFile::kFolderVersion) return LoadTileFiles(GetTileFolder(path), file.tileNames, offset);

    // In this version the header has only the number of tiles, so their names come from the
    // folder. If the count differs, no tile file is loaded, but the result is still true, and Load
    // keeps the mesh.
    const std::vector<std::string> names = ListTileFiles(path);
    if (std::ssize(names) == file.tileCount)
        LoadTileFiles(GetTileFolder(path), names, {});
    else
        LogError("tile file not math with head file, %d, %d", file.tileCount, int(names.size()));
    return true;
}

bool DetourMesh::LoadTileFiles(const std::string &folder, std::span<const std::string> names, const Vector3 &offset) {
    // Allow for rounding: as floats, 28.8 is slightly less than three tiles of 9.6.
    const float tileSize = config_.recast.GetTileWorldSize(), rounding = tileSize / 1000;
    // With tiles of 9.6 the rounding is 0.0096, so an offset of 28.8 counts as 28.8096 and shifts
    // by 3 cells instead of 2. An offset of 5 shifts by none.
    const Cell shift = Cell::At(offset + Vector3{rounding, 0, rounding}, tileSize);
    for (const std::string &name : names) {
        const std::string path = folder + '\\' + name;
        const game::FilePtr file = Open(path);
        // A file that cannot be opened ends the loading, whereas one whose contents are rejected
        // is only skipped below.
        if (!file) return LogError("can not read file %s", path.c_str()), false;
        std::optional<TileData> tile = TileData::FromFile(game::GetBytes(*file), path);
        if (!tile) continue;
        // Where two files overlap, the existing tile stays, except at the new file's own origin.
        const bool isOrigin = tile->GetCell() == Cell();
        // Changes what GetCell() returns, so isOrigin is taken before and `cell` after it. With a
        // shift of (3, 0), the file's tile (0, 0) replaces the one at (3, 0), while its tile (1,
        // 0) is only added if (4, 0) is free.
        tile->Shift(shift, offset);
        const Cell cell = tile->GetCell();
        if (isOrigin) tiles_->Clear({cell, cell});
        // An occupied cell is no error. If adding fails, that is logged, and the remaining files
        // are still loaded.
        if (!tiles_->Has(cell) && !tiles_->Add(std::move(*tile)))
            LogError("Unable to add tile: (%d, %d)", cell.x, cell.y);
    }
    return true;
}

bool DetourMesh::LoadAsync(const std::string &path) {
    // The stream is tied to the tile set that is created below, so it cannot join an existing one.
    if (tiles_) return LogError("detour mesh %s has navigation mesh already!", name_.c_str()), false;
    const game::FilePtr bytes = Open(path);
    NavFile file;
    if (!bytes || !file.Read(game::GetBytes(*bytes), path.c_str())) return false;
    if (file.version < NavFile::kVersion)
        return LogError("Navigation mesh version %d too old to use async loading!", file.version), false;
    // The file has been read and its version checked by now, so a bad file leaves the mesh
    // uninitialized.
    if (!Init(file.params, file.config, kSearchNodes)) return false;
    std::string folder;
    g_interfaces.resFileSystem->MakeRelativePath(folder, GetTileFolder(path));
    stream_ = std::make_unique<TileStream>(*tiles_, config_.recast.GetTileWorldSize(), folder, file.tileNames);
    return true;
}

bool DetourMesh::LoadConfig(const std::string &path) {
    const game::FilePtr file = Open(path);
    if (!file) return LogError("detour config file %s open failed!", path.c_str()), false;
    const utils::XmlDoc document = game::ParseXmlDocument(file.get(), path);
    // Reading into a copy keeps the current settings intact if the file turns out to be unusable.
    // Entries missing from the file keep the mesh's present values.
    NavConfig config = config_;
    const bool isRead = ReadNavConfig(document, config);
    // WriteNavConfig writes this attribute, but ReadNavConfig does not read it.
    constexpr std::string_view kNotNeeded[] = {"Config.Version"};
    xml::LogDiagnostics("Navigation settings", path.c_str(), document, kNotNeeded);
    if (!isRead) return LogError("detour config file %s format failed!", path.c_str()), false;
    // SetBuildConfig makes the same test, but its message would not name the file.
    if (!config.recast.IsUsable())
        return common::LogErrorOnce("detour config file " + path + " has invalid sizes"), false;
    // Must come first, as it replaces the query that SetDetourConfig then configures. It removes
    // all tiles, even if the file has the same settings as before.
    if (!SetBuildConfig(config.recast)) return false;
    SetDetourConfig(config.detour);
    return true;
}

// Writes the header last, so that it never names a tile that does not exist.
bool DetourMesh::Save(const std::string &path) const {
    if (!tiles_) return false;
    const std::string headerPath = framework::Path(path).ToString(), folder = GetTileFolder(headerPath);
    // If no separate folder name results from the path, the tiles would need a folder with the
    // name of the header file itself.
    if (folder == headerPath || (!sys::IsDirectory(folder) && !platform::MakeFolder(folder.c_str())))
        return LogError("create dir errer %s", folder.c_str()), false;
    const dtNavMesh &mesh = tiles_->GetMesh();
    NavFile file = {.params = *mesh.getParams(), .config = config_};
    for (int slot = 0; slot < mesh.getMaxTiles(); ++slot) {
        const dtMeshTile &tile = *mesh.getTile(slot);
        // Slots without a tile have no header.
        if (!tile.header) continue;
        const std::string &name =
            file.tileNames.emplace_back(GetTileFileName({tile.header->x, tile.header->y}, tile.header->layer));
        const std::string tilePath = folder + '/' + name, bytes = TileData::ToFile(tile);
        // Files that already have the right contents are not written again. If writing fails, the
        // method returns before it touches the header.
        if (TileFileDiffers(tilePath, bytes) && !Write(tilePath, bytes)) return false;
    }
    // The cache may contain the old files.
    g_interfaces.resFileSystem->ClearResourceCache();
    return Write(headerPath, file.Write());
}

bool DetourMesh::SaveConfig(const std::string &path) const { return tiles_ && Write(path, WriteNavConfig(config_)); }

} // namespace kivo::detour
