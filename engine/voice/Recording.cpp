#include "engine/voice/Recording.h"

#include "engine/audio/IAudio.h"
#include "engine/audio/IAudioEncoder.h"
#include "engine/common/log/LogPrint.h"
#include "platform/Files.h"

#include <cstring>

namespace kivo::voice {

// Only logs the first failure, because the file remembers that it has failed.
static void Write(std::FILE *file, const void *data, size_t size) {
    const bool hasFailed = std::ferror(file);
    if (size > 0 && std::fwrite(data, size, 1, file) != 1 && !hasFailed)
        common::LogError("Failed to write the voice recording: %s", std::strerror(errno));
}

static int WriteEncodedData(const void *data, int32_t byteCount, int32_t, void *file, audio::IAudioEncoder *) {
    Write(static_cast<std::FILE *>(file), data, byteCount);
    return 0;
}

std::unique_ptr<Recording> Recording::Start(audio::IAudio *audio, const char *filename, const Settings &settings) {
    std::FILE *file = std::fopen(platform::FindPathToWrite(filename).c_str(), "wbe");
    if (!file) {
        common::LogError("Failed to make the voice recording %s: %s", filename, std::strerror(errno));
        return nullptr;
    }
    std::setbuf(file, nullptr); // no buffer, so that an error occurs when writing, and not when closing
    std::unique_ptr<Recording> recording(new Recording(file));

    if (audio) recording->recorder_.reset(audio->CreateVoiceRecorder());
    audio::IVoiceRecorder *recorder = recording->recorder_.get();
    if (!recorder || !recorder->Init(settings.channels, settings.sampleRate, settings.format)) return nullptr;
    recorder->SetGain(settings.amplifier);
    recorder->GetEncoder()->SetUserData(file);
    recorder->GetEncoder()->SetCallback(WriteEncodedData);
    recording->WriteHeader(0);
    return recorder->Start() ? std::move(recording) : nullptr;
}

Recording::~Recording() {
    if (const audio::IAudioEncoder *encoder = recorder_ ? recorder_->GetEncoder() : nullptr) {
        const long dataSize = std::ftell(file_) - encoder->GetHeaderSize();
        if (std::fseek(file_, 0, SEEK_SET) == 0) WriteHeader(int32_t(std::clamp<long>(dataSize, 0, INT32_MAX)));
    }
    recorder_.reset();
    std::fclose(file_);
}

void Recording::WriteHeader(int32_t dataSize) {
    const audio::IAudioEncoder &encoder = *recorder_->GetEncoder();
    std::vector<char> header(encoder.GetHeaderSize());
    encoder.WriteHeader(header.data(), dataSize);
    Write(file_, header.data(), header.size());
}

} // namespace kivo::voice
