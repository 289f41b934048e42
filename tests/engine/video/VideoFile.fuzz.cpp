#include "engine/video/IFrameDecoder.h"
#include "tests/support/Fuzz.h"
#include "tests/support/TempFolder.h"
#include "tests/support/VideoFiles.h"

#include <thread>

using namespace kivo;

std::vector<std::string> FuzzSeeds() {
    const tests::TempFolder folder;
    std::vector<std::string> seeds;
    for (const char *name : {"a.mp4", "a.mkv", "a.ts", "a.avi", "a.flv"})
        seeds.push_back(
            folder.Read(tests::MakeClip(name, tests::CountingPictures(4, "16x16") + tests::Sound("t", 0.1))));
    return seeds;
}

// Opens the video, plays a part with a clock that runs very fast, and seeks.
void FuzzOne(std::span<const uint8_t> input) {
    [[maybe_unused]] static const int silence = setenv("SDL_AUDIODRIVER", "dummy", 1);
    const tests::TempFolder folder;
    folder.Write("clip", {reinterpret_cast<const char *>(input.data()), input.size()});
    std::atomic<double> now = 0;
    const auto decoder = media::CreateFrameDecoder(media::CreateAudioPlayer(), {.clock = [&] { return now += 0.01; }});
    if (!decoder->Open("clip")) return;
    decoder->StartPlaying(false);
    for (int pass = 0; pass < 8; ++pass) {
        std::this_thread::sleep_for(std::chrono::microseconds(500));
        decoder->Refresh();
        if (pass == 4) decoder->SeekToFraction(0.5);
    }
}
