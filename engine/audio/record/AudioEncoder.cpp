/*
 * Turns blocks of 16-bit samples into WAV data or AMR frames and hands the bytes to a callback.
 * Create picks the encoder. After Init, each Encode call converts one block and passes the result
 * to Emit, which calls the callback. The file header is separate: WriteHeader fills a buffer of
 * GetHeaderSize bytes, and for WAV it needs the final data size, so it can only be completed when
 * the recording ends.
 */
#include "engine/audio/record/AudioEncoder.h"

#include "engine/audio/AmrFormat.h"
#include "engine/common/ByteWriter.h"

#include <opencore-amrnb/interf_enc.h>
#include <vo-amrwbenc/enc_if.h>

#include <algorithm>
#include <vector>

namespace kivo::audio {

namespace {

class WavEncoder final : public AudioEncoder {
public:
    const char *GetName() const override { return "wav"; }
    int32_t GetHeaderSize() const override { return 44; }

    int32_t Encode(Chunk chunk) override {
        bytes_.Clear();
        for (int16_t sample : chunk) bytes_.Write<int16_t>(sample);
        Emit(bytes_.Bytes().data(), bytes_.Size());
        return 0;
    }

    // Needs room for 44 bytes at `out`. The RIFF size leaves out its own 8 bytes, so 1000 bytes of
    // data give 1000 + 44 - 8 = 1036. Mono at 16 bits and 8000 Hz gives 2 bytes per frame and
    // 16000 bytes per second.
    void WriteHeader(void *out, int32_t dataSize) const override {
        const uint32_t frameBytes = GetBitsPerSample() * GetChannels() / 8;
        common::ByteWriter header;
        header.WriteText("RIFF");
        header.Write<uint32_t>(uint32_t(dataSize) + GetHeaderSize() - 8);
        header.WriteText("WAVEfmt ");
        header.Write<uint32_t>(16); // size of the following fields, up to "data"
        header.Write<uint16_t>(1);  // PCM
        header.Write<uint16_t>(uint16_t(GetChannels()));
        header.Write<uint32_t>(GetSampleRate());
        header.Write<uint32_t>(GetSampleRate() * frameBytes);
        header.Write<uint16_t>(uint16_t(frameBytes));
        header.Write<uint16_t>(uint16_t(GetBitsPerSample()));
        header.WriteText("data");
        header.Write<uint32_t>(dataSize);
        std::memcpy(out, header.Bytes().data(), header.Size());
    }

private:
    common::ByteWriter bytes_;
};

// Base class of both AMR encoders. Holds the state of the codec, and the signature that is the file's header.
class CodecEncoder : public AudioEncoder {
public:
    CodecEncoder(std::string_view mark, void *(*open)(), void (*close)(void *))
        : codec_(nullptr, close), mark_(mark), open_(open) {}

    // The codec itself serves as the initialized state, in place of the flag of the base class. A
    // second call fails and keeps the running codec, and Init also fails if the codec cannot be
    // opened. After Uninit it can be called again.
    bool Init() override {
        if (codec_) return false;
        codec_.reset(open_());
        return codec_ != nullptr;
    }
    void Uninit() override { codec_.reset(); }
    int32_t GetHeaderSize() const override { return int32_t(mark_.size()); }
    void WriteHeader(void *out, int32_t) const override { mark_.copy(static_cast<char *>(out), mark_.size()); }

protected:
    static constexpr size_t kFrameRoom = 640; // in bytes

    std::unique_ptr<void, void (*)(void *)> codec_;

private:
    // Only a view, so the text passed to the constructor must outlive the encoder.
    const std::string_view mark_;
    void *(*const open_)();
};

class AmrEncoder final : public CodecEncoder {
public:
    AmrEncoder()
        : CodecEncoder(
              kAmrMark, [] { return Encoder_Interface_init(/*dtx*/ 0); }, Encoder_Interface_exit) {}

    const char *GetName() const override { return "amr"; }
    int32_t GetFrameSize() const override { return kAmrFrameSamples; }

    int32_t Encode(Chunk chunk) override {
        // The codec reads exactly one frame. GetFrameSize tells callers this size, and a block of
        // another size is dropped without calling the callback.
        if (!codec_ || chunk.size() != kAmrFrameSamples) return 0;
        // Make a copy, because the codec modifies its input, although it is declared const.
        int16_t samples[kAmrFrameSamples];
        std::ranges::copy(chunk, samples);
        uint8_t frame[kFrameRoom];
        // An error code below zero becomes 0, because Emit takes an unsigned size. The callback is
        // then still called, with 0 bytes.
        const int size = std::max(0, Encoder_Interface_Encode(codec_.get(), GetMode(), samples, frame, /*speech*/ 1));
        Emit(frame, size);
        return size;
    }

private:
    // Chooses the highest bit rate (in bit/s) that is not greater than the sample rate (in Hz). So 8000 Hz results in
    // 7.95 kbit/s.
    Mode GetMode() const {
        static constexpr int32_t kBitRates[] = {4750, 5150, 5900, 6700, 7400, 7950, 10200, 12200};
        const auto reached = std::ranges::upper_bound(kBitRates, GetSampleRate()) - kBitRates;
        // 16000 Hz passes all 8 entries and gives index 7, the highest rate. 4000 Hz passes none,
        // and also gets the highest rate. The cast requires the table to be in the order of the
        // codec's modes.
        return reached == 0 ? MR122 : Mode(reached - 1);
    }
};

class AmrWBEncoder final : public CodecEncoder {
public:
    AmrWBEncoder() : CodecEncoder(kAmrWBMark, E_IF_init, E_IF_exit) { SetChannels(1); }

    const char *GetName() const override { return "amr-wb"; }
    void Uninit() override {
        CodecEncoder::Uninit();
        // Otherwise the next recording would begin with the last samples of this one.
        waiting_.clear();
    }

    // The size of a block is not a multiple of the frame size. The remaining samples are kept for the next call.
    int32_t Encode(Chunk chunk) override {
        if (!codec_) return 0;
        constexpr int kMode = 8; // 23.85 kbit/s
        waiting_.insert(waiting_.end(), chunk.begin(), chunk.end());
        output_.clear();
        size_t used = 0;
        // With frames of 320 samples, a first block of 1024 gives 3 frames and leaves 64 samples.
        // The fifth block finds 256 waiting, and the 1280 samples give 4 frames with nothing left.
        for (; waiting_.size() - used >= kAmrWBFrameSamples; used += kAmrWBFrameSamples) {
            uint8_t frame[kFrameRoom];
            const int size = std::max(0, E_IF_encode(codec_.get(), kMode, &waiting_[used], frame, /*dtx*/ 0));
            output_.insert(output_.end(), frame, frame + size);
        }
        // Erased once after the loop, so that the remaining samples are moved only once per block.
        waiting_.erase(waiting_.begin(), waiting_.begin() + used);
        Emit(output_.data(), output_.size());
        return int32_t(output_.size());
    }

private:
    std::vector<int16_t> waiting_;
    std::vector<uint8_t> output_;
};

} // namespace

// The comparison is exact and case-sensitive, so "AMR" gives a WAV encoder.
std::unique_ptr<IAudioEncoder> AudioEncoder::Create(std::string_view format) {
    if (format == "amr-wb") return std::make_unique<AmrWBEncoder>();
    if (format == "amr") return std::make_unique<AmrEncoder>();
    return std::make_unique<WavEncoder>();
}

int32_t AudioEncoder::GetFrameDuration() const {
    const int64_t samplesASecond = int64_t(channels_) * sampleRate_;
    // In milliseconds, rounded down. The frame size counts the samples of all channels: 1024
    // samples at 48000 Hz last 21 ms in mono and 10 ms in stereo. Without a rate or channels the
    // result is 0 instead of a division by zero.
    return samplesASecond > 0 ? int32_t(GetFrameSize() * 1000 / samplesASecond) : 0;
}

void AudioEncoder::Emit(const void *data, size_t size) {
    // The data lies in a local array or in a buffer that the next Encode overwrites, so the
    // callback must copy what it keeps. Without a callback, the output is dropped.
    if (callback_) callback_(data, int32_t(size), GetFrameSize(), userData_, this);
}

} // namespace kivo::audio
