// Reads animation files, and samples all of their tracks.
#include "engine/world/anim/GisFile.h"
#include "tests/engine/world/anim/AnimSeeds.h"
#include "tests/support/Fuzz.h"
#include "tests/support/ResourceFolder.h"

using namespace kivo;

std::vector<std::string> FuzzSeeds() {
    std::vector<std::string> seeds;
    // Versions whose upper part is 6 give two seeds, the others one, so the eight versions make
    // ten seeds. The first Bytes call must come before isSeparate is set, or the variant with the
    // clips inside the file would be lost.
    for (const uint32_t version : {0x30000, 0x30004, 0x40003, 0x1040004, 0x50001, 0x50004, 0x60000, 0x60001}) {
        tests::AnimFile file = tests::MakeSeedFile(version);
        seeds.push_back(file.Bytes());
        file.isSeparate = true;
        if (version >> 16 == 6) seeds.push_back(file.Bytes());
    }
    return seeds;
}

void FuzzOne(std::span<const uint8_t> input) {
    static const tests::ResourceFolder folder; // an empty folder, so clips in separate files are not found
    world::GisFile file;
    if (!file.Read(input, "fuzz.gis")) return;
    for (const world::SkelAnimation &anim : file.anims) {
        // The times include one before the start and the exact end. The fixed ones can lie past
        // the end of a short clip, which Locate must cope with.
        for (const float time : {-1.f, 120.f, 250.f, anim.length}) {
            for (size_t track = 0; anim.keys && track < anim.format.trackCount; ++track) {
                world::TransInfo sample;
                world::AnimKeys::Sampler(*anim.keys, anim.keyTimes.Locate(time)).Sample(track, sample);
                // A sum with NaN is NaN, so one test covers both numbers.
                if (std::isnan(sample.position.x + sample.rotation.w)) std::abort();
            }
        }
    }
}
