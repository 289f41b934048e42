#include "engine/video/ffmpeg/FFmpegDecoder.h"

#include "engine/common/log/ILog.h"
#include "engine/video/VideoLog.h"
#include "engine/video/ffmpeg/Playback.h"

#include <utility>

namespace kivo::media {

namespace {

double ReadSteadyClock() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// The part of the decoder that its owner calls. Its threads only update their state, and Refresh reports it to the
// listeners. So no report is older than the owner's last seek.
class FFmpegDecoder final : public IFrameDecoder {
public:
    FFmpegDecoder(std::unique_ptr<IAudioPlayer> output, DecoderOptions options)
        : output_(std::move(output)), options_(std::move(options)) {
        if (!options_.clock) options_.clock = ReadSteadyClock;
    }
    ~FFmpegDecoder() override { Close(); }

    void SetOutputPixelFormat(PictureFormat format) override { format_ = format; }
    void SetFrameListener(IFrameListener *listener) override { frameListener_ = listener; }
    void SetDecoderListener(FrameDecoderListener *listener) override {
        listener_ = listener ? listener : &nullListener_;
    }

    bool Open(const std::string &path) override { return Open(path, MediaInput::OpenFile); }
    bool OpenUrl(const std::string &address) override { return Open(address, MediaInput::OpenUrl); }
    void Close() override;

    void StartPlaying(bool paused) override;
    bool TogglePause() override;
    bool IsStarted() const override { return playback_ && playback_->IsStarted(); }
    bool IsPaused() const override { return pauseStart_.has_value(); }
    void SeekToFraction(double fraction) override;
    void ResetVideo() override;
    double TimestampToSeconds(int64_t timestamp) const override {
        return playback_ ? Input().GetReference().ToSeconds(timestamp) : 0;
    }
    ReadProgress GetReadProgress() const override { return playback_ ? Input().GetReadProgress() : ReadProgress{}; }
    int GetDroppedPictureCount() const override { return playback_ ? playback_->GetTimeline().GetDroppedCount() : 0; }
    void SkipAhead(double seconds) override {
        if (IsStarted()) playback_->SkipAhead(seconds);
    }

    void SetVolume(double volume) override;
    double GetVolume() const override { return output_->GetVolume(); }
    int GetAudioTrackCount() const override { return playback_ ? int(Input().GetAudioTracks().size()) : 0; }
    int GetCurrentAudioTrack() const override { return playback_ ? playback_->GetAudioTrack() : -1; }
    void SetCurrentAudioTrack(int track) override {
        if (track >= 0 && track < GetAudioTrackCount()) playback_->SetAudioTrack(track);
    }

    void Refresh() override;
    bool GetFrame(FrameRecord *frame) override;
    void ReleaseFrame() override;

private:
    struct NullListener final : FrameDecoderListener {};

    const MediaInput &Input() const { return playback_->GetInput(); }
    bool Open(const std::string &name, decltype(MediaInput::OpenFile) open);
    void SetPaused(bool isPaused);
    void Seek(Playback::Seek seek);
    void Report(int64_t position);
    void Present();
    void ReportAudioPosition();

    const std::unique_ptr<IAudioPlayer> output_;
    DecoderOptions options_;
    PictureFormat format_ = PictureFormat::BGRA;
    IFrameListener *frameListener_ = nullptr;
    NullListener nullListener_;
    FrameDecoderListener *listener_ = &nullListener_;

    std::unique_ptr<Playback> playback_; // null if no input is open
    std::optional<double> pauseStart_;
    std::optional<int64_t> seekTarget_; // set until the result of the seek has been reported
    int64_t currentPosition_ = 0;
    std::optional<DecodedPicture> displaying_;
};

bool FFmpegDecoder::Open(const std::string &name, decltype(MediaInput::OpenFile) open) {
    Close();
    std::unique_ptr<MediaInput> input = open(name, options_);
    if (!input) return false;
    auto playback = std::make_unique<Playback>(std::move(input), *output_, options_.clock);
    if (!playback->OpenCodecs(options_.needsDevice)) {
        LogError("Couldn't open video/audio file %s", name.c_str());
        return false;
    }
    playback_ = std::move(playback);
    listener_->OnOpened();
    Report(Input().GetStart());
    return true;
}

void FFmpegDecoder::Close() {
    LogPrint(0, "[ffmpeg_closing]Start file closing");
    LogPrint(0, "[ffmpeg_closing]Aborting threads");
    const bool wasOpen = std::exchange(playback_, nullptr) != nullptr;
    LogPrint(0, "[ffmpeg_closing]Closing old vars");
    if (wasOpen) LogPrint(0, "[ffmpeg_closing]Old file closed");
    pauseStart_.reset();
    seekTarget_.reset();
    displaying_.reset();
    LogPrint(0, "[ffmpeg_closing]Variables reset");
    if (wasOpen) {
        LogPrint(0, "[ffmpeg_closing]File was opened. Emit file closing signal");
        listener_->OnFileClosing();
    }
    listener_->OnDecoderReset();
    listener_->OnClosed();
}

void FFmpegDecoder::StartPlaying(bool paused) {
    LogPrint(0, "[ffmpeg_opening]Starting playing");
    if (!playback_) return;
    SetPaused(paused);
    if (IsStarted()) return;
    if (seekTarget_) playback_->RequestSeek({*seekTarget_});
    playback_->Start(format_);
    LogPrint(0, "[ffmpeg_opening]Playing");
}

bool FFmpegDecoder::TogglePause() {
    if (!IsStarted()) return false;
    if (IsPaused()) {
        LogPrint(0, "[ffmpeg_pause]Unpause");
        LogPrint(0, "[ffmpeg_pause]Move %f", options_.clock() - *pauseStart_);
    } else {
        LogPrint(0, "[ffmpeg_pause]Pause");
    }
    SetPaused(!IsPaused());
    return true;
}

void FFmpegDecoder::SetPaused(bool isPaused) {
    pauseStart_ = isPaused ? std::optional(options_.clock()) : std::nullopt;
    playback_->SetPaused(isPaused);
}

void FFmpegDecoder::SeekToFraction(double fraction) {
    if (!playback_) return;
    const auto offset = int64_t(double(Input().GetDuration()) * (fraction > 0 ? std::min(fraction, 1.0) : 0));
    const int64_t target = std::max<int64_t>(Input().GetStart() + offset, 1);
    if (IsStarted())
        Seek({target});
    else // the seek waits for the start, which is at the beginning anyway
        seekTarget_ = offset > 0 ? std::optional(target) : std::nullopt;
}

void FFmpegDecoder::ResetVideo() {
    if (IsStarted()) Seek({.target = seekTarget_.value_or(currentPosition_), .reopensVideo = true});
}

void FFmpegDecoder::Seek(Playback::Seek seek) {
    seekTarget_ = seek.target;
    playback_->RequestSeek(seek);
}

void FFmpegDecoder::SetVolume(double volume) {
    if (!(volume >= 0 && volume <= 1)) return;
    // Uses the Trace level, because games may change the volume in every frame.
    LogPrint(common::LogLevel::Trace, "Volume: %f", volume);
    output_->SetVolume(volume);
    listener_->OnVolumeChanged(volume);
}

void FFmpegDecoder::Report(int64_t position) {
    currentPosition_ = position;
    listener_->OnProgress(Input().GetStart(), position, Input().GetStart() + Input().GetDuration());
}

// After each call of a listener, check whether it has requested a seek.
void FFmpegDecoder::Refresh() {
    if (!IsStarted() || playback_->IsSeeking()) return;
    if (const auto target = std::exchange(seekTarget_, std::nullopt))
        Report(playback_->HasSeekFailed() ? currentPosition_ : *target);
    // Read this first, so that the last progress is reported before the end.
    const bool hasEnded = playback_->HasEnded();
    if (!seekTarget_) Input().GetVideo() ? Present() : ReportAudioPosition();
    if (!seekTarget_ && hasEnded) listener_->OnEndOfStream();
}

void FFmpegDecoder::Present() {
    if (displaying_) return;
    displaying_ = playback_->GetTimeline().Peek();
    if (!displaying_) return;
    if (frameListener_) frameListener_->OnFrameReady();
    if (!displaying_ || seekTarget_ || !playback_->GetTimeline().IsDue(*displaying_)) return displaying_.reset();
    Report(displaying_->pts);
    frameListener_ ? frameListener_->OnFrameDone() : ReleaseFrame();
}

void FFmpegDecoder::ReportAudioPosition() {
    const double heard = playback_->GetAudio()->GetTime();
    const int64_t position = std::max(Input().GetReference().ToTimestamp(heard), Input().GetStart());
    if (position != currentPosition_) Report(position);
}

bool FFmpegDecoder::GetFrame(FrameRecord *frame) {
    if (displaying_) *frame = displaying_->frame;
    return displaying_.has_value();
}

void FFmpegDecoder::ReleaseFrame() {
    if (displaying_) playback_->GetTimeline().Release(*displaying_);
    displaying_.reset();
}

// This library has its own g_log, which forwards messages to the log of the caller.
class HostLog final : public common::LogInterface {
public:
    explicit HostLog(const common::LibraryLog &log) : log_(log) {}
    void Error(const char *text) override { log_.Error("%s", text); }
    void Warning(const char *text) override { log_.Warning("%s", text); }
    void Log(int level, const char *text) override { log_.Message(level, "%s", text); }

private:
    const common::LibraryLog &log_;
};

} // namespace

IFrameDecoder *CreateFFmpegDecoder(std::unique_ptr<IAudioPlayer> output, DecoderOptions options,
                                   const common::LibraryLog &log) {
    [[maybe_unused]] static const bool hasLog = (g_log.Install(std::make_shared<HostLog>(log)), true);
    return new FFmpegDecoder(std::move(output), std::move(options));
}

} // namespace kivo::media
