/*
 * Converts the header of a navigation mesh between its bytes and a NavFile. Read takes the fields
 * strictly in file order through one ByteReader, lets the version choose the sections in between,
 * then checks the limits and parses the configuration from the XML text at the end. Write lays out
 * the same fields for the newest version, so a change of order in one needs the same change in the
 * other.
 */
#include "engine/detour/mesh/NavFile.h"

#include "engine/common/ByteReader.h"
#include "engine/common/ByteWriter.h"
#include "engine/common/log/LogPrint.h"
#include "engine/detour/mesh/TileCells.h"
#include "engine/framework/Path.h"
#include "engine/utils/xml/XmlDoc.h"

namespace kivo::detour {

using common::ByteReader;
using common::LogError;

namespace {

constexpr uint32_t kMagic = 0x4D534554; // "TESM"
constexpr uint32_t kTimeMarkSize = 16, kMaxNameLength = 259;

bool AreWithinLimits(const dtNavMeshParams &params) {
    // A reference has 22 bits for its tile and its polygon.
    constexpr int kMaxTiles = 1 << 16, kIndexBits = 22;
    // Bits needed for the indices 0 to count - 1: 1024 tiles take 10 bits, which leaves 12 for up
    // to 4096 polygons. A count of zero or less wraps to a huge unsigned number of more than 22
    // bits, so the sum below refuses it.
    const auto countBits = [](int count) { return int(std::bit_width(unsigned(count) - 1)); };
    return IsWithinLimits(ToVector(params.orig)) && params.tileWidth > 0 && IsWithinLimits(params.tileWidth) &&
           params.tileHeight > 0 && IsWithinLimits(params.tileHeight) && params.maxTiles <= kMaxTiles &&
           countBits(params.maxTiles) + countBits(params.maxPolys) <= kIndexBits;
}

void ReadInnerTiles(ByteReader &in, NavFile &file) {
    for (int32_t i = 0; i < file.tileCount && in.Ok(); ++i) {
        const auto reference = in.Read<uint32_t>(), size = in.Read<uint32_t>();
        // A zero here ends the list without failing the reader, so tileCount is only an upper
        // bound, and Read goes on right after this pair.
        if (reference == 0 || size == 0) return;
        file.innerTiles.push_back({reference, in.ReadBytes(size)});
    }
}

void ReadTileNames(ByteReader &in, NavFile &file) {
    for (uint32_t left = in.Read<uint32_t>(); left > 0 && in.Ok(); --left) {
        const auto length = in.Read<uint32_t>();
        if (length > kMaxNameLength) in.Fail();
        file.tileNames.emplace_back(in.ReadText(length));
    }
}

} // namespace

bool NavFile::Read(std::span<const uint8_t> bytes, const char *path) {
    ByteReader in(bytes);
    if (in.Read<uint32_t>() != kMagic) return LogError("Loading not detour file : %s", path), false;
    in.Read(version), in.Read(tileCount);
    for (float &coordinate : params.orig) in.Read(coordinate);
    in.Read(params.tileWidth), in.Read(params.tileHeight), in.Read(params.maxTiles), in.Read(params.maxPolys);
    if (in.Ok() && version < kOldestVersion)
        return LogError("Loading detour file  %s of version %d, while cur version is: %d", path, version, kVersion),
               false;

    if (version == kOldestVersion) ReadInnerTiles(in, *this);
    // Version 3 has its tiles here, version 4 nothing, version 5 the names, and version 6 this
    // mark and then the names.
    if (version > kNamingVersion) in.Skip(kTimeMarkSize);
    if (version >= kNamingVersion) ReadTileNames(in, *this);
    const std::string_view text = in.ReadText(in.Read<uint32_t>());
    if (!in.Ok() || !AreWithinLimits(params)) return LogError("Loading detour file error : %s", path), false;

    utils::XmlDoc document;
    if (document.LoadFromMemory(text, path) && ReadNavConfig(document, config) && config.recast.IsUsable()) return true;
    LogError("load config error %s", path);
    return false;
}

std::string NavFile::Write() const {
    common::ByteWriter out;
    const auto writeText = [&](const std::string &text) {
        out.Write<uint32_t>(uint32_t(text.size())), out.WriteText(text);
    };
    // The count comes from tileNames, and innerTiles is not written, so an object read from
    // version 3 or 4 needs its names filled in first.
    out.Write<uint32_t>(kMagic), out.Write<int32_t>(kVersion), out.Write<int32_t>(int32_t(tileNames.size()));
    for (const float number : {params.orig[0], params.orig[1], params.orig[2], params.tileWidth, params.tileHeight})
        out.Write<float>(number);
    out.Write<int32_t>(params.maxTiles), out.Write<int32_t>(params.maxPolys);
    out.WriteZeros(kTimeMarkSize);
    out.Write<uint32_t>(uint32_t(tileNames.size()));
    std::ranges::for_each(tileNames, writeText);
    writeText(WriteNavConfig(config));
    return out.Take();
}

std::string GetTileFolder(const std::string &path) { return framework::WithoutExtension(path); }

} // namespace kivo::detour
