#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

// Events from any thread, which wait here until they are passed to the scripts in the next tick.
namespace kivo::media {

// The first seven belong to players, and are also the indices of a player's callbacks.
enum MediaEventKind : int32_t {
    MEDIA_EVENT_VIDEOPLAYER_COMPLETION,
    MEDIA_EVENT_VIDEOPLAYER_ERROR,
    MEDIA_EVENT_VIDEOPLAYER_PREPARED,
    MEDIA_EVENT_VIDEOPLAYER_SEEK_COMPLETE,
    MEDIA_EVENT_VIDEOPLAYER_VIDEO_SIZE_CHANGED,
    MEDIA_EVENT_VIDEOPLAYER_TOUCH_INSIDE,
    MEDIA_EVENT_VIDEOPLAYER_TOUCH_OUTSIDE,
    MEDIA_EVENT_PICK_VIDEO_SUCCEEDED, // with the path
    MEDIA_EVENT_PICK_VIDEO_FAILED,
    MEDIA_EVENT_PICK_VIDEO_CANCELLED,
    MEDIA_EVENT_CAPTURE_VIDEO_SUCCEEDED, // with the path
    MEDIA_EVENT_CAPTURE_VIDEO_FAILED,
    MEDIA_EVENT_TRANSCODE_VIDEO_FINISHED = 13,
};
inline constexpr int kPlayerEventCount = MEDIA_EVENT_PICK_VIDEO_SUCCEEDED;

// Unlike an address, an id is never used twice. Otherwise a new player could get the events of an old one.
using PlayerId = uint64_t;

struct VideoPlayerEvent {
    PlayerId player = 0;
    int32_t first = 0, second = 0;
};

// The options of one transcoding task, and its result.
struct TranscodeVideoParam {
    std::string input_path, output_path;
    std::string thumbnail_path;                  // empty for none, and when it could not be made
    int32_t start_time = 0;                      // milliseconds
    int32_t duration_limit = 0;                  // milliseconds; 0: up to the end
    int32_t bit_rate = 1000;                     // kbit/s
    int32_t output_width = 0, output_height = 0; // 0: the input's
    bool keep_aspect = false;                    // crop, instead of stretching
    int32_t task_id = 0;
    bool is_successful = false;
};

struct MediaEvent {
    using Payload = std::variant<std::monostate, VideoPlayerEvent, std::string, TranscodeVideoParam>;
    MediaEventKind kind;
    Payload payload;
};

void PostMediaEvent(MediaEventKind kind, MediaEvent::Payload payload = {});
// Returns everything that was posted since the last call, in order.
std::vector<MediaEvent> DrainMediaEvents();

} // namespace kivo::media
