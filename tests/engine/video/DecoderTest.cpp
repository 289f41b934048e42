#include "engine/framework/Socket.h"
#include "engine/framework/Text.h"
#include "engine/video/IFrameDecoder.h"
#include "tests/engine/video/VideoFolder.h"

#include <numeric>

namespace kivo::media {
namespace {

using namespace testing;
using namespace tests;

// An audio device that only plays when the test calls Play, and records what it plays.
class SteppedOutput final : public IAudioPlayer {
public:
    void SetCallback(IAudioPlayerCallback *callback) override { callback_ = callback; }
    bool Open(int, int, int) override { return wasOpened = !isDead; }
    void Close() override { Reset(); }
    void Reset() override {
        std::lock_guard lock(mutex_);
        waiting_.clear();
        isDraining_ = false;
        wasResetInPause = isPaused.load();
    }
    void SetVolume(double volume) override { volume_ = volume; }
    double GetVolume() const override { return volume_; }
    void Pause() override { isPaused = true; }
    void Resume() override { isPaused = false; }
    bool WriteAudio(std::span<const std::byte> bytes, std::stop_token stop) override {
        if (isDead) return false;
        std::unique_lock lock(mutex_);
        const auto *samples = reinterpret_cast<const int16_t *>(bytes.data());
        waiting_.insert(waiting_.end(), samples, samples + bytes.size() / 2);
        played_.wait(lock, stop, [this] { return waiting_.size() < 8192; });
        return true;
    }
    void Drain(std::stop_token stop) override {
        std::unique_lock lock(mutex_);
        isDraining_ = true;
        played_.wait(lock, stop, [this] { return waiting_.empty(); });
    }

    // Returns false if the decoder has not written enough yet.
    bool Play(double seconds) {
        std::lock_guard lock(mutex_);
        const size_t wanted = 2 * size_t(std::lround(seconds * 48000)), count = std::min(wanted, waiting_.size());
        if (count < wanted && !isDraining_) return false;
        played.insert(played.end(), waiting_.begin(), waiting_.begin() + ptrdiff_t(count));
        waiting_.erase(waiting_.begin(), waiting_.begin() + ptrdiff_t(count));
        callback_->AppendPlayedTime(double(count) / 96000);
        played_.notify_all();
        return true;
    }

    std::vector<int16_t> played;
    bool wasOpened = false, isDead = false;
    std::atomic<bool> isPaused = false, wasResetInPause = false;

private:
    IAudioPlayerCallback *callback_ = nullptr;
    double volume_ = 1;
    std::mutex mutex_;
    std::condition_variable_any played_;
    std::vector<int16_t> waiting_;
    bool isDraining_ = false;
};

std::vector<int> Numbers(int first, int end) {
    std::vector<int> numbers(size_t(end - first));
    std::iota(numbers.begin(), numbers.end(), first);
    return numbers;
}

// The clock only advances when the test moves it.
class DecoderTest : public VideoFolder, public IFrameListener, public FrameDecoderListener {
protected:
    DecoderTest() { MakeDecoder({}); }
    ~DecoderTest() override { decoder.reset(); }

    void MakeDecoder(DecoderOptions options) {
        options.clock = [this] { return now.load(); };
        output = new SteppedOutput;
        decoder = CreateFrameDecoder(std::unique_ptr<IAudioPlayer>(output), options);
        decoder->SetFrameListener(this);
        decoder->SetDecoderListener(this);
    }
    void OnFrameReady() override { isOffered = true; }
    void OnFrameDone() override {
        ASSERT_TRUE(decoder->GetFrame(&frame));
        shown.push_back(NumberOfPicture(frame.data));
        decoder->ReleaseFrame();
        isOffered = false;
    }
    void OnProgress(int64_t start, int64_t current, int64_t end) override {
        position = decoder->TimestampToSeconds(current - start);
        duration = decoder->TimestampToSeconds(end - start);
    }
    void OnEndOfStream() override { hasEnded = true; }
    void OnOpened() override { events += "opened "; }
    void OnFileClosing() override { events += "closing "; }
    void OnDecoderReset() override { events += "reset "; }
    void OnClosed() override { events += "closed "; }
    void OnVolumeChanged(double) override { events += "volume "; }

    // Returns true if a frame is waiting for its time.
    bool Refresh() {
        isOffered = hasEnded = false;
        decoder->Refresh();
        return isOffered;
    }
    void Start(const std::string &path) {
        shown.clear();
        ASSERT_TRUE(decoder->Open(path));
        decoder->StartPlaying(false);
    }
    // The time only advances while a frame waits for it, so no frame is ever late.
    AssertionResult Watch(size_t count) {
        return Eventually([&] {
            if (Refresh()) now += 0.01;
            return shown.size() >= count;
        });
    }
    AssertionResult RunToEnd() {
        return Eventually([&] {
            Refresh();
            now += 0.01;
            if (output->wasOpened && decoder->GetAudioTrackCount()) output->Play(0.01);
            return hasEnded;
        });
    }
    AssertionResult SeekAndWatch(double fraction, size_t count) {
        shown.clear();
        decoder->SeekToFraction(fraction);
        return Watch(count);
    }

    std::atomic<double> now = 1000;
    SteppedOutput *output = nullptr;
    std::unique_ptr<IFrameDecoder> decoder;
    FrameRecord frame;
    std::vector<int> shown;
    double position = -1, duration = -1;
    bool isOffered = false, hasEnded = false;
    std::string events;
};

TEST_F(DecoderTest, PlaysRewindsAndSeeksInEveryFormat) {
    const std::pair<const char *, const char *> clips[] = {
        {"a.mp4", "-c:v h264"}, {"a.mkv", "-c:v h264"}, {"a.ts", "-c:v h264"}, {"a.flv", "-c:v h264"},
        {"a.avi", "-q 2"},      {"a.webm", "-c:v vp8"}, {"a.mov", "-c:v png"},
    };
    for (const auto &[name, codec] : clips) {
        SCOPED_TRACE(name);
        Start(MakeClip(name, CountingPictures(30) + codec + " -g 10 -keyint_min 10 -sc_threshold 0"));
        EXPECT_EQ(position, 0);
        EXPECT_NEAR(duration, 1.2, 0.1);
        const double begun = now;
        ASSERT_TRUE(Watch(30));
        EXPECT_EQ(shown, Numbers(0, 30));
        EXPECT_NEAR(now - begun, 1.16, 0.011);
        EXPECT_NEAR(position, 1.16, 0.001);
        Refresh();
        EXPECT_FALSE(hasEnded) << "the last picture has its time, too";
        ASSERT_TRUE(RunToEnd());

        ASSERT_TRUE(SeekAndWatch(0, 3));
        EXPECT_EQ(shown, Numbers(0, 3));
        ASSERT_TRUE(SeekAndWatch(0.55, 3));
        // In these formats, each frame is a key frame.
        const int key = sys::EndsWith(name, "avi") || sys::EndsWith(name, "mov") ? 16 : 10;
        EXPECT_EQ(shown, Numbers(key, key + 3));
    }
    EXPECT_FALSE(output->wasOpened);
}

TEST_F(DecoderTest, ShowsASingleFrame) {
    for (const char *name : {"one.mp4", "one.png"}) {
        Start(MakeClip(name, CountingPictures(1)));
        ASSERT_TRUE(RunToEnd());
        EXPECT_THAT(shown, ElementsAre(0));
    }
}

TEST_F(DecoderTest, PlaysARawStreamAndContinuesAfterAFailedSeek) {
    Start(MakeClip("a.h264", CountingPictures(20)));
    ASSERT_TRUE(Watch(5));
    EXPECT_NEAR(duration, 0.8, 0.05);
    decoder->SeekToFraction(0.5);
    ASSERT_TRUE(Watch(20));
    EXPECT_TRUE(log.Has("[ffmpeg_seek]Seek failed"));
    EXPECT_EQ(shown, Numbers(0, 20));
    ASSERT_TRUE(SeekAndWatch(0, 3));
    EXPECT_EQ(shown, Numbers(0, 3));
}

TEST_F(DecoderTest, FramesAreUprightOpaqueAndHaveTheRightColors) {
    const char *const codings[] = {
        "format=yuv420p -c:v h264",
        "scale=out_color_matrix=bt709,format=yuv420p -colorspace bt709 -c:v h264",
        "scale=out_range=full,format=yuv420p -color_range pc -c:v vp9 -lossless 1",
        "format=yuv420p10le -c:v ffv1",
        "format=bgra,colorchannelmixer=aa=0.5 -c:v ffv1",
    };
    for (const std::string coding : codings) {
        SCOPED_TRACE(coding);
        Start(MakeClip("a.mkv",
                       "-f lavfi -i color=0xC83C14:70x24,format=rgb24,pad=70:48:0:0:0x1EB4DC -frames 1 -vf " + coding));
        ASSERT_TRUE(Watch(1));
        ASSERT_EQ(std::pair(frame.width, frame.height), std::pair(70, 48));
        const uint8_t *top = frame.data, *lastOfAll = frame.data + 47 * frame.linesize + 69 * 4;
        const int expected[2][3] = {{0x14, 0x3C, 0xC8}, {0xDC, 0xB4, 0x1E}};
        for (int channel = 0; channel < 3; ++channel) {
            EXPECT_NEAR(top[channel], expected[0][channel], 5);
            EXPECT_NEAR(lastOfAll[channel], expected[1][channel], 5);
        }
        EXPECT_EQ(top[3] & lastOfAll[3], 255);
    }
}

TEST_F(DecoderTest, SeekingWhilePausedShowsOneFrame) {
    EXPECT_FALSE(decoder->TogglePause());
    Start(MakeClip("a.mp4", CountingPictures(30) + "-g 5 -sc_threshold 0"));
    ASSERT_TRUE(Watch(3));
    ASSERT_TRUE(decoder->TogglePause());
    now += 100;
    ASSERT_TRUE(Eventually([&] { return Refresh(); }));
    EXPECT_EQ(shown, Numbers(0, 3));

    ASSERT_TRUE(SeekAndWatch(0.52, 1));
    now += 100;
    ASSERT_TRUE(Eventually([&] { return Refresh(); }));
    EXPECT_THAT(shown, ElementsAre(15));
    EXPECT_TRUE(decoder->IsPaused());
    decoder->TogglePause();
    ASSERT_TRUE(Watch(7));
    EXPECT_EQ(shown, Numbers(15, 22));

    shown.clear();
    decoder->ResetVideo();
    ASSERT_TRUE(Watch(2));
    EXPECT_EQ(shown, Numbers(20, 22));
}

TEST_F(DecoderTest, SeekingWhilePausedDropsOldSound) {
    Start(MakeClip("a.mkv", CountingPictures(30) + Sound("0.25", 1.2) + "-g 5 -c:a flac"));
    ASSERT_TRUE(Watch(1));
    for (const double place : {0.5, 0.0, 0.5}) {
        decoder->TogglePause();
        decoder->SeekToFraction(place);
        decoder->TogglePause();
        ASSERT_TRUE(Eventually([&] { return !output->isPaused; }));
        EXPECT_TRUE(output->wasResetInPause) << place;
    }
}

TEST_F(DecoderTest, RotatesPhoneVideosUpright) {
    const std::string clip = folder.Read(MakeClip("lying.mp4", "-f lavfi -i testsrc2=d=0.04:s=64x48 -pix_fmt yuv420p"));
    struct Case {
        int a, b, c, d;
        int width;
    };
    for (const auto &[a, b, c, d, width] : {Case{1, 0, 0, 1, 64},
                                            {0, 1, -1, 0, 48},
                                            {-1, 0, 0, -1, 64},
                                            {0, -1, 1, 0, 48},
                                            {-1, 0, 0, 1, 64},
                                            {1, 0, 0, -1, 64},
                                            {0, 1, 1, 0, 48},
                                            {0, -1, -1, 0, 48}}) {
        SCOPED_TRACE(testing::Message() << a << b << c << d);
        folder.Write("turned.mp4", TurnClip(clip, a, b, c, d));
        Start("TURNED.mp4");
        ASSERT_TRUE(Watch(1));
        ASSERT_EQ(std::pair(frame.width, frame.height), std::pair(width, 64 + 48 - width));
        const std::string upright = folder.Read(MakeClip("upright.rgb", "-i turned.mp4 -pix_fmt bgra -f rawvideo"));
        ASSERT_EQ(upright.size(), 64u * 48 * 4);
        std::vector<uint8_t> room;
        const uint8_t *pixels = frame.PackRows(room);
        int worst = 0;
        for (size_t i = 0; i < upright.size(); ++i) worst = std::max(worst, std::abs(pixels[i] - uint8_t(upright[i])));
        EXPECT_LT(worst, 64) << "colours are scaled in another way, but no pixel lies elsewhere";
        decoder->Close();
    }
}

// Videos from television and camcorders can have pixels that are not square.
TEST_F(DecoderTest, AppliesThePixelAspectRatio) {
    struct Case {
        const char *shape, *file;
        int width, height;
    };
    // The file header contains the ratio.
    for (const auto &[shape, file, width, height] : {Case{"4/3", "a.mp4", 85, 48},
                                                     {"4/3", "a.m2v", 85, 48}, // the frames contain the ratio
                                                     {"2/3", "a.mkv", 64, 72},
                                                     {"1/9999", "a.mkv", 64, 48}}) {
        SCOPED_TRACE(std::string(file) + " " + shape);
        // The video is white, except for the last eight columns.
        Start(MakeClip(file, "-f lavfi -i color=white:s=56x48:d=0.2:r=25,format=yuv420p,pad=64:48,setsar=" +
                                 std::string(shape) + " -q 2"));
        ASSERT_TRUE(Watch(1));
        ASSERT_EQ(std::pair(frame.width, frame.height), std::pair(width, height));
        const uint8_t *last = frame.data + (height - 1) * frame.linesize;
        EXPECT_GT(last[(width * 7 / 8 - 4) * 4], 200);
        EXPECT_LT(last[(width - 1) * 4], 60);
        decoder->Close();
    }
}

TEST_F(DecoderTest, IgnoresTheStartTimeOfMatroskaFiles) {
    Start(MakeClip("late.mkv", CountingPictures(25) + "-g 5 -output_ts_offset 5"));
    EXPECT_NEAR(duration, 1, 0.001);
    decoder->SeekToFraction(0.6);
    ASSERT_TRUE(Watch(1));
    EXPECT_EQ(shown[0], 15);
}

TEST_F(DecoderTest, DropsLateFramesButNotTheLast) {
    Start(MakeClip("a.mp4", CountingPictures(20)));
    ASSERT_TRUE(Watch(1));
    // The clock stops during this. If it advanced while the decoder works, the video would slow down instead of
    // dropping frames.
    now += 0.9;
    ASSERT_TRUE(Eventually([&] {
        Refresh();
        return hasEnded;
    }));
    EXPECT_LT(shown.size(), 10u);
    EXPECT_EQ(shown.back(), 19);
    EXPECT_GE(decoder->GetDroppedPictureCount(), 20 - int(shown.size()));
    EXPECT_TRUE(log.Has("[ffmpeg_sync]Hard skip frame"));

    Start("a.mp4");
    ASSERT_TRUE(Watch(1));
    now += 3600; // the process was suspended
    EXPECT_TRUE(Watch(15));
}

TEST_F(DecoderTest, SkipAheadSkipsSoundAndFrames) {
    Start(MakeClip("a.mkv", CountingPictures(30) + Sound("0.25", 1.2) + "-c:a flac -frame_size 1024"));
    ASSERT_TRUE(Watch(1));
    decoder->SkipAhead(0.5);
    ASSERT_TRUE(Eventually([&] {
        if (Refresh() && output->Play(0.01)) now += 0.01;
        return output->played.size() >= 38400;
    }));
    EXPECT_NEAR(position, 0.9, 0.2);
    ASSERT_TRUE(RunToEnd());
    EXPECT_NEAR(double(output->played.size()) / 96000, 0.7, 0.03);
    EXPECT_EQ(shown.back(), 29);
}

TEST_F(DecoderTest, VideoFollowsTheSpeedOfTheAudioDevice) {
    const std::string clip =
        MakeClip("a.mkv", CountingPictures(30) + Sound("0.25", 1.2) + "-c:a flac -frame_size 1024");
    for (const double speed : {0.5, 1.5}) {
        Start(clip);
        ASSERT_TRUE(Watch(1));
        output->played.clear();
        ASSERT_TRUE(Eventually([&] {
            if (Refresh() && output->Play(0.01 * speed)) now += 0.01;
            return output->played.size() >= 86400;
        }));
        EXPECT_NEAR(position, 0.9, 0.2) << speed;
    }
}

// People notice sound that is 45 ms early or 65 ms late.
TEST_F(DecoderTest, VideoStaysInSyncWithSound) {
    const std::string clip =
        MakeClip("a.mkv", CountingPictures(32) + Sound("0.25", 1.3) + "-c:a flac -frame_size 1024");
    for (const bool isSoundLate : {false, true}) {
        Start(clip);
        ASSERT_TRUE(Watch(1));
        output->played.clear();
        if (isSoundLate) now += 0.09;
        for (int i = 0; i < 9 && !isSoundLate; ++i) ASSERT_TRUE(Eventually([&] { return output->Play(0.01); }));
        ASSERT_TRUE(Eventually([&] {
            const size_t count = shown.size();
            if (Refresh() && output->Play(0.01)) now += 0.01;
            const double early = double(output->played.size()) / 96000 - position;
            if (shown.size() > count && position > 0.6) {
                EXPECT_LT(early, 0.045) << position;
                EXPECT_GT(early, -0.065) << position;
            }
            return position > 1.1;
        }));
    }
}

// A damaged video can contain a time that is eleven days ahead.
TEST_F(DecoderTest, KeepsGapsInTheSound) {
    for (const double rest : {0.4, 12.0}) {
        const std::string length = std::to_string(rest);
        Start(MakeClip("a.mkv",
                       CountingPictures(32) + Sound("0.25|0.25", 0.5) + "-vf setpts=PTS*" + length +
                           "/0.4 -c:a pcm_s16le -af asetpts=PTS+" + length +
                           "/TB*(1+gte(T\\,0.2)) -max_interleave_delta 0 -bsf:a setts=dts=DTS:pts=PTS+1e9*eq(N\\,12)"));
        output->played.clear();
        ASSERT_TRUE(Eventually([&] {
            if (Refresh() && output->Play(0.01)) now += 0.01;
            return position > 2 * rest + 0.4;
        }));
        EXPECT_EQ(shown, Numbers(0, int(shown.size()))) << "none is passed over";
        for (const auto &[time, level] : {std::pair(rest - 0.06, 0),
                                          {rest + 0.06, 8192},
                                          {rest + 0.14, 8192},
                                          {rest + 0.26, 0},
                                          {2 * rest + 0.14, 0},
                                          {2 * rest + 0.26, 8192}})
            EXPECT_EQ(output->played.at(size_t(96000 * time)), level) << time;
    }
}

TEST_F(DecoderTest, KeepsLengthChannelsAndLevelOfSound) {
    for (const char *name : {"a.wav", "a.aac"}) {
        SCOPED_TRACE(name);
        Start(MakeClip(name, Sound("0.5*sin(2000*t)|0.125*sin(3000*t)", 0.5, 44100) + "-b:a 320k"));
        EXPECT_NEAR(duration, 0.5, 0.06);
        output->played.clear();
        ASSERT_TRUE(RunToEnd());
        EXPECT_NEAR(position, 0.5, 0.06);
        EXPECT_NEAR(double(output->played.size()) / 96000, 0.5, name[2] == 'w' ? 0.0001 : 0.05);
        int peaks[2] = {};
        for (size_t i = 20000; i < 30000; ++i) peaks[i % 2] = std::max<int>(peaks[i % 2], output->played[i]);
        EXPECT_NEAR(peaks[0], 16384, 800);
        EXPECT_NEAR(peaks[1], 4096, 400);
    }
}

TEST_F(DecoderTest, SeeksToTheExactTimeInSoundFiles) {
    for (const char *name : {"a.ogg", "a.mp3", "a.flac", "a.wav"}) {
        Start(MakeClip(name, Sound("0.5*sin(2000*t)*gt(t\\,4)", 6, 44100)));
        for (const double time : {3.957, 3.5, 2.9}) {
            SCOPED_TRACE(std::string(name) + " " + std::to_string(time));
            decoder->TogglePause();
            decoder->SeekToFraction(time / duration);
            position = -1;
            ASSERT_TRUE(Eventually([&] { return Refresh(), position >= 0; }));
            EXPECT_NEAR(position, time, 0.001) << "also while it is paused";
            decoder->TogglePause();
            output->played.clear();
            ASSERT_TRUE(Eventually([&] { return output->Play(0.01), output->played.size() >= 96000 * 1.3; }));
            const auto tone = std::ranges::find_if(output->played, [](int16_t sample) { return sample > 4000; });
            const double heardAt = 4 - double(tone - output->played.begin()) / 96000;
            EXPECT_NEAR(heardAt, time, name[2] == 'm' ? 0.013 : 0.001) << "half a packet of MP3 has no number";
            Refresh();
            EXPECT_NEAR(position, time + double(output->played.size()) / 96000, 0.001);
        }
    }
}

TEST_F(DecoderTest, SoundKeepsItsLengthWithoutADevice) {
    output->isDead = true;
    EXPECT_FALSE(decoder->Open(MakeClip("a.wav", Sound("0", 0.2))));
    MakeDecoder({.needsDevice = false});
    output->isDead = true;
    const auto begun = std::chrono::steady_clock::now();
    Start("a.wav");
    ASSERT_TRUE(RunToEnd());
    EXPECT_NEAR(position, 0.2, 0.001);
    EXPECT_GE(std::chrono::steady_clock::now() - begun, std::chrono::milliseconds(200));
}

TEST_F(DecoderTest, ChangesTheAudioTrack) {
    Start(MakeClip("a.mkv", Sound("0.25|0.25", 5) + Sound("-0.5|-0.5", 5, 32000) +
                                "-map 0 -map 1 -c:a:0 pcm_s16le -c:a:1 flac"));
    ASSERT_EQ(decoder->GetAudioTrackCount(), 2);
    ASSERT_TRUE(Eventually([&] { return output->Play(0.01); }));
    for (const int track : {-1, 2}) decoder->SetCurrentAudioTrack(track);
    EXPECT_EQ(decoder->GetCurrentAudioTrack(), 0);
    decoder->SetCurrentAudioTrack(1);
    EXPECT_EQ(decoder->GetCurrentAudioTrack(), 1);
    ASSERT_TRUE(RunToEnd());
    EXPECT_EQ(output->played.front(), 8192);
    EXPECT_NEAR(output->played[output->played.size() - 4000], -16384, 10);
}

TEST_F(DecoderTest, ReportsOpeningClosingAndVolume) {
    Start(MakeClip("a.mp4", CountingPictures(5) + Sound("0", 5)));
    decoder->TogglePause();
    EXPECT_TRUE(output->isPaused);
    events.clear();
    for (const double volume : {1.5, -0.1, double(NAN), 0.25}) decoder->SetVolume(volume);
    EXPECT_EQ(decoder->GetVolume(), 0.25);
    ASSERT_TRUE(decoder->Open("a.mp4")); // though the device has never played
    EXPECT_FALSE(decoder->IsStarted() || decoder->IsPaused());
    EXPECT_FALSE(decoder->Open("none.mp4"));
    EXPECT_EQ(events, "volume closing reset closed opened closing reset closed ");
    decoder->StartPlaying(false);
    EXPECT_FALSE(decoder->IsStarted() || decoder->GetFrame(&frame));
    EXPECT_EQ(decoder->TimestampToSeconds(5), 0);
}

TEST_F(DecoderTest, RefusesFilesThatAreNotVideos) {
    const std::string part = folder.Path() / MakeClip("part.ts", CountingPictures(25) + "-c:v h264");
    MakeClip("wide.mkv", CountingPictures(1, "16386x2") + "-c:v ffv1");
    folder.Write("empty", "");
    folder.Write("folder/foreign", "Just some words.\n");
    folder.Write("words.srt", "1\n00:00:01,000 --> 00:00:02,000\nWords\n");
    folder.Write("concat", "ffconcat version 1.0\nfile part.ts\n");
    folder.Write("list.m3u8", "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\n" + part + "\n#EXT-X-ENDLIST\n");
    for (const char *name :
         {"none", "empty", "folder", "folder/foreign", "words.srt", "concat", "list.m3u8", "wide.mkv"}) {
        log.Clear();
        EXPECT_FALSE(decoder->Open(name)) << name;
        EXPECT_TRUE(log.Has("[ERROR] Couldn't open video/audio file " + std::string(name))) << name;
    }
    EXPECT_TRUE(decoder->OpenUrl("concat")) << "an address may do that";
}

TEST_F(DecoderTest, PlaysDamagedVideosAsFarAsPossible) {
    for (const std::string name : {"a.mkv", "a.ts", "a.mp4"}) {
        SCOPED_TRACE(name);
        const std::string whole =
            folder.Read(MakeClip(name, "-f lavfi -i testsrc=d=1:s=160x120" + Sound("sin(900*t)", 1) +
                                           "-g 5 -pix_fmt yuv420p" + (name == "a.mp4" ? " -movflags faststart" : "")));
        std::string damaged = whole;
        for (size_t i = whole.size() / 2; i < whole.size(); i += 97) damaged[i] ^= 0x5A;
        for (const std::string &bytes : {whole.substr(0, whole.size() / 2), damaged}) {
            folder.Write("broken", bytes);
            Start("broken");
            ASSERT_TRUE(RunToEnd());
            EXPECT_FALSE(shown.empty());
            decoder->Close();
        }
    }
}

TEST_F(DecoderTest, PlaysAUrlAndCanCancelASlowOne) {
    const std::string clip = folder.Read(MakeClip("a.flv", CountingPictures(10) + "-c:v h264"));
    const sys::Socket server = sys::CreateSocket(sys::SocketType::Stream);
    sys::SocketAddress address{.host = sys::kThisHost};
    ASSERT_TRUE(sys::Bind(server, address) == 0 && sys::Listen(server, 4) == 0 &&
                sys::GetSockName(server, address) == 0);
    const std::string url = "tcp://127.0.0.1:" + std::to_string(address.port);
    std::jthread serving([&] {
        const sys::Socket peer = sys::Accept(server, nullptr);
        sys::Send(peer, clip.data(), clip.size());
        sys::CloseSocket(peer);
    });
    std::stop_source cancel;
    MakeDecoder({.cancel = cancel.get_token(), .protocols = "tcp", .timeout = std::chrono::hours(1)});
    EXPECT_FALSE(decoder->OpenUrl("a.flv"));
    ASSERT_TRUE(decoder->OpenUrl(url));
    decoder->StartPlaying(false);
    ASSERT_TRUE(Watch(10));
    EXPECT_EQ(shown, Numbers(0, 10));

    serving = std::jthread([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        cancel.request_stop();
    });
    EXPECT_FALSE(decoder->OpenUrl(url));
    MakeDecoder({.timeout = std::chrono::milliseconds(100)});
    EXPECT_FALSE(decoder->OpenUrl(url));
    sys::CloseSocket(server);
}

} // namespace
} // namespace kivo::media
