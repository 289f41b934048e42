/*
 * Stores the settings and the callback that the encoders share, and supplies defaults that codecs
 * with their own state or frame size override. The setters check nothing and take effect when a
 * value is next read, so set the format before writing a header.
 */
#pragma once

#include "engine/audio/IAudioEncoder.h"

#include <memory>
#include <string_view>
#include <utility>

namespace kivo::audio {

// Base class of all encoders.
class AudioEncoder : public IAudioEncoder {
public:
    // Creates an encoder by its name. Returns a WAV encoder if the name is unknown.
    static std::unique_ptr<IAudioEncoder> Create(std::string_view format);

    void SetCallback(Callback callback) override { callback_ = callback; }
    void SetUserData(void *userData) override { userData_ = userData; }
    void *GetUserData() const override { return userData_; }
    void SetSampleRate(int32_t rate) override { sampleRate_ = rate; }
    int32_t GetSampleRate() const override { return sampleRate_; }
    void SetBitsPerSample(int32_t bits) override { bitsPerSample_ = bits; }
    int32_t GetBitsPerSample() const override { return bitsPerSample_; }
    void SetBitRate(int32_t rate) override { bitRate_ = rate; }
    int32_t GetBitRate() const override { return bitRate_; }
    void SetChannels(int32_t channels) override { channels_ = channels; }
    int32_t GetChannels() const override { return channels_; }

    // Succeeds once, then fails until Uninit has been called, because the exchange returns the
    // previous state.
    bool Init() override { return !std::exchange(isInitialized_, true); }
    void Uninit() override { isInitialized_ = false; }
    // In samples, not bytes. A codec that accepts only one block size must override this, because
    // the recorder cuts its blocks to this size.
    int32_t GetFrameSize() const override { return 1024; }
    int32_t GetFrameDuration() const override;

protected:
    void Emit(const void *data, size_t size);

private:
    Callback callback_ = nullptr;
    void *userData_ = nullptr;
    int32_t sampleRate_ = 48000, bitsPerSample_ = 16, bitRate_ = 128, channels_ = 2;
    bool isInitialized_ = false;
};

} // namespace kivo::audio
