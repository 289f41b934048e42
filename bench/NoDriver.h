#pragma once

#include "engine/device/RenderThread.h"
#include "engine/gl/GL.h"
#include "engine/gl/StateTracking.h"

#include <tuple>

namespace kivo::bench {

inline thread_local uint64_t t_calls = 0;

template <auto *command>
struct Counted;
template <class Result, class... Arguments, Result (**command)(Arguments...)>
struct Counted<command> {
    static Result Run(Arguments...) {
        ++t_calls;
        return Result();
    }
};

template <auto *...commands>
class CountedCommands {
public:
    // Replaces the functions below the layer that tracks OpenGL's state. That layer works as in a game.
    CountedCommands() { Swap(); }
    ~CountedCommands() { Swap(); }

private:
    void Swap() {
        device::FlushRenderCommands();
        gl::EnableStateTracking(false);
        std::apply([&](auto &...others) { (std::swap(*commands, others), ...); }, others_);
        gl::EnableStateTracking(true);
    }
    std::tuple<std::remove_pointer_t<decltype(commands)>...> others_{Counted<commands>::Run...};
};
// While an object of this type exists, the OpenGL commands of a draw do nothing but count calls.
using NoDriver =
    CountedCommands<&gl::glActiveTexture, &gl::glBindTexture, &gl::glBindBuffer, &gl::glBindFramebuffer,
                    &gl::glUseProgram, &gl::glEnableVertexAttribArray, &gl::glDisableVertexAttribArray,
                    &gl::glVertexAttribPointer, &gl::glUniform1i, &gl::glUniform1iv, &gl::glUniform1fv,
                    &gl::glUniform3fv, &gl::glUniform4fv, &gl::glUniformMatrix4fv, &gl::glTexParameteri,
                    &gl::glTexParameterf, &gl::glTexParameterfv, &gl::glEnable, &gl::glDisable, &gl::glDepthFunc,
                    &gl::glDepthMask, &gl::glColorMask, &gl::glBlendFunc, &gl::glBlendEquation, &gl::glCullFace,
                    &gl::glFrontFace, &gl::glViewport, &gl::glScissor, &gl::glDrawElements>;

} // namespace kivo::bench
