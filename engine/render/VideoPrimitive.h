#pragma once

namespace kivo::render {

class IPrimitives;
class IRenderer;
class StepQueue;

// Shows the renderer's memory texture, which contains the picture of a video camera. It fills the window, behind
// everything else.
class VideoPrimitive {
public:
    explicit VideoPrimitive(IRenderer &renderer);
    ~VideoPrimitive();
    VideoPrimitive(const VideoPrimitive &) = delete;
    VideoPrimitive &operator=(const VideoPrimitive &) = delete;

    // Adds the picture to the first step that draws to the window. If it was drawn earlier, the clear of that step
    // would remove it.
    void Queue(StepQueue &steps);

private:
    IRenderer &renderer_;
    IPrimitives &quad_;
};

} // namespace kivo::render
