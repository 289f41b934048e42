// Reads, plays, edits, and writes track files, and reads them again. Also reads key blocks in every packing, and as
// XML.
#include "tests/support/TrackFile.h"

#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/track/TrackData.h"
#include "engine/world/track/TrackFactory.h"
#include "engine/world/track/TrackSampled.h"
#include "tests/support/Fuzz.h"

using namespace kivo;
using namespace kivo::world;

// Seeds with well-formed input for each reader in FuzzOne. The times contain 250 twice, which
// gives an interval of no length, and the key blocks have the 5 keys that FuzzOne asks for, packed
// with flags that it tries.
std::vector<std::string> FuzzSeeds() {
    const tests::KeyBlock moving = {.positions = {{0, 0, 0}, {1, 2, 3}, {4, 5, 6}, {4, 5, 6}, {0, 1, 0}},
                                    .rotations = {{}, {0, 1, 0, 0}, {0.6f, 0, 0, 0.8f}, {0, 0, 1, 0}, {}}};
    tests::KeyBlock euler = moving;
    euler.eulerOrder = 3;
    const std::vector<float> times = {0, 100, 250, 250, 1000};
    return {
        tests::TrackFile{.times = times, .segments = {moving}}.Bytes(),
        tests::TrackFile{0x10000, 256, "old", false, 1, true, false, 1, times, {euler, {}, moving}}.Bytes(),
        moving.Bytes(14), euler.Bytes(6),
        "<K HasPositionKeys='true' HasRotationKeys='true' EulerFlags='2'><A Position='1,2,3'/><B Euler='1,0,0'/></K>"};
}

static void Use(const BoneKeyTrack &keys, uint32_t packFlags) {
    TransInfo sample;
    // Key 5 lies behind the last of five keys, and input from XML may have fewer still.
    for (size_t key = 0; key < 6; ++key) keys.Sample(key, 0.4f, sample, key & 1, Interpolation::Cubic);
    keys.GetByteSize(packFlags);
}

static void Use(TrackData &data) {
    const auto track = TrackFactory::Instance().CreateSampledTrack();
    track->BindSegment(data);
    math3d::Matrix matrix;
    for (float time : {0.f, 120.f, 999.f, 5000.f, 1e30f}) {
        track->SetTime(time);
        track->GetKeyTransform(matrix, track->GetKeyIndex(time));
        // AddKey refuses a time that already has a key, such as 0. The transform then goes to the
        // first key.
        track->SetKeyTransform(track->AddKey(time).value_or(0), matrix);
    }
    track->SetKeyTime(1, 50);
    track->RemoveKey(track->GetKeyCount() - 1);

    common::ByteWriter writer;
    data.WriteBody(writer);
    common::ByteReader reader(writer.Bytes().data(), writer.Size());
    // What was written after the edits must be readable again down to the last byte. A failure
    // aborts, so that the fuzzer notices it.
    if (!TrackData().ParseBody(reader) || reader.Remaining()) std::abort();
}

void FuzzOne(std::span<const uint8_t> input) {
    if (TrackData data; data.Parse(input, "fuzz")) Use(data);
    BoneKeyTrack keys;
    // A new reader starts at the first byte for each packing, while the keys object is reused and
    // still holds what the previous attempt left in it.
    for (uint32_t packFlags : {0, 6, 14})
        if (common::ByteReader reader(input); keys.ReadBinary(reader, 5, packFlags)) Use(keys, packFlags);
    if (utils::XmlDoc doc; doc.LoadFromMemory({reinterpret_cast<const char *>(input.data()), input.size()})) {
        keys.ReadXml(doc);
        Use(keys, 0);
    }
}
