#include "platform/Cursor.h"

#include "platform/WindowTable.h"

#include <SDL.h>

#include <algorithm>

namespace platform {

class Cursor {
public:
    struct Frame {
        SDL_Cursor *sdl = nullptr;
        uint32_t milliseconds = 0;
    };

    explicit Cursor(std::vector<Frame> frames) : frames_(std::move(frames)) {
        for (const Frame &frame : frames_) length_ += frame.milliseconds;
    }
    ~Cursor() {
        for (const Frame &frame : frames_) SDL_FreeCursor(frame.sdl);
    }
    Cursor(const Cursor &) = delete;
    Cursor &operator=(const Cursor &) = delete;

    SDL_Cursor *At(uint32_t milliseconds) const {
        if (frames_.size() == 1 || !length_) return frames_.front().sdl;
        uint32_t rest = milliseconds % length_;
        for (const Frame &frame : frames_) {
            if (rest < frame.milliseconds) return frame.sdl;
            rest -= frame.milliseconds;
        }
        return frames_.back().sdl;
    }

private:
    std::vector<Frame> frames_;
    uint32_t length_ = 0;
};

namespace {

CursorPtr s_wanted;       // set by the program
CursorPtr s_dialogCursor; // the arrow that a dialog shows instead of it, or null

void Show() {
    SDL_ShowCursor(s_dialogCursor || s_wanted ? SDL_ENABLE : SDL_DISABLE);
    detail::AnimateCursor();
}

} // namespace

std::unique_ptr<SDL_Surface, void (*)(SDL_Surface *)> detail::SurfaceOf(const CursorFrame &frame) {
    SDL_Surface *surface = nullptr;
    bool usable = frame.width > 0 && frame.height > 0 &&
                  frame.pixels.size() == static_cast<size_t>(frame.width) * static_cast<size_t>(frame.height);
    void *pixels = const_cast<uint32_t *>(frame.pixels.data()); // SDL only reads them
    if (usable)
        surface = SDL_CreateRGBSurfaceWithFormatFrom(pixels, frame.width, frame.height, 32, frame.width * 4,
                                                     SDL_PIXELFORMAT_ARGB8888);
    return {surface, SDL_FreeSurface};
}

CursorPtr CreateCursor(std::span<const CursorFrame> frames) {
    if (!detail::StartVideo()) return nullptr;
    std::vector<Cursor::Frame> made;
    for (CursorFrame frame : frames) {
        // An X server expects colors that are multiplied by their alpha. SDL passes them on unchanged.
        const auto count = int(frame.pixels.size());
        SDL_PremultiplyAlpha(count, 1, SDL_PIXELFORMAT_ARGB8888, frame.pixels.data(), count * 4,
                             SDL_PIXELFORMAT_ARGB8888, frame.pixels.data(), count * 4);
        if (auto surface = detail::SurfaceOf(frame)) // without a display, SDL makes no cursor of it
            made.push_back({SDL_CreateColorCursor(surface.get(), frame.hotX, frame.hotY), frame.milliseconds});
    }
    return made.empty() ? nullptr : std::make_shared<Cursor>(std::move(made));
}

CursorPtr ArrowCursor() {
    if (!detail::StartVideo()) return nullptr;
    std::vector<Cursor::Frame> frames{{SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_ARROW)}};
    return std::make_shared<Cursor>(std::move(frames));
}

void SetCursor(const CursorPtr &cursor) {
    if (!detail::StartVideo()) return;
    s_wanted = cursor;
    Show();
}

void detail::ShowDialogCursor(bool show) {
    if (show == (s_dialogCursor != nullptr)) return;
    s_dialogCursor = show ? ArrowCursor() : nullptr;
    Show();
}

void detail::AnimateCursor() {
    const CursorPtr &shown = s_dialogCursor ? s_dialogCursor : s_wanted;
    if (!shown) return;
    SDL_Cursor *frame = shown->At(SDL_GetTicks());
    if (frame && frame != SDL_GetCursor()) SDL_SetCursor(frame);
}

} // namespace platform
