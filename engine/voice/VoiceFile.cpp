#include "engine/voice/VoiceFile.h"

#include "engine/audio/AmrFormat.h"
#include "engine/audio/Gain.h"
#include "engine/common/WholeFile.h"
#include "engine/framework/Path.h"
#include "engine/game/IResFileSystem.h"
#include "engine/http/Transfer.h"
#include "platform/Files.h"

#include <opencore-amrnb/interf_dec.h>
#include <opencore-amrwb/dec_if.h>

#include <cstring>

namespace kivo::voice {

namespace {

struct Codec {
    std::string_view mark;
    int rate;
    size_t frameSamples;
    uint8_t payloadSizes[16]; // by the frame's type; 0 ends the message
    void *(*open)();
    void (*decode)(void *state, const unsigned char *frame, short *samples, int isBadFrame);
    void (*close)(void *state);
};

// clang-format off
constexpr Codec kCodecs[] = {
    {audio::kAmrMark, 8000, audio::kAmrFrameSamples, {12, 13, 15, 17, 19, 20, 26, 31, 5, 6, 5, 5},
     Decoder_Interface_init, Decoder_Interface_Decode, Decoder_Interface_exit},
    {audio::kAmrWBMark, 16000, audio::kAmrWBFrameSamples, {17, 23, 32, 36, 40, 46, 50, 58, 60, 5},
     D_IF_init, D_IF_decode, D_IF_exit},
};
// clang-format on

std::vector<int16_t> DecodeFrames(const Codec &codec, std::string_view frames, std::stop_token stop) {
    const std::unique_ptr<void, void (*)(void *)> state(codec.open(), codec.close);
    std::vector<int16_t> samples;
    while (state && !frames.empty() && samples.size() < size_t(kMaxVoiceSeconds * codec.rate) &&
           !stop.stop_requested()) {
        const size_t size = 1 + codec.payloadSizes[uint8_t(frames[0]) >> 3 & 15];
        if (size == 1 || size > frames.size()) break;
        unsigned char frame[64] = {}; // has room for the largest frame, because the codec does not get a size
        std::memcpy(frame, frames.data(), size);
        samples.resize(samples.size() + codec.frameSamples);
        codec.decode(state.get(), frame, &samples[samples.size() - codec.frameSamples], 0);
        frames.remove_prefix(size);
    }
    return samples;
}

// Returns the largest gain with which at most one sample in 200 is clipped. Clipped speech is hard to understand, but a
// single cough must not keep the rest quiet.
float FindLargestGain(std::span<const int16_t> samples) {
    std::vector<uint16_t> levels(samples.size() + 1);
    std::ranges::transform(samples, levels.begin(), [](int sample) { return uint16_t(std::abs(sample)); });
    const auto loud = levels.begin() + levels.size() * 199 / 200;
    std::ranges::nth_element(levels, loud);
    return 32767.0f / float(std::max<int>(*loud, 1));
}

std::string ReadResource(const std::string &path) {
    game::IResFileSystem *resources = common::g_interfaces.resFileSystem;
    const game::FilePtr file = resources ? resources->Open(path, true) : nullptr;
    if (!file || file->GetSize() > kMaxVoiceFileSize) return {};
    std::string bytes(file->GetSize(), '\0');
    bytes.resize(file->Read(bytes.data(), file->GetSize()));
    return bytes;
}

} // namespace

std::optional<std::string> ReadVoiceFile(const std::string &path) {
    platform::FileStatus status;
    std::string bytes;
    const std::string found = platform::FindPathNoCase(path);
    if (!platform::GetFileStatus(found, status) || status.size > kMaxVoiceFileSize) return std::nullopt;
    return common::ReadWholeFile(found, bytes) ? std::optional(std::move(bytes)) : std::nullopt;
}

std::string FetchVoice(const std::string &path, std::stop_token stop) {
    for (const char *scheme : {"http://", "file://", "https://"})
        if (path.starts_with(scheme)) return http::Transfer({.url = path, .sizeLimit = kMaxVoiceFileSize}, stop).body;
    return framework::Path(path).IsAbsolute() ? ReadVoiceFile(path).value_or("") : ReadResource(path);
}

VoiceSamples DecodeVoice(std::string_view file, float volume, std::stop_token stop) {
    for (const Codec &codec : kCodecs) {
        if (!file.starts_with(codec.mark)) continue;
        VoiceSamples voice{codec.rate, DecodeFrames(codec, file.substr(codec.mark.size()), stop)};
        audio::ApplyGain(voice.samples, std::min(volume, FindLargestGain(voice.samples)));
        return voice;
    }
    return {};
}

} // namespace kivo::voice
