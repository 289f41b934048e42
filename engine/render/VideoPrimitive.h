#pragma once

namespace kivo::render {

class IPrimitives;
class IRenderer;
class StepQueue;

// The camera's picture, which the renderer's memory texture holds, over the whole window and behind all else.
class VideoPrimitive {
public:
    explicit VideoPrimitive(IRenderer &renderer);
    ~VideoPrimitive();
    VideoPrimitive(const VideoPrimitive &) = delete;
    VideoPrimitive &operator=(const VideoPrimitive &) = delete;

    // Into the first step that draws on the window: before it, that step's clear would wipe the picture.
    void Queue(StepQueue &steps);

private:
    IRenderer &renderer_;
    IPrimitives &quad_;
};

} // namespace kivo::render
