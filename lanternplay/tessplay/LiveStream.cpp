/*
 * Opens a live stream, plays it in a polling loop, and reports its progress as JSON events. Run
 * calls Open and then Play, which refreshes the decoder every few milliseconds. The decoder's
 * listener methods record progress and pass on frames, while the loop reads their results to
 * detect stalls, skip delayed data, and send statistics. Apart from the atomic volume and buffered
 * time, the changing state belongs to the thread in Run, so it has no lock.
 */
#include "lanternplay/tessplay/LiveStream.h"

#include "engine/common/Json.h"
#include "engine/common/Truncate.h"

#include <cmath>

namespace kivo::lanternplay {

using namespace std::chrono;

namespace {

// Frames may be shown up to 5 ms early, so this pause does not make them late.
constexpr auto kRefreshPause = 4ms;
constexpr auto kStatisticsPause = 1s;
// After a stall, the delayed data arrives all at once. It is skipped in several steps, except for a reserve.
constexpr LiveStream::Time kReserve = 500ms, kMinSkip = 200ms, kMaxSkip = 1s;
// Compared as exact prefixes, so a scheme in capitals is refused.
constexpr std::string_view kSchemes[] = {"http://", "https://", "rtmp://"};
enum State { kPlaying = 1, kBuffering };

} // namespace

LiveStream::LiveStream(const PlayerOpenParams &params)
    : url_(params.url ? params.url : ""), notify_(params.notify_cb), showFrame_(params.frame_cb), user_(params.user),
      canSkip_(params.canfwd != 0) {}

LiveStream::Time LiveStream::Now() const { return duration_cast<Time>(steady_clock::now() - birth_); }

void LiveStream::Run(std::stop_token stop) {
    stop_ = stop;
    const bool isOpen = Open();
    if (isOpen) Play();
    decoder_.reset();
    bufferedTime_ = 0;
    // Notify sends nothing once a stop is requested, so this reports a failure or the end of the
    // stream, but not a normal close.
    Notify(isOpen ? "playFailed" : "loadFailed");
}

// The URL comes from outside. Neither the URL nor its contents may refer to a file, a device, or a playlist.
bool LiveStream::Open() {
    if (std::ranges::none_of(kSchemes, [this](std::string_view scheme) { return url_.starts_with(scheme); }))
        return false;
    decoder_ = CreateFrameDecoder(media::CreateAudioPlayer(), {.cancel = stop_,
                                                               .protocols = "http,https,rtmp,tcp,tls,httpproxy",
                                                               .formats = "flv,live_flv",
                                                               .timeout = StallWatch::kLoss,
                                                               .needsDevice = false});
    if (!decoder_ || !decoder_->OpenUrl(url_)) return false;
    decoder_->SetFrameListener(this);
    decoder_->SetDecoderListener(this);
    openTime_ = Now();
    return true;
}

void LiveStream::Play() {
    double volume = volume_;
    decoder_->SetVolume(volume);
    decoder_->StartPlaying(false);
    // The pause is the loop's increment expression, so `continue` also sleeps.
    for (StallWatch watch(Now()); !stop_.stop_requested() && !hasEnded_; std::this_thread::sleep_for(kRefreshPause)) {
        if (volume != volume_) decoder_->SetVolume(volume = volume_);
        decoder_->Refresh();
        // Progress without a frame starts the reports with size 0 x 0. Later calls do nothing,
        // because ReportStart works only once.
        if (hasMoved_) ReportStart(0, 0); // a stream without images
        if (!startTime_) {                // waiting for the first frame is not a stall, but has the same limit
            if (Now() - openTime_ >= StallWatch::kLoss) return;
            continue;
        }
        // Clearing hasMoved_ here makes each step see only the progress since the step before.
        const StallWatch::Change change = watch.Step(Now(), std::exchange(hasMoved_, false));
        if (change == StallWatch::Change::Lost) return;
        if (change != StallWatch::Change::None) Notify(watch.IsStalled() ? "onBuffering" : "stopBuffering");
        // ReportStart sets reported_.time, so the first statistics come one second after the
        // start. Skipping is tied to the same interval, which spreads it over several steps.
        if (Now() - reported_.time < kStatisticsPause) continue;
        if (canSkip_ && !watch.IsStalled()) CatchUp(watch);
        ReportStatistics(watch);
    }
}

// Skips no more than the stalls have cost, and leaves the reserve in the buffer. With 2500 ms
// buffered and 1800 ms of stalls, the limits are 2000, 1800 and 1000, so 1000 ms are skipped. A
// second later, with 1500 ms buffered, 800 ms of the loss remain and are skipped. After that
// nothing is skipped until another stall adds to the loss.
void LiveStream::CatchUp(const StallWatch &watch) {
    const Time waiting = Time(bufferedTime_) - kReserve, lost = watch.GetStalledTime() - skippedStallTime_;
    const Time skip = std::min({waiting, lost, kMaxSkip});
    if (skip < kMinSkip) return;
    decoder_->SkipAhead(duration<double>(skip).count());
    skippedStallTime_ += skip;
    ++skipCount_;
}

void LiveStream::OnProgress(int64_t start, int64_t current, int64_t) {
    hasMoved_ = true;
    // A position before the start counts as 0.
    position_ = std::max(decoder_->TimestampToSeconds(current - start), 0.0);
    const double ahead = decoder_->TimestampToSeconds(decoder_->GetReadProgress().timestamp - current);
    bufferedTime_ = kivo::common::TruncateWithin(ahead * 1000, 0);
}

void LiveStream::OnFrameDone() {
    media::FrameRecord frame;
    const bool isThere = decoder_->GetFrame(&frame);
    // Released on both paths, so it has to stay above the return.
    decoder_->ReleaseFrame();
    if (!isThere) return;
    ++frameCount_;
    // Comes before showFrame_, so the start events precede the first image.
    ReportStart(frame.width, frame.height);
    if (showFrame_ && !stop_.stop_requested()) showFrame_(user_, frame.PackRows(packed_), frame.width, frame.height);
}

void LiveStream::ReportStart(int width, int height) {
    if (startTime_) return;
    // Marks the start and also begins the first statistics interval.
    startTime_ = reported_.time = Now();
    // Dividing by 1us converts to microseconds: an openTime_ of 120 ms is sent as 120000. If the
    // start is at 450 ms, bufferWaitFirst is 330.
    Notify("otherParameters", {{"conn_wait", openTime_ / 1us},
                               {"bufferWaitFirst", (*startTime_ - openTime_).count()},
                               {"src_width", width},
                               {"src_height", height}});
    Notify("buffingPercentage", {{"value", 100}});
}

// Times are in milliseconds, except for playtime. kbps is the download rate, and bitrate is that of the stream itself.
void LiveStream::ReportStatistics(const StallWatch &watch) {
    // Play calls this at least a second after the last report, so `elapsed` is not zero. Bits per
    // millisecond equal kilobits per second: 250000 bytes in 1000 ms are 2000 kbps. `read` is the
    // length of stream received so far, played or still buffered: 10 s played and 2000 ms buffered
    // give 12000 ms, so 3000000 bytes mean a bitrate of 2000.
    const Counts now{Now(), decoder_->GetReadProgress().bytes, frameCount_}, before = std::exchange(reported_, now);
    const double elapsed = double((now.time - before.time).count()), read = position_ * 1000 + bufferedTime_;
    Notify("statistics", {{"state", watch.IsStalled() ? kBuffering : kPlaying},
                          {"bufpre", startTime_->count()},
                          {"gbufcnt", watch.GetStallCount()},
                          {"gbufsum", watch.GetStalledTime().count()},
                          {"gforward", skipCount_},
                          {"gdropframe", decoder_->GetDroppedPictureCount()},
                          {"buflen", bufferedTime_.load()},
                          {"kbps", double(now.bytes - before.bytes) * 8 / elapsed},
                          {"fps", (now.frames - before.frames) * 1000 / elapsed},
                          {"playtime", position_},
                          {"bitrate", read > 0 ? double(now.bytes) * 8 / read : 0},
                          {"total_size", now.bytes}});
}

void LiveStream::Notify(const char *type, std::initializer_list<std::pair<const char *, double>> members) {
    if (!notify_ || stop_.stop_requested()) return;
    const common::Json object = common::JsonObject();
    cJSON_AddStringToObject(object.get(), "type", type);
    // All numbers are rounded to integers, so 29.97 fps becomes 30 and playtime is in whole
    // seconds.
    for (const auto &[name, number] : members) cJSON_AddNumberToObject(object.get(), name, std::round(number));
    // The text is a temporary, valid only until the callback returns.
    notify_(user_, common::JsonPrint(object.get()).c_str());
}

} // namespace kivo::lanternplay
