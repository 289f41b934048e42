/*
 * Turns the bytes of an animation file into a GisFile, in one of three layouts that the major
 * version selects: up to 3, 4, or 5 and later. One reader runs through the file from front to
 * back, so the order of the reads is the format itself. Bad data ends up as a failed reader, which
 * Read checks at the end before it accepts the contents. Animations in files of their own get
 * another reader for that file.
 */
#include "engine/world/anim/GisFile.h"

#include "engine/common/ByteReader.h"
#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Path.h"
#include "engine/framework/Text.h"
#include "engine/game/ResourceFiles.h"
#include "engine/math3d/Angles.h"
#include "engine/world/WorldState.h"

namespace kivo::world {

using common::ByteReader;
using common::LogError;

namespace {

constexpr size_t kMinFileSize = 40;
constexpr size_t kOldBoneSize = 33; // bytes, none of which are used

// The floats fill the value in the order of its members in memory. An infinity or NaN fails the
// reader, but the value is still returned and stored; the check at the end of Read discards it.
template <class Value>
Value ReadFloats(ByteReader &reader) {
    std::array<float, sizeof(Value) / sizeof(float)> floats;
    for (float &number : floats)
        if (!std::isfinite(number = reader.Read<float>())) reader.Fail();
    return std::bit_cast<Value>(floats);
}

void ReadBindMatrices(ByteReader &reader, uint16_t count, GisFile &file) {
    // The first exporters had the model face the other way.
    const auto [sine, cosine] = math3d::SinCos(math3d::kPi);
    // The cosine is -1 and the sine about 0, so this negates x and z and keeps y.
    const math3d::Matrix halfTurn = {{{cosine, 0, -sine, 0}, {0, 1, 0, 0}, {sine, 0, cosine, 0}, {0, 0, 0, 1}}};
    for (uint16_t bone = 0; bone < count; ++bone) {
        math3d::Matrix matrix = ReadFloats<math3d::Matrix>(reader);
        // The whole word is compared, with the branch in its top byte, so only files of branch 0
        // can be below this limit.
        if (file.version.word < 0x20002) matrix = Product(halfTurn, matrix);
        file.bindMatrices.push_back(matrix);
        file.inverseBindMatrices.emplace_back(matrix).Inverse();
    }
}

void ReadLegacyRecords(ByteReader &reader, uint16_t boneCount, GisFile &file) {
    for (uint16_t left = reader.Read<uint16_t>(); left > 0 && reader.Ok(); --left) {
        // Below major 4, records are accepted only from major 3 of branch 0: the shifted word is
        // 0x0003 there, but 0x0103 in branch 1. A version 2 file passes only if it has no records.
        if (file.version.Major() < 4 && file.version.word >> 16 != 3) {
            LogError("gis version too old!");
            return reader.Fail();
        }
        // Adds one entry to both lists, so that events[i] belongs to anims[i].
        file.events.push_back(file.anims.emplace_back().ReadLegacyRecord(reader, file.version, boneCount));
    }
}

void ReadUpToMajor3(ByteReader &reader, GisFile &file) {
    const uint16_t boneCount = reader.Read<uint16_t>();
    if (boneCount == 0 || boneCount > SkelAnimation::kMaxBones) return reader.Fail();
    reader.Skip(kOldBoneSize * boneCount);
    // Version 0x30003 has both the matrices and the flag, 0x30002 only the matrices, and 0x30004
    // only the flag.
    if (file.version.word < 0x30004) ReadBindMatrices(reader, boneCount, file);
    if (file.version.word >= 0x30003) file.hasTransit = reader.Read<uint8_t>();
    ReadLegacyRecords(reader, boneCount, file);
}

void ReadMajor4(ByteReader &reader, GisFile &file) {
    if (file.version.Number() < 0x40005) file.hasTransit = reader.Read<uint8_t>();
    ReadLegacyRecords(reader, 0, file);
}

void ReadSkeleton(ByteReader &reader, GisFile &file) {
    const uint32_t count = reader.Read<uint32_t>();
    if (count > SkelAnimation::kMaxBones) return reader.Fail();
    for (uint32_t bone = 0; bone < count; ++bone) {
        // Names are hashed in lower case, as in Rig::FindBone; otherwise bones would not match by
        // name.
        const std::string name = sys::ToLowerCopy(TruncateAnimName(reader.ReadText(kAnimNameSize)));
        file.boneHashes.push_back(common::HashString(name.c_str()));
    }
    // The braces make the three reads run from left to right, in the order of the file.
    for (uint32_t bone = 0; bone < count; ++bone)
        file.bindPoses.push_back({ReadFloats<math3d::Vector3>(reader), ReadFloats<math3d::Quaternion>(reader),
                                  ReadFloats<math3d::Vector3>(reader)});
}

// Returns false if the data is invalid. If the separate file is missing, the animation only has no keys.
bool ReadSeparateAnim(ByteReader entry, const std::string &path, GisFile &file) {
    const uint32_t version = file.version.Number();
    const bool hasHeader = version == GisVersion::kNewest;
    SkelAnimation &anim = file.anims.emplace_back();
    hasHeader ? anim.ReadHeader(entry) : anim.SetName(entry.ReadText(kAnimNameSize));
    // The new animation is already in the list, so a size of 1 means the first one of this file.
    const bool isWanted = !g_worldSettings.asyncAnimationLoading || file.anims.size() == 1 ||
                          g_worldSettings.IsHighPriorityAnim(anim.name);
    // With a header, an animation whose keys can wait is complete enough, and its file is not
    // opened. Version 0x60000 only has the name here, so the file is read even then, but without
    // installing keys as permanent.
    if (!entry.Ok() || (hasHeader && !isWanted)) return entry.Ok();

    const std::string ownPath = GisFile::GetSeparatePath(path, anim.name);
    const game::FilePtr own = common::g_interfaces.resFileSystem->Open(ownPath);
    if (!own) {
        LogError("unable to read %s", ownPath.c_str());
        return true;
    }
    ByteReader reader(game::GetBytes(*own));
    anim.ReadRecord(reader, version, isWanted);
    if (isWanted) anim.cacheMode = AnimCacheMode::Always;
    return reader.Ok();
}

void ReadFromMajor5(ByteReader &reader, const std::string &path, GisFile &file) {
    const uint32_t version = file.version.Number();
    const uint16_t count = reader.Read<uint16_t>();
    if (version >= GisVersion::kWithSkeleton) {
        ReadSkeleton(reader, file);
        file.hasSeparateAnims = reader.Read<uint16_t>();
        reader.Skip(2);
    }
    if (!file.hasSeparateAnims) {
        for (uint16_t i = 0; i < count && reader.Ok(); ++i) {
            SkelAnimation &anim = file.anims.emplace_back();
            anim.ReadRecord(reader, version, true);
            anim.cacheMode = AnimCacheMode::Always;
        }
        return;
    }
    if (GisFile::GetSeparatePath(path, {}).empty()) {
        LogError("Unable to open seperate animation file %s", path.c_str());
        return reader.Fail();
    }
    // The stride has 64 bits so that its product with the count cannot wrap around and pass the
    // size check.
    const uint64_t stride = version == GisVersion::kNewest ? reader.Read<uint32_t>() : kAnimNameSize;
    if (count * stride > reader.Remaining()) return reader.Fail();
    // Each entry gets a reader of exactly one stride, so it cannot run into the next one, and any
    // unread rest is skipped.
    for (uint16_t i = 0; i < count && reader.Ok(); ++i)
        if (!ReadSeparateAnim(ByteReader(reader.ReadBytes(stride)), path, file)) reader.Fail();
}

const char *FindFault(GisVersion version) {
    if (version.Branch() > GisVersion::kLastBranch) return "is not suitable for current branch";
    if (version.Number() < GisVersion::kOldest) return "too old";
    return version.Number() > GisVersion::kNewest ? "too new" : nullptr;
}

} // namespace

bool GisFile::Read(std::span<const uint8_t> bytes, const std::string &path) {
    ByteReader reader(bytes);
    if (bytes.size() >= kMinFileSize && reader.ReadText(4) == "RGIS") {
        version = {reader.Read<uint32_t>()};
        if (const char *fault = FindFault(version)) {
            LogError("Skeletal animation file %s version %s!", path.c_str(), fault);
            return false;
        }
        if (version.Major() >= 5)
            ReadFromMajor5(reader, path, *this);
        else if (version.Major() == 4)
            ReadMajor4(reader, *this);
        else
            ReadUpToMajor3(reader, *this);
        // From major 5 on, nothing has filled the events, so this adds an empty one for each
        // animation.
        events.resize(anims.size());
        if (reader.Ok()) return true;
    }
    // Clears what has been read so far, so that bad data leaves no half-filled lists behind.
    LogError("Bad format in skeletal animation file %s!", path.c_str());
    *this = {};
    return false;
}

// If several animations have the same hash, the first one is found.
uint16_t GisFile::FindAnim(const char *name) const {
    const auto found = std::ranges::find(anims, common::HashString(name), &SkelAnimation::nameHash);
    return found == anims.end() ? kNoAnim : uint16_t(found - anims.begin());
}

std::string GisFile::GetSeparatePath(std::string_view path, std::string_view animName) {
    if (framework::ExtensionOf(path).empty()) return {};
    return framework::WithExtension(path, "_gis\\" + std::string(animName) + ".gis");
}

} // namespace kivo::world
