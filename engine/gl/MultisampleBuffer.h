#pragma once

#include "engine/gl/GL.h"
#include "platform/Window.h"

#include <cstdint>

namespace kivo::gl {

// Stands for a window while its pixels have several samples. The window itself always has one, so that their number can
// change while it is open. For the thread that has the window's context; the objects end with that.
class MultisampleBuffer {
public:
    // Bound from then on, as the window is without samples. Answers the next number that the driver has.
    uint8_t SetSamples(uint8_t samples, platform::Size window);
    // Before each frame. Costs nothing while the size stays.
    void FitTo(platform::Size window);
    // Joins the samples of each pixel in the window. Before that is shown.
    void Resolve() const;

    GLuint GetFramebuffer() const { return framebuffer_; } // 0, the window, without samples

private:
    void Release();
    bool Store(GLsizei samples);

    GLuint framebuffer_ = 0;
    GLuint color_ = 0;
    GLuint depth_ = 0;
    GLsizei samples_ = 0;
    platform::Size size_;
};

} // namespace kivo::gl
