#pragma once

#include <cstdint>
#include <span>

namespace kivo::audio {

// One block of samples: GetFrameSize of them.
using Chunk = std::span<const int16_t>;

// Turns samples into the bytes of a recording's file, which is its header and then all that the callback got. It
// touches no file. Set up, then Init, Encode for each block, WriteHeader, Uninit. One thread.
class IAudioEncoder {
public:
    // Its result is ignored.
    using Callback = int (*)(const void *data, int32_t byteCount, int32_t frameSize, void *userData,
                             IAudioEncoder *encoder);

    virtual ~IAudioEncoder() = default;
    virtual const char *GetName() const = 0; // "wav", "amr" or "amr-wb"

    virtual void SetCallback(Callback callback) = 0;
    virtual void SetUserData(void *userData) = 0;
    virtual void *GetUserData() const = 0;
    virtual void SetSampleRate(int32_t rate) = 0;
    virtual int32_t GetSampleRate() const = 0;
    virtual void SetBitsPerSample(int32_t bits) = 0;
    virtual int32_t GetBitsPerSample() const = 0;
    virtual void SetBitRate(int32_t rate) = 0; // only kept
    virtual int32_t GetBitRate() const = 0;
    virtual void SetChannels(int32_t channels) = 0;
    virtual int32_t GetChannels() const = 0;

    // False when it is initialised already.
    virtual bool Init() = 0;
    virtual void Uninit() = 0;
    virtual int32_t GetFrameSize() const = 0;     // samples
    virtual int32_t GetFrameDuration() const = 0; // ms
    // The bytes that an AMR encoder has made of it; 0 for WAV.
    virtual int32_t Encode(Chunk chunk) = 0;
    virtual int32_t GetHeaderSize() const = 0;
    virtual void WriteHeader(void *out, int32_t dataSize) const = 0;
};

} // namespace kivo::audio
