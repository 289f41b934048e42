// Reads voice messages in both kinds of AMR.
#include "engine/voice/VoiceFile.h"

#include "tests/support/Fuzz.h"
#include "tests/support/audio/AmrFile.h"

using namespace kivo;

std::vector<std::string> FuzzSeeds() {
    // AMR works on 8000 samples a second and AMR-WB on 16000, so each seed has the rate of its
    // codec.
    return {tests::Encode("amr", tests::WavFile::Tone(400, 0.1, 0.5, 8000)),
            tests::Encode("amr-wb", tests::WavFile::Tone(400, 0.13, 0.5, 16000))};
}

void FuzzOne(std::span<const uint8_t> input) {
    voice::DecodeVoice({reinterpret_cast<const char *>(input.data()), input.size()}, 10);
}
