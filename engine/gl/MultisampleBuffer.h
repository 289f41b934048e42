#pragma once

#include "engine/gl/GL.h"
#include "platform/Window.h"

#include <cstdint>

namespace kivo::gl {

// A multisampled framebuffer that replaces the window's own. The window itself is never multisampled, so that the
// number of samples can change while it is open. Use it on the thread that has the window's context. The GL objects are
// destroyed with the context.
class MultisampleBuffer {
public:
    // Creates and binds the framebuffer, or binds the window itself for fewer than 2 samples. Returns the actual number
    // of samples.
    uint8_t SetSamples(uint8_t samples, platform::Size window);
    // Call before each frame. Costs nothing if the size has not changed.
    void FitTo(platform::Size window);
    // Copies the image to the window, with one color per pixel. Call before the window is presented.
    void Resolve() const;

    GLuint GetFramebuffer() const { return framebuffer_; } // 0 (the window itself) without multisampling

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
