/*
 * Loads, checks, edits and saves the keys of a sampled track. Load passes the file to Parse, which
 * reads the header, checks the version and lets ParseBody read the rest; WriteBody writes the same
 * layout. The times are in one list and the values in the segments, matched by index. Each segment
 * therefore needs exactly one key for each time, and adding or removing a key changes both sides.
 */
#include "engine/world/track/TrackData.h"

#include "engine/common/ByteWriter.h"
#include "engine/common/WholeFile.h"
#include "engine/common/log/LogPrint.h"
#include "engine/game/IResFileSystem.h"
#include "engine/world/track/TrackDataMgr.h"

#include <cmath>

// A track file:
//
//      0  "KTRK"
//      4  u32      version
//      8  u16      type; only 256 has a body
//     10  32 bytes name, padded with zeros
//     42  u8 x 4   loop, play mode, faces forward, keeps up
//     46  u16      accumulation flags
//     48  u16      count of keys, then an f32 for each: its time in milliseconds
//         u16      count of segments, then the block of a BoneKeyTrack for each, in plain floats

namespace kivo::world {

using common::ByteReader;
using common::ByteWriter;
using common::LogError;

namespace {

constexpr std::string_view kMagic = "KTRK";
constexpr size_t kNameSize = 32;

// Key times must stay finite when they are doubled for ping-pong, and again for the end of the last segment.
bool IsKeyTime(float time) { return std::abs(time) < 1e37f; }

// Equal neighbours are allowed. A NaN fails the first test, so the order is checked only for
// comparable numbers.
bool AreKeyTimes(std::span<const float> times) {
    return std::ranges::all_of(times, IsKeyTime) && std::ranges::is_sorted(times);
}

game::FilePtr OpenTrackFile(const char *path) {
    game::IResFileSystem *files = common::g_interfaces.resFileSystem;
    game::FilePtr file = files ? files->Open(path) : nullptr;
    if (!file) common::LogWarning("Track file %s is not found!", path);
    return file;
}

std::span<const uint8_t> BytesOf(const game::IFile &file) {
    return {reinterpret_cast<const uint8_t *>(file.GetData()), file.GetSize()};
}

} // namespace

std::optional<TrackFileHeader> TrackFileHeader::Load(const char *path) {
    const game::FilePtr file = OpenTrackFile(path);
    if (!file) return std::nullopt;
    ByteReader reader(BytesOf(*file));
    return Read(reader);
}

std::optional<TrackFileHeader> TrackFileHeader::Read(ByteReader &reader) {
    // A wrong magic does not stop the reading; the result is judged once at the end. Braces
    // evaluate from left to right, so the version is read before the type.
    const bool isTrack = reader.ReadText(kMagic.size()) == kMagic;
    const TrackFileHeader header = {reader.Read<uint32_t>(), reader.Read<TrackType>()};
    return isTrack && reader.Ok() ? std::optional(header) : std::nullopt;
}

void TrackFileHeader::Write(ByteWriter &writer) const {
    writer.WriteText(kMagic);
    writer.Write<uint32_t>(version);
    writer.Write<TrackType>(type);
}

TrackData::TrackData(const TrackData &other)
    : SharedObject(ResType::Unknown), version(other.version), trackName(other.trackName), settings(other.settings),
      keyTimes_(other.keyTimes_), segments_(other.segments_) {}

void TrackData::Release() { TrackDataMgr::Instance().Release(this); }

bool TrackData::Load(const char *path) {
    const game::FilePtr file = OpenTrackFile(path);
    return file && Parse(BytesOf(*file), path);
}

bool TrackData::Parse(std::span<const uint8_t> file, const char *path) {
    ByteReader reader(file);
    const std::optional<TrackFileHeader> header = TrackFileHeader::Read(reader);
    if (header) version = header->version;
    // The version is checked before the body, so a file of another version gets its own message
    // instead of a format error.
    if (header && version < TrackFileHeader::kOldestVersion) {
        LogError("Track file %s version too old!", path);
    } else if (header && version > TrackFileHeader::kVersion) {
        LogError("Track file %s version too new!", path);
    } else if (!header || header->type != TrackType::Sampled || !ParseBody(reader) || GetKeyCount() == 0 ||
               segments_.empty()) {
        LogError("Bad format in track file %s!", path);
    } else {
        SetName(common::SharedString(path));
        fileSize_ = uint32_t(file.size());
        return true;
    }
    return false;
}

bool TrackData::ParseBody(ByteReader &reader) {
    // At most 31 characters count, and the name ends at the first zero among them.
    const std::string_view name = reader.ReadText(kNameSize).substr(0, kNameSize - 1);
    trackName = name.substr(0, name.find('\0'));
    const auto flag = [&] { return reader.Read<uint8_t>() != 0; };
    // The reads must happen in the order of the file. The braces guarantee this, whereas the
    // arguments of a function call could be evaluated in another order.
    settings = {flag(), reader.Read<PlayMode>(), {flag(), flag()}, reader.Read<uint16_t>()};
    // In the oldest version, this was only on or off.
    if (version <= TrackFileHeader::kOldestVersion && settings.accumulate) settings.accumulate = Accumulate::kAll;

    const uint16_t keyCount = reader.Read<uint16_t>();
    std::vector<float> times;
    for (ByteReader list(reader.ReadBytes(keyCount * sizeof(float))); list.Remaining();)
        times.push_back(list.Read<float>());
    const uint16_t segmentCount = reader.Read<uint16_t>();
    // Failing the reader sends bad counts and times down the same path as a file that is too
    // short: the loop below does not run, and the function returns false.
    if (segmentCount > kMaxSegments || !AreKeyTimes(times)) reader.Fail();

    std::vector<BoneKeyTrack> segments;
    while (reader.Ok() && segments.size() < segmentCount) segments.emplace_back().ReadBinary(reader, keyCount);
    if (!reader.Ok()) return false;
    // Stored only after everything has been read, so a failure leaves the previous keys and
    // segments in place.
    keyTimes_.SetFromFloats(times);
    segments_ = std::move(segments);
    return true;
}

// The order and widths must match ParseBody. The name is cut to 31 characters so that at least one
// zero follows; a name of 5 characters gets 27 zeros.
void TrackData::WriteBody(ByteWriter &writer) const {
    const std::string_view name = std::string_view(trackName).substr(0, kNameSize - 1);
    writer.WriteText(name);
    writer.WriteZeros(kNameSize - name.size());
    writer.Write<uint8_t>(settings.loop);
    writer.Write<PlayMode>(settings.playMode);
    writer.Write<uint8_t>(settings.orientation.facesForward);
    writer.Write<uint8_t>(settings.orientation.keepsUp);
    writer.Write<uint16_t>(settings.accumulate);
    writer.Write<uint16_t>(GetKeyCount());
    for (float time : keyTimes_.GetKeys()) writer.Write<float>(time);
    writer.Write<uint16_t>(uint16_t(segments_.size()));
    for (const BoneKeyTrack &segment : segments_) segment.WriteBinary(writer);
}

// Measures by writing to a temporary buffer, so the size cannot differ from what WriteBody
// produces. Three keys, for example, take 42 + 12 bytes plus the segments.
size_t TrackData::BodySize() const {
    ByteWriter writer;
    WriteBody(writer);
    return writer.Size();
}

bool TrackData::SaveFile(const std::string &path) const {
    ByteWriter writer;
    TrackFileHeader().Write(writer);
    WriteBody(writer);
    return common::WriteWholeFile(path, writer.Bytes().data(), writer.Size());
}

bool TrackData::SetKeys(std::span<const float> times, BoneKeyTrack segment) {
    // Checked before anything changes, so false leaves the old keys intact.
    if (times.size() != segment.keyCount || !AreKeyTimes(times)) return false;
    keyTimes_.SetFromFloats(times);
    segments_.clear();
    segments_.push_back(std::move(segment));
    return true;
}

std::optional<uint16_t> TrackData::AddKey(float time) {
    if (GetKeyCount() == 0 || !IsKeyTime(time) || time <= keyTimes_.GetKeys().front()) return std::nullopt;
    // Located before the insertion, because the place refers to the old intervals. With keys at 0,
    // 100 and 200, a time of 150 lies halfway after key 1, so the new key is 2 and each segment
    // gets its value sampled there. The result at that time thus stays the same.
    const utils::KeyTimeList::Place place = keyTimes_.Locate(time);
    if (!keyTimes_.InsertKey(time)) return std::nullopt;
    const uint16_t key = uint16_t(place.key + 1);
    for (BoneKeyTrack &segment : segments_) {
        TransInfo value;
        segment.Sample(place.key, place.fraction, value);
        segment.InsertKey(key, value);
    }
    return key;
}

bool TrackData::RemoveKey(int key) {
    // The time list decides first. If it refuses, the segments are not touched and the counts
    // still agree.
    if (!HasKey(key) || !keyTimes_.RemoveKey(uint16_t(key))) return false;
    for (BoneKeyTrack &segment : segments_) segment.RemoveKey(size_t(key));
    return true;
}

bool TrackData::MoveKey(int key, float time) {
    // The segments need no change, because they hold values by index and not by time.
    return HasKey(key) && IsKeyTime(time) && keyTimes_.MoveKey(uint16_t(key), time);
}

bool TrackData::ScaleKeyTimes(float factor) {
    const auto staysKeyTime = [&](float time) { return IsKeyTime(time * factor); };
    // All products are tested before any time changes. The negated comparison also rejects a NaN
    // factor, and a negative one would reverse the order.
    if (!(factor > 0) || !std::ranges::all_of(keyTimes_.GetKeys(), staysKeyTime)) return false;
    keyTimes_.Scale(factor);
    return true;
}

void TrackData::SetKeyTransform(int key, const math3d::Matrix &matrix, uint16_t channels) {
    if (HasKey(key) && !segments_.empty()) segments_.front().SetKeyFromMatrix(size_t(key), matrix, channels);
}

void TrackData::GetKeyMatrix(math3d::Matrix &out, int key) const {
    if (!HasKey(key)) return;
    out.SetIdentity();
    // Each further segment is multiplied in from the left, so two segments give the second times
    // the first.
    for (const BoneKeyTrack &segment : segments_) {
        math3d::Matrix inner;
        segment.GetKey(size_t(key)).ToMatrix(inner);
        math3d::Multiply(inner, out, out);
    }
}

void TrackData::ScalePositions(float factor) {
    // Since the segments are multiplied together, the whole path scales evenly only if the
    // positions of all of them get the same factor.
    for (BoneKeyTrack &segment : segments_) segment.ScalePositions(factor);
}

} // namespace kivo::world
