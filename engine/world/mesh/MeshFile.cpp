/*
 * Parses the bytes of a geometry file into a MeshFile. A table lists the section readers in the
 * order they must run, and reading stops at the first one that leaves the ByteReader in a failed
 * state; its name is the error that the caller gets. Sections depend on earlier ones: the key
 * count tells how many old bounds to skip, the skeleton limits the bones of a skin, and the block
 * table locates vertices and parts. After a failure, the output may be partly filled.
 */
#include "engine/world/mesh/MeshFile.h"

#include "engine/common/Hash.h"
#include "engine/framework/Text.h"
#include "engine/world/mesh/ArrayReading.h"
#include "engine/world/mesh/VertexBlock.h"
#include "engine/world/track/TrackData.h"

#include <cmath>

namespace kivo::world {

using common::ByteReader;

namespace {

constexpr std::string_view kMagic = "RGIM";
constexpr uint32_t kLastVersionWithKeyBounds = 0x50001;
// Older tools stored bounds for keys, bones, and animations. The reader skips them.
constexpr uint64_t kBoundsSize = 28;

// Follows each bone up to a root, which has kNoBone as its parent. A walk with more steps than
// there are bones must be in a loop: with the parents 1 and 0, the third step exceeds the two
// bones and the check fails.
bool AreParentsValid(std::span<const uint8_t> parents) {
    for (uint8_t bone : parents)
        for (size_t depth = 0; bone != kNoBone; bone = parents[bone])
            if (bone >= parents.size() || ++depth > parents.size()) return false;
    return true;
}

class MeshFileReader {
public:
    MeshFileReader(std::span<const uint8_t> bytes, const MeshFile::Context &context, MeshFile &out)
        : in_(bytes), context_(context), out_(out) {}

    const char *Read() {
        static constexpr std::pair<const char *, void (MeshFileReader::*)()> kSections[] = {
            {"header", &MeshFileReader::ReadHeader},
            {"key times", &MeshFileReader::ReadKeyTimes},
            {"tracks", &MeshFileReader::ReadTracks},
            {"skeleton", &MeshFileReader::ReadSkeleton},
            {"animation bounds", &MeshFileReader::SkipAnimationBounds},
            {"block table", &MeshFileReader::ReadBlockTable},
            {"vertices", &MeshFileReader::ReadVertices},
            {"geometry parts", &MeshFileReader::ReadParts},
        };
        // The comma runs the section first and then tests the reader, so a bad value found by a
        // section ends the loop just like a file that is too short.
        for (const auto &[name, read] : kSections)
            if ((this->*read)(); !in_.Ok()) return name;
        return nullptr;
    }

private:
    bool IsSkeletal() const { return out_.header.type == MeshFileHeader::kSkeletal; }

    void ReadHeader() {
        out_.header = MeshFileHeader::Read(in_.ReadBytes(MeshFileHeader::kSize)).value_or(MeshFileHeader());
        const uint32_t version = out_.header.version;
        if (version < MeshFileHeader::kOldestVersion || version > MeshFileHeader::kNewestVersion) in_.Fail();
    }

    void ReadKeyTimes() {
        if (!in_.Read<uint8_t>()) return;
        out_.loopsFrames = in_.Read<uint8_t>();
        // Kept in a member because SkipAnimationBounds needs it later.
        keyCount_ = in_.Read<uint16_t>();
        std::vector<float> times;
        AppendArray(in_, keyCount_, times);
        if (!std::ranges::all_of(times, [](float time) { return std::isfinite(time); })) return in_.Fail();
        out_.keyTimes.emplace().SetFromFloats(times);
    }

    void ReadTracks() {
        if (!in_.Read<uint8_t>()) return;
        const uint32_t version = in_.Read<uint32_t>();
        // The file has one track for each sub-mesh, all with the same version. Without the test of
        // the reader, a damaged file would go on adding empty tracks.
        while (in_.Ok() && out_.tracks.size() < context_.subMeshCount) {
            TrackData &track = *out_.tracks.emplace_back(std::make_shared<TrackData>());
            track.version = version;
            track.ParseBody(in_);
            // With tracks, the key count comes from the first one and replaces the count from the
            // key times.
            keyCount_ = out_.tracks.front()->GetKeyCount();
        }
    }

    void ReadSkeleton() {
        if (!IsSkeletal()) return;
        const uint16_t count = in_.Read<uint16_t>();
        if (count == 0 || count > Skeleton::kMaxBones) return; // both mean that there is no skeleton

        Skeleton &skeleton = out_.skeleton;
        AppendArray(in_, count, skeleton.parents);
        for (uint16_t bone = 0; bone < count; ++bone) {
            // The name field has a fixed size. The name ends at the first zero byte, or fills the
            // field if there is none. Hashes are made from lower case, so a search by hash must
            // use lower case too.
            const std::string_view field = in_.ReadText(Skeleton::kNameSize);
            const std::string &name = skeleton.names.emplace_back(sys::ToLowerCopy(field.substr(0, field.find('\0'))));
            skeleton.nameHashes.push_back(common::HashString(name.c_str()));
        }
        if (in_.Read<uint8_t>()) in_.Skip(count * kBoundsSize);
        AppendArray(in_, count, skeleton.bindMatrices);
        // Rejects loops and parents out of range here, so that later code can walk up the bones
        // without checks.
        if (!AreParentsValid(skeleton.parents)) return in_.Fail();

        skeleton.inverseBindMatrices = skeleton.bindMatrices;
        for (math3d::Matrix &matrix : skeleton.inverseBindMatrices) matrix.Inverse();
        // With several bones without a parent there is no single root, and the field keeps its
        // default. The parents none, 0 and 0 make bone 0 the root.
        if (std::ranges::count(skeleton.parents, kNoBone) == 1)
            skeleton.root = uint8_t(std::ranges::find(skeleton.parents, kNoBone) - skeleton.parents.begin());
    }

    void SkipAnimationBounds() {
        if (!IsSkeletal()) {
            // Each key has one box per sub-mesh and one more. Ten keys and three sub-meshes make
            // 10 * 4 * 28 = 1120 bytes. The 64-bit 1 keeps the product from overflowing.
            if (out_.header.version <= kLastVersionWithKeyBounds)
                in_.Skip(keyCount_ * (context_.subMeshCount + uint64_t(1)) * kBoundsSize);
            return;
        }
        if (!in_.Read<uint8_t>()) return;
        // Each animation file has four bytes that are not needed, then a count of animations, each
        // with its own count of boxes.
        for (uint32_t file = 0; file < context_.animationFileCount && in_.Skip(4); ++file)
            for (uint16_t animations = in_.Read<uint16_t>(); animations > 0 && in_.Ok(); --animations)
                in_.Skip(in_.Read<uint16_t>() * kBoundsSize);
    }

    void ReadBlockTable() {
        in_.Seek(in_.Read<uint32_t>());
        AppendArray(in_, in_.Read<uint16_t>(), offsets_);
        // Braces evaluate from left to right, so the type is read before the number. The cast
        // turns 0xFFFFFFFF into -1, which means no part.
        for (uint16_t count = in_.Read<uint16_t>(); count > 0 && in_.Ok(); --count)
            out_.usages.push_back({in_.Read<BlockUsage>(), int16_t(in_.Read<uint32_t>())});
        // ReadVertices uses the first offset without a check, so there must be one.
        if (offsets_.empty()) in_.Fail();
    }

    void ReadVertices() {
        if (in_.Seek(offsets_[0])) ReadVertexBlock(in_, context_, out_);
    }

    void ReadParts() {
        const auto renderBlocks = size_t(std::ranges::count(out_.usages, BlockUsage::Render, &MeshFile::Usage::type));
        uint64_t size = 0;
        // Blocks for rendering come first, and block 0 counts as one even if no entry says so.
        // With one render entry and three offsets, blocks 1 and 2 become parts 1 and 2.
        for (size_t block = std::max<size_t>(renderBlocks, 1); block < offsets_.size() && in_.Seek(offsets_[block]);
             ++block) {
            ReadPart(out_.parts.emplace_back());
            // Overlapping blocks could turn a small file into a lot of data.
            if ((size += in_.Position() - offsets_[block]) > in_.Size()) in_.Fail();
        }
        // Part numbers start at 1, so a number equal to the count is still valid. Zero and
        // negative numbers pass, because UsePart treats them as no part.
        for (const auto [type, part] : out_.usages)
            if ((type == BlockUsage::Collision || type == BlockUsage::Picking) && part > std::ssize(out_.parts))
                in_.Fail();
    }

    void ReadPart(MeshGeometryPart &part) {
        const uint32_t count = in_.Read<uint32_t>();
        AppendArray(in_, count, part.positions);
        AppendArray(in_, in_.Read<uint32_t>(), part.indices);
        AppendArray(in_, in_.Read<uint32_t>(), part.colors);
        if (in_.Read<uint8_t>()) ReadSkin(in_, count, out_.skeleton.GetBoneCount(), part.bones, part.weights);

        // Drops an incomplete triangle at the end: of eight indices, six remain. The check below
        // then covers just the indices that are kept, and with four vertices allows 0 to 3.
        part.indices.resize(part.indices.size() / 3 * 3);
        if (!part.indices.empty() && FindLimits(part.indices).highest >= count) in_.Fail();
    }

    ByteReader in_;
    const MeshFile::Context &context_;
    MeshFile &out_;
    uint16_t keyCount_ = 0;
    std::vector<uint32_t> offsets_; // of the blocks
};

} // namespace

bool MeshFileHeader::HasMagic(std::span<const uint8_t> bytes) {
    return ByteReader(bytes).ReadText(kMagic.size()) == kMagic;
}

// Skips the magic without checking it; HasMagic does that. Returns nothing if the bytes are too
// few.
std::optional<MeshFileHeader> MeshFileHeader::Read(std::span<const uint8_t> bytes) {
    ByteReader in(bytes);
    in.Skip(kMagic.size());
    const uint32_t word = in.Read<uint32_t>();
    // The low 24 bits of the word are the version and the top 8 the encoding, so 0x02050001 means
    // version 0x50001 with encoding 2.
    const MeshFileHeader header = {word & 0xFFFFFF, uint8_t(word >> 24), in.Read<uint16_t>()};
    return in.Ok() ? std::optional(header) : std::nullopt;
}

const char *MeshFile::Read(std::span<const uint8_t> bytes, const Context &context) {
    // Adds to the vectors without clearing them, so this object must be empty before the call.
    return MeshFileReader(bytes, context, *this).Read();
}

} // namespace kivo::world
