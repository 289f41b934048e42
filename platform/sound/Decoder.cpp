#include "platform/sound/Decoder.h"

#include <sndfile.h>

#include <algorithm>
#include <cstring>
#include <mutex>

namespace platform::sound {

namespace {

File &AsFile(void *file) { return *static_cast<File *>(file); }

sf_count_t SeekFile(sf_count_t offset, int origin, void *user) {
    File &file = AsFile(user);
    const int64_t base = origin == SEEK_CUR ? file.Tell() : origin == SEEK_END ? file.GetSize() : 0;
    file.Seek(base + std::clamp<int64_t>(offset, -int64_t(UINT32_MAX), UINT32_MAX));
    return file.Tell();
}

sf_count_t ReadFile(void *buffer, sf_count_t count, void *user) {
    return AsFile(user).Read(buffer, uint32_t(std::clamp<sf_count_t>(count, 0, UINT32_MAX)));
}

SF_VIRTUAL_IO s_fileAccess = {
    .get_filelen = [](void *user) -> sf_count_t { return AsFile(user).GetSize(); },
    .seek = SeekFile,
    .read = ReadFile,
    .write = nullptr,
    .tell = [](void *user) -> sf_count_t { return AsFile(user).Tell(); },
};

// Returns the size of the ID3 tag at the offset, or 0 if there is none. The size is 10 bytes plus the number in the
// last four of them, which have seven bits each.
uint32_t ReadTagSize(File &file, uint32_t offset) {
    uint8_t header[10];
    file.Seek(offset);
    if (file.Read(header, sizeof header) < sizeof header || std::memcmp(header, "ID3", 3)) return 0;
    uint32_t size = 0;
    for (int i = 6; i < 10; ++i) size = size << 7 | (header[i] & 0x7F);
    return size + uint32_t(sizeof header);
}

// libsndfile 1.2 finds no sound after two tags, so remove all but the last one. Keep that: with it, the library
// overestimates the length of files that do not state it; without it, the library underestimates the length, and leaves
// out the end.
void RemoveExtraTags(File &file) {
    for (uint32_t size; (size = ReadTagSize(file, 0)) && ReadTagSize(file, size);) file.DropStart(size);
    file.Seek(0);
}

} // namespace

Decoder::~Decoder() {
    if (codec_) sf_close(codec_);
}

Result Decoder::Open(const FileSlice &slice, bool isStreamed) {
    if (Result result = file_.Open(slice, isStreamed); result != Result::Ok) return result;
    constexpr std::string_view kMidiMark = "MThd";
    char mark[kMidiMark.size()];
    if (std::string_view(mark, file_.Read(mark, sizeof mark)) == kMidiMark) return OpenMidi();
    RemoveExtraTags(file_);

    SF_INFO info{};
    {
        static std::mutex opening; // libsndfile keeps the reason of a failed open in a global
        std::lock_guard lock(opening);
        codec_ = sf_open_virtual(&s_fileAccess, SFM_READ, &info, &file_);
    }
    format_ = {info.samplerate, info.channels};
    if (!codec_ || !format_.IsValid() || info.frames <= 0) return Result::Format;
    frameCount_ = uint64_t(info.frames);
    return Result::Ok;
}

Result Decoder::OpenMidi() {
    if (file_.GetSize() > MidiPlayer::kMaxFileSize) return Result::Format;
    std::string bytes(file_.GetSize(), '\0');
    file_.Seek(0);
    if (file_.Read(bytes.data(), file_.GetSize()) < file_.GetSize()) return Result::FileBad;
    midi_ = MidiPlayer::Open(std::move(bytes), isLooped_);
    if (!midi_) return Result::Format;
    format_ = {MidiPlayer::kRate, MidiPlayer::kChannels};
    frameCount_ = midi_->GetFrameCount();
    return Result::Ok;
}

size_t Decoder::ReadFrames(float *frames, size_t count) {
    if (midi_) return midi_->Read(frames, count);
    return size_t(std::max<sf_count_t>(sf_readf_float(codec_, frames, sf_count_t(count)), 0));
}

// Decodes to floats, because libsndfile's own conversion to shorts wraps around where a lossy format exceeds the range.
size_t Decoder::Read(std::span<int16_t> samples) {
    std::array<float, 2048> decoded;
    const size_t channels = format_.channels, mixed = GetMixedChannels(), wanted = samples.size() / mixed;
    size_t done = 0;
    while (done < wanted) {
        const size_t requested = std::min(wanted - done, decoded.size() / channels);
        const size_t frames = ReadFrames(decoded.data(), requested);
        if (frames == 0) break;
        ConvertChannels({decoded.data(), frames * channels}, format_.channels, is3D_, &samples[done * mixed]);
        done += frames;
    }
    return done * mixed;
}

bool Decoder::Rewind() {
    if (midi_) midi_->Rewind();
    return midi_ || sf_seek(codec_, 0, SEEK_SET) == 0;
}

} // namespace platform::sound
