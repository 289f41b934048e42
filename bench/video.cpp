// Playing 1080p H.264, compared with a simple loop that decodes and converts it; and copying an image into a texture,
// compared with memcpy.

#include "engine/video/DataProviders.h"
#include "tests/support/TempFolder.h"
#include "tests/support/VideoFiles.h"

#include <benchmark/benchmark.h>

#include <cstring>
#include <fstream>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}

using namespace kivo;
using namespace kivo::media;

constexpr int kWidth = 1920, kHeight = 1080, kBytes = kWidth * kHeight * 4, kPictures = 50;

static const std::string &Clip() {
    static const tests::TempFolder folder;
    static const std::string path =
        tests::MakeClip(folder.Path() / "clip.mp4", "-f lavfi -i testsrc2=1920x1080:d=2,noise=alls=8:allf=t -b:v 8M");
    return path;
}

// Controls the decoder like a textured player. Its clock moves on when an image is waiting for it.
struct Watcher final : IFrameListener, FrameDecoderListener {
    Watcher() {
        decoder->SetFrameListener(this);
        decoder->SetDecoderListener(this);
        decoder->Open(Clip());
        decoder->StartPlaying(false);
    }
    ~Watcher() { decoder.reset(); }
    void OnFrameReady() override { isWaiting = true; }
    void OnFrameDone() override {
        FrameRecord frame;
        decoder->GetFrame(&frame);
        slot->Set(frame);
        decoder->ReleaseFrame();
        isWaiting = false;
        if (++shown % kPictures == 0) decoder->SeekToFraction(0);
    }
    // Returns when the next Refresh will show an image.
    void AwaitPicture() {
        while (decoder->Refresh(), !isWaiting) std::this_thread::sleep_for(std::chrono::milliseconds(4));
        now += 0.04;
    }
    void WatchRound() {
        for (const int end = shown + kPictures; shown < end;) AwaitPicture();
    }

    std::atomic<double> now = 0;
    std::unique_ptr<IFrameDecoder> decoder =
        CreateFrameDecoder(CreateAudioPlayer(), {.clock = [this] { return now.load(); }});
    const std::shared_ptr<FrameSlot> slot = std::make_shared<FrameSlot>();
    int shown = 0;
    bool isWaiting = false;
};

static double ResidentMegabytes() {
    double pages = 0;
    std::ifstream("/proc/self/statm") >> pages >> pages;
    return pages * 4096 / 1e6;
}

// Plays the clip in a loop. The memory is measured over all rounds after the third.
static void Play(benchmark::State &state) {
    Watcher watcher;
    for (int i = 0; i < 3; ++i) watcher.WatchRound();
    const double before = ResidentMegabytes();
    for (auto _ : state) watcher.WatchRound();
    state.counters["MB gained"] = ResidentMegabytes() - before;
}
BENCHMARK(Play)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond)->Iterations(8);

static void PlayBare(benchmark::State &state) {
    AVFormatContext *input = nullptr;
    avformat_open_input(&input, Clip().c_str(), nullptr, nullptr);
    avformat_find_stream_info(input, nullptr);
    AVCodecContext *codec = avcodec_alloc_context3(avcodec_find_decoder(AV_CODEC_ID_H264));
    avcodec_parameters_to_context(codec, input->streams[0]->codecpar);
    avcodec_open2(codec, nullptr, nullptr);
    SwsContext *scaler = sws_getContext(kWidth, kHeight, AV_PIX_FMT_YUV420P, kWidth, kHeight, AV_PIX_FMT_BGRA,
                                        SWS_BILINEAR, nullptr, nullptr, nullptr);
    AVPacket *packet = av_packet_alloc();
    AVFrame *frame = av_frame_alloc();
    std::vector<uint8_t> pixels(kBytes + 64);
    uint8_t *const planes[4] = {pixels.data()};
    const int pitches[4] = {kWidth * 4};
    for (auto _ : state) {
        for (bool hasMore = true; hasMore; av_packet_unref(packet)) {
            hasMore = av_read_frame(input, packet) >= 0;
            avcodec_send_packet(codec, hasMore ? packet : nullptr);
            while (avcodec_receive_frame(codec, frame) == 0)
                sws_scale(scaler, frame->data, frame->linesize, 0, kHeight, planes, pitches);
        }
        av_seek_frame(input, 0, 0, AVSEEK_FLAG_BACKWARD);
        avcodec_flush_buffers(codec);
    }
    av_frame_free(&frame);
    av_packet_free(&packet);
    sws_freeContext(scaler);
    avcodec_free_context(&codec);
    avformat_close_input(&input);
}
BENCHMARK(PlayBare)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond)->Iterations(8);

// Everything that the main thread does for an image, including the copy to the texture. The peer only copies the same
// new image.
static void Picture(benchmark::State &state, bool isBare) {
    Watcher watcher;
    const auto provider = std::static_pointer_cast<dyntex::IDataProviderPBO>(
        CreateDataProvider(dyntex::DeviceType::PixelBuffer, watcher.slot));
    std::vector<uint8_t> buffer(kBytes);
    for (auto _ : state) {
        state.PauseTiming();
        watcher.AwaitPicture();
        if (isBare) watcher.decoder->Refresh();
        state.ResumeTiming();
        if (isBare)
            std::memcpy(buffer.data(), watcher.slot->Get().data, kBytes);
        else if (watcher.decoder->Refresh(); provider->HasData())
            provider->CopyTo(buffer.data(), provider->GetDataSize());
        benchmark::ClobberMemory();
    }
}
BENCHMARK_CAPTURE(Picture, provider, false)->Unit(benchmark::kMillisecond)->Iterations(150);
BENCHMARK_CAPTURE(Picture, memcpy, true)->Unit(benchmark::kMillisecond)->Iterations(150);

static void IdlePass(benchmark::State &state) {
    Watcher watcher;
    watcher.AwaitPicture();
    for (auto _ : state) watcher.decoder->Refresh();
}
BENCHMARK(IdlePass);
