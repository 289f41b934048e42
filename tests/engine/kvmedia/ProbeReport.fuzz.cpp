#include "engine/kvmedia/Transcoder.h"
#include "tests/support/Fuzz.h"

using namespace kivo::media;

std::vector<std::string> FuzzSeeds() {
    return {R"({"streams":[{"width":1920,"height":1080,"duration":"12.345000","bit_rate":"1500000"}]})",
            R"({"streams":[{"width":2e9,"height":48,"tags":{"ENCODER":"x","DURATION":"-00:01:23.456000000"}}]})"};
}

void FuzzOne(std::span<const uint8_t> input) {
    const auto info = ReadProbeReport({input.begin(), input.end()});
    TranscodeVideoParam task{.start_time = 1, .output_width = INT32_MAX, .keep_aspect = true};
    if (info && FitTaskToInput(task, *info)) MakeTranscodeArguments(task, *info);
}
