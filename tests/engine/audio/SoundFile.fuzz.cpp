// Loads and streams sound files of every format, and plays them.
#include "tests/engine/audio/FuzzedFiles.h"
#include "tests/support/Fuzz.h"
#include "tests/support/SoundFiles.h"
#include "tests/support/TempFolder.h"

using namespace kivo::tests;
using namespace platform::sound;

std::vector<std::string> FuzzSeeds() {
    const TempFolder folder;
    folder.Write("a.wav", WavFile::Tone(500, 0.01).Bytes());
    // Long enough to be streamed.
    if (std::system("ffmpeg -v error -f lavfi -i sine=d=0.8 -b:a 32k a.ogg a.flac -b:a 32k a.mp3")) std::abort();
    return {folder.Read("a.wav"), folder.Read("a.ogg"), folder.Read("a.flac"), folder.Read("a.mp3"),
            MidiNote(79, 69, 0.1)};
}

void FuzzOne(std::span<const uint8_t> input) {
    System &system = FuzzedFiles::GetSystem();
    FuzzedFiles::files["sound"].assign(input.begin(), input.end());
    for (const SoundMode mode : {SoundMode{.is3D = true}, {.isLooped = true, .longestKept = 0}}) {
        SoundPtr sound;
        Channel channel;
        if (system.CreateSound({"sound"}, mode, sound) != Result::Ok) continue;
        sound->GetLength();
        system.PlaySound(sound, {.pitch = 50}, channel);
        FuzzedFiles::Render(1024);
        channel.EndLoop();
        FuzzedFiles::Render(512);
        channel.Stop();
    }
}
