#include "engine/video/IAudioPlayer.h"
#include "engine/video/VideoLog.h"
#include "platform/sound/PcmStream.h"

namespace kivo::media {

namespace {

using platform::sound::PcmStream;

// Plays the sound of a video through a stream in the sound layer's mixer. The stream exists while the video is open.
class AudioPlayerWin32 final : public IAudioPlayer {
public:
    void SetCallback(IAudioPlayerCallback *callback) override { callback_ = callback; }
    bool Open(int bytesPerSample, int samplesPerSecond, int channels) override;
    void Close() override { stream_.Close(); }
    void Reset() override { stream_.Reset(); }
    void FadeIn() override { stream_.FadeIn(); }

    void SetVolume(double volume) override { stream_.SetLevel(uint16_t(volume * PcmStream::kFullLevel)); }
    double GetVolume() const override { return double(stream_.GetLevel()) / PcmStream::kFullLevel; }
    void Pause() override { stream_.SetPaused(true); }
    void Resume() override { stream_.SetPaused(false); }

    // All threads of the process have the default priority.
    void InitializeThread() override { LogPrint(0, "Old audio thread priority = %d", 0); }
    bool WriteAudio(std::span<const std::byte> samples, std::stop_token stop) override {
        return stream_.Write(samples, stop);
    }
    void Drain(std::stop_token stop) override { stream_.Drain(stop); }

private:
    IAudioPlayerCallback *callback_ = nullptr;
    PcmStream stream_;
};

bool AudioPlayerWin32::Open(int bytesPerSample, int samplesPerSecond, int channels) {
    const int blockAlign = bytesPerSample * channels, bytesPerSecond = blockAlign * samplesPerSecond;
    LogPrint(0, "Bits per sample = %d", bytesPerSample * 8);
    LogPrint(0, "Samples per second = %d", samplesPerSecond);
    LogPrint(0, "Channels = %d\n", channels);
    LogPrint(0, "Block align = %d\n", blockAlign);
    LogPrint(0, "Average bit rate = %d\n", bytesPerSecond);
    const auto onBufferDone = [this, bytesPerSecond] {
        if (callback_) callback_->AppendPlayedTime(double(PcmStream::kBufferBytes) / bytesPerSecond);
    };
    if (bytesPerSample == sizeof(int16_t) && stream_.Open({samplesPerSecond, channels}, onBufferDone)) return true;
    LogError("Unable to open WAVE_MAPPER device.");
    return false;
}

} // namespace

std::unique_ptr<IAudioPlayer> CreateAudioPlayer() { return std::make_unique<AudioPlayerWin32>(); }

} // namespace kivo::media
