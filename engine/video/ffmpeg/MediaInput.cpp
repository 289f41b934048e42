#include "engine/video/ffmpeg/MediaInput.h"

#include "engine/video/VideoLog.h"

extern "C" {
#include <libavformat/avformat.h>
#include <libavutil/avstring.h>
}

#include <cstring>

namespace kivo::media {

namespace {

// Limits start and length, so that their sum does not overflow.
constexpr int64_t kFarthest = int64_t{1} << 61;

// FFmpeg 6.1 has moved the side data to the parameters.
template <class Stream>
std::span<const AVPacketSideData> SideDataOf(const Stream &stream) {
    const auto &parameters = *stream.codecpar;
    if constexpr (requires { parameters.coded_side_data; })
        return {parameters.coded_side_data, size_t(parameters.nb_coded_side_data)};
    else
        return {stream.side_data, size_t(stream.nb_side_data)};
}

// Supports rotations by multiples of 90 degrees, and mirroring. Any other matrix is ignored.
Orientation ReadOrientation(const AVStream &stream) {
    const std::span all = SideDataOf(stream);
    const auto data = std::ranges::find(all, AV_PKT_DATA_DISPLAYMATRIX, &AVPacketSideData::type);
    int32_t matrix[9]; // row by row; where the right and lower neighbors of a decoded pixel are shown
    if (data == all.end() || data->size < sizeof matrix) return {};
    std::memcpy(matrix, data->data, sizeof matrix);
    const auto sign = [&](int i) { return (matrix[i] > 0) - (matrix[i] < 0); };
    const Orientation orientation{.right = {sign(0), sign(3)}, .down = {sign(1), sign(4)}};
    const bool isStraight = !matrix[0] == !matrix[4] && !matrix[1] == !matrix[3] && !matrix[0] != !matrix[1];
    return isStraight ? orientation : Orientation{};
}

Track Describe(AVFormatContext &format, AVStream &stream) {
    Track track{.index = stream.index, .timeBase = stream.time_base};
    if (track.timeBase.num <= 0 || track.timeBase.den <= 0) track.timeBase = {1, AV_TIME_BASE};
    track.parameters.reset(avcodec_parameters_alloc());
    avcodec_parameters_copy(track.parameters.get(), stream.codecpar);
    const AVRational rate = av_guess_frame_rate(&format, &stream, nullptr);
    track.pictureSeconds = rate.num > 0 && rate.den > 0 ? 1 / av_q2d(rate) : 1 / 25.0;
    track.orientation = ReadOrientation(stream);
    track.pixelShape = stream.sample_aspect_ratio;
    return track;
}

bool IsDescribed(AVFormatContext &format, AVStream &stream) {
    const AVCodecParameters &parameters = *stream.codecpar;
    if (parameters.codec_type == AVMEDIA_TYPE_AUDIO)
        return parameters.sample_rate > 0 && parameters.ch_layout.nb_channels > 0;
    if (parameters.codec_type != AVMEDIA_TYPE_VIDEO) return true;
    return parameters.width > 0 && parameters.height > 0 && parameters.extradata_size > 0 &&
           stream.start_time != AV_NOPTS_VALUE && stream.duration > 0 &&
           av_guess_frame_rate(&format, &stream, nullptr).num > 0;
}

// Returns whether the header contains everything that would otherwise be determined by decoding the first images. This
// is true for most MP4 files, and saves 20 ms for large images.
bool IsDescribed(AVFormatContext &format) {
    const std::span streams(format.streams, format.nb_streams);
    return !(format.ctx_flags & AVFMTCTX_NOHEADER) && !streams.empty() &&
           std::ranges::all_of(streams, [&](AVStream *stream) { return IsDescribed(format, *stream); });
}

int64_t TimeOf(const AVPacket &packet) { return packet.pts != AV_NOPTS_VALUE ? packet.pts : packet.dts; }

} // namespace

MediaInput::MediaInput(const DecoderOptions &options) : cancel_(options.cancel), format_(avformat_alloc_context()) {
    // By default, FFmpeg writes to standard error.
    [[maybe_unused]] static const bool isQuiet = (av_log_set_level(AV_LOG_QUIET), true);
    format_->interrupt_callback = {[](void *self) -> int { return static_cast<MediaInput *>(self)->IsAborted(); },
                                   this};
}

MediaInput::~MediaInput() { avformat_close_input(&format_); }

std::unique_ptr<MediaInput> MediaInput::OpenFile(const std::string &path, const DecoderOptions &options) {
    std::unique_ptr<MediaInput> input(new MediaInput(options));
    input->file_ = MyIOContext::Open(path);
    if (!input->file_) {
        LogError("Couldn't open video/audio file %s", path.c_str());
        return nullptr;
    }
    input->format_->pb = input->file_->Get();
    input->format_->flags |= AVFMT_FLAG_CUSTOM_IO;
    // Forbid the file to open other files, as playlists do. FFmpeg has two ways to do this.
    input->format_->io_open = [](AVFormatContext *, AVIOContext **, const char *, int, AVDictionary **) {
        return AVERROR(EPERM);
    };
    AVDictionary *settings = nullptr;
    av_dict_set(&settings, "protocol_whitelist", "none", 0);
    return input->Open(path, settings) ? std::move(input) : nullptr;
}

std::unique_ptr<MediaInput> MediaInput::OpenUrl(const std::string &address, const DecoderOptions &options) {
    [[maybe_unused]] static const int network = avformat_network_init();
    AVDictionary *settings = nullptr;
    // For other protocols, "timeout" would mean to wait for a connection.
    av_dict_set_int(&settings, address.starts_with("rtsp") ? "timeout" : "rw_timeout", options.timeout.count(), 0);
    av_dict_set(&settings, "tls_verify", "1", 0); // checks against the system's certificates
    if (!options.protocols.empty()) av_dict_set(&settings, "protocol_whitelist", options.protocols.c_str(), 0);
    if (!options.formats.empty()) av_dict_set(&settings, "format_whitelist", options.formats.c_str(), 0);
    std::unique_ptr<MediaInput> input(new MediaInput(options));
    return input->Open(address, settings) ? std::move(input) : nullptr;
}

bool MediaInput::Open(const std::string &name, AVDictionary *settings) {
    const int result = avformat_open_input(&format_, file_ ? "" : name.c_str(), nullptr, &settings);
    av_dict_free(&settings);
    if (result != 0) {
        LogError("Couldn't open video/audio file %s: error %d", name.c_str(), result);
        return false;
    }
    LogPrint(0, "[ffmpeg_opening]Opening video/audio file...");
    if (!FindTracks()) {
        LogError("Couldn't open video/audio file %s", name.c_str());
        return false;
    }
    FindTimes();
    hasDiscontinuities_ = format_->iformat->flags & AVFMT_TS_DISCONT;
    return true;
}

bool MediaInput::FindTracks() {
    if (!IsDescribed(*format_) && avformat_find_stream_info(format_, nullptr) < 0) {
        LogPrint(0, "[ffmpeg_opening]Couldn't find stream information");
        return false;
    }
    for (AVStream *stream : std::span(format_->streams, format_->nb_streams)) {
        const AVMediaType type = stream->codecpar->codec_type;
        // The cover image of a song has no duration.
        const bool isCover = stream->disposition & AV_DISPOSITION_ATTACHED_PIC;
        if (type == AVMEDIA_TYPE_VIDEO && !isCover && !video_) video_ = Describe(*format_, *stream);
        if (type == AVMEDIA_TYPE_AUDIO) audio_.push_back(Describe(*format_, *stream));
    }
    if (!video_) LogPrint(0, "[ffmpeg_opening]Can't find video stream");
    if (audio_.empty()) LogPrint(0, "[ffmpeg_opening]No audio stream");
    return video_ || !audio_.empty();
}

void MediaInput::FindTimes() {
    const Track &reference = GetReference();
    const AVStream &stream = *format_->streams[reference.index];
    const auto choose = [&](int64_t ofStream, int64_t ofContainer) -> int64_t {
        if (ofStream > 0) return std::min(ofStream, kFarthest);
        return ofContainer > 0 ? reference.ToTimestamp(double(ofContainer) / AV_TIME_BASE) : 0;
    };
    start_ = choose(stream.start_time, format_->start_time);
    duration_ = choose(stream.duration, format_->duration);
    // In Matroska files, the header contains the end time instead of the duration.
    if (stream.duration <= 0 && av_match_name("matroska", format_->iformat->name) && duration_ > start_)
        duration_ -= start_;
}

bool MediaInput::IsPlausible(double timestamp, double due) const {
    const double known =
        hasDiscontinuities_ ? 0 : GetReference().ToSeconds(std::min<int64_t>(start_ + duration_, newestRead_));
    return timestamp > due - kMaxGap && timestamp < std::max(due, known) + kMaxGap;
}

void MediaInput::FindDuration() {
    if (duration_ > 0 || !file_) return;
    int64_t last = start_;
    for (Packet packet(av_packet_alloc()); Read(*packet) >= 0; av_packet_unref(packet.get())) {
        if (packet->stream_index != GetReference().index) continue;
        const int64_t time = TimeOf(*packet);
        // A raw stream has no timestamps, only durations.
        last = time != AV_NOPTS_VALUE ? time : last + std::clamp<int64_t>(packet->duration, 0, kFarthest);
        last = std::clamp(last, start_, kFarthest);
    }
    if (IsAborted()) return LogPrint(0, "[ffmpeg_threads]Parse thread broken");
    duration_ = last - start_;
    SeekTo(start_);
}

int MediaInput::Read(AVPacket &packet) {
    const int result = IsAborted() ? AVERROR_EOF : av_read_frame(format_, &packet);
    // If a server has not sent the length, it can only end the stream by closing the connection. FFmpeg reports this as
    // an I/O error.
    const bool isEnd = result == AVERROR_EOF || (result == AVERROR(EIO) && avio_size(format_->pb) <= 0);
    hasReadFailed_ = result < 0 && !isEnd;
    if (result < 0) return result;
    bytesRead_ += packet.size;
    if (packet.stream_index == GetReference().index) newestRead_ = std::clamp<int64_t>(TimeOf(packet), 0, kFarthest);
    return result;
}

bool MediaInput::SeekTo(int64_t target) {
    const bool isRewind = IsBeginning(target);
    // Broadcast formats have no index, and FFmpeg would seek to any packet. Everything up to the next key frame would
    // then be lost.
    const bool needsSearch = video_ && av_match_name(format_->iformat->name, "mpegts,mpeg");
    bool isDone =
        needsSearch ? SeekToByte(isRewind ? 0 : FindKeyFrame(target)) : SeekByTime(isRewind ? start_ : target);
    if (!isDone && isRewind) isDone = SeekToByte(0); // the only way for streams without timestamps
    if (!isDone) LogPrint(0, "[ffmpeg_seek]Seek failed");
    return isDone;
}

bool MediaInput::SeekByTime(int64_t target) {
    if (format_->iformat->flags & AVFMT_NOTIMESTAMPS) return false;
    // If `target` is before the first key frame, seek forward.
    const int track = GetReference().index;
    return av_seek_frame(format_, track, target, AVSEEK_FLAG_BACKWARD) >= 0 ||
           av_seek_frame(format_, track, target, 0) >= 0;
}

bool MediaInput::SeekToByte(int64_t position) {
    const bool canSeek = format_->pb && format_->pb->seekable;
    return canSeek && av_seek_frame(format_, -1, position, AVSEEK_FLAG_BYTE) >= 0;
}

// Returns the key frame's position in the input. Starts to read closer to the start each time, until it finds a key
// frame before the target.
int64_t MediaInput::FindKeyFrame(int64_t target) {
    for (double back = 1; target - video_->ToTimestamp(back) > start_; back *= 4) {
        if (!SeekByTime(target - video_->ToTimestamp(back))) return 0;
        if (const int64_t position = ScanForKeyFrame(target); position >= 0) return position;
    }
    return SeekToByte(0) ? std::max<int64_t>(ScanForKeyFrame(target), 0) : 0;
}

// Returns the position of the last key frame between here and the target, or -1 if there is none.
int64_t MediaInput::ScanForKeyFrame(int64_t target) {
    int64_t position = -1;
    for (Packet packet(av_packet_alloc()); Read(*packet) >= 0; av_packet_unref(packet.get())) {
        if (packet->stream_index != video_->index) continue;
        if (packet->dts > target) break;
        if (packet->flags & AV_PKT_FLAG_KEY && packet->pos >= 0 && TimeOf(*packet) <= target) position = packet->pos;
    }
    return position;
}

} // namespace kivo::media
