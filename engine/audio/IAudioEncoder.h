#pragma once

#include <cstdint>
#include <span>

namespace kivo::audio {

// A block of samples. Its size is GetFrameSize.
using Chunk = std::span<const int16_t>;

// Converts samples to the contents of an audio file: the header, followed by all data that the callback receives. Does
// not access files itself. Set the properties, then call Init, Encode for each block, WriteHeader, and Uninit. Not
// thread-safe.
class IAudioEncoder {
public:
    // The return value is ignored.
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
    virtual void SetBitRate(int32_t rate) = 0; // stored, but has no effect
    virtual int32_t GetBitRate() const = 0;
    virtual void SetChannels(int32_t channels) = 0;
    virtual int32_t GetChannels() const = 0;

    // Returns false if it is already initialized.
    virtual bool Init() = 0;
    virtual void Uninit() = 0;
    virtual int32_t GetFrameSize() const = 0;     // in samples
    virtual int32_t GetFrameDuration() const = 0; // in milliseconds
    // Returns the size of the encoded data in bytes. Always 0 for WAV.
    virtual int32_t Encode(Chunk chunk) = 0;
    virtual int32_t GetHeaderSize() const = 0;
    virtual void WriteHeader(void *out, int32_t dataSize) const = 0;
};

} // namespace kivo::audio
