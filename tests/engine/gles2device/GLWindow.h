#pragma once

#include "engine/gl/StateTracking.h"
#include "engine/gles2device/GLBindings.h"
#include "engine/gles2device/GLES2SwapChain.h"
#include "engine/gles2device/GLES2Texture.h"
#include "engine/gles2device/GLThread.h"
#include "platform/Window.h"
#include "platform/gl/SamplerSet.h"
#include "tests/support/CapturedLog.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

namespace kivo::device {

// A window of 64 x 32 pixels with its swap chain. This thread draws.
class GLWindow : public testing::Test {
protected:
    static constexpr uint32_t kWidth = 64, kHeight = 32;

    GLWindow() {
        platform::RegisterWindowClass({.name = "GL", .procedure = platform::DefaultWindowProc});
        param.window = platform::CreateWindow("GL", "", platform::style::Visible, {0, 0, kWidth, kHeight});
        chain = std::make_unique<GLES2SwapChain>(true);
        EXPECT_TRUE(chain->Initialize(param));
        gl::EnableStateTracking(true);
        samplers_.Create(1);
        log.Clear();
    }
    ~GLWindow() override {
        EXPECT_EQ(gl::glGetError(), gl::GLenum(gl::GL_NO_ERROR));
        gl::EnableStateTracking(false);
        chain.reset();
        platform::DestroyWindow(param.window);
        platform::UnregisterWindowClass("GL");
    }

    // Binds the texture to unit 0. By default, reads the nearest texel.
    void Read(const GLES2Texture &texture, const platform::gl::SamplerStates &states = {},
              bool comparesDepths = false) {
        BindTexture(0, texture.GetTarget(), texture.GetName());
        samplers_.Set(0, states);
        samplers_.Apply(0, {.comparesDepths = comparesDepths});
    }

    // Evaluates a GLSL expression for each pixel of an image. Returns the pixels as 0xAARRGGBB, starting at the bottom
    // left. The expression can use `uv`, from 0 to 1, and `t`, a sampler of the given type for texture unit 0.
    static std::vector<uint32_t> Shade(const std::string &samplerType, const std::string &expression, int width = 1,
                                       int height = 1) {
        Target target(width, height);
        RunShader("uniform " + samplerType + " t; in vec2 uv; out vec4 colour; void main() { colour = " + expression +
                  "; }");
        return target.Read();
    }
    static uint32_t ShadeOne(const std::string &samplerType, const std::string &expression) {
        return Shade(samplerType, expression)[0];
    }

    // Fills the bound target with a fragment shader.
    static void RunShader(const std::string &fragment) {
        const gl::GLuint program = UseNewProgram("out vec2 uv;"
                                                 "void main() {"
                                                 "    uv = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2;"
                                                 "    gl_Position = vec4(uv * 2 - 1, 0, 1);"
                                                 "}",
                                                 fragment);
        gl::glDrawArrays(gl::GL_TRIANGLES, 0, 3);
        gl::glUseProgram(0);
        gl::glDeleteProgram(program);
    }
    static gl::GLuint UseNewProgram(const std::string &vertex, const std::string &fragment) {
        using namespace gl;
        const GLuint program = glCreateProgram();
        for (auto [stage, source] : {std::pair(GL_VERTEX_SHADER, &vertex), std::pair(GL_FRAGMENT_SHADER, &fragment)}) {
            const GLuint shader = glCreateShader(stage);
            const char *texts[] = {"#version 330 compatibility\n", source->c_str()};
            glShaderSource(shader, 2, texts, nullptr);
            glCompileShader(shader);
            char messages[1000] = "";
            glGetShaderInfoLog(shader, sizeof messages, nullptr, messages);
            EXPECT_STREQ(messages, "") << *source;
            glAttachShader(program, shader);
            glDeleteShader(shader);
        }
        glLinkProgram(program);
        glUseProgram(program);
        return program;
    }

    // Returns the pixels of the bound framebuffer, starting at the bottom left.
    static std::vector<uint32_t> ReadPixels(int width, int height) {
        std::vector<uint32_t> pixels(size_t(width * height));
        gl::glPixelStorei(gl::GL_PACK_ALIGNMENT, 4);
        gl::glReadPixels(0, 0, width, height, gl::GL_BGRA, gl::GL_UNSIGNED_BYTE, pixels.data());
        return pixels;
    }

    tests::CapturedLog log;
    SwapChainParam param{.depthBits = 24, .stencilBits = 8};
    std::unique_ptr<GLES2SwapChain> chain;

private:
    platform::gl::SamplerSet samplers_;

    // A plain picture to draw to.
    class Target {
    public:
        Target(int width, int height) : width_(width), height_(height) {
            using namespace gl;
            glGenRenderbuffers(1, &renderbuffer_);
            glBindRenderbuffer(GL_RENDERBUFFER, renderbuffer_);
            glRenderbufferStorage(GL_RENDERBUFFER, GL_RGBA8, width, height);
            glGenFramebuffers(1, &framebuffer_);
            glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
            glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, renderbuffer_);
            glViewport(0, 0, width, height);
        }
        ~Target() {
            gl::glBindFramebuffer(gl::GL_FRAMEBUFFER, 0);
            gl::glDeleteFramebuffers(1, &framebuffer_);
            gl::glDeleteRenderbuffers(1, &renderbuffer_);
            gl::glViewport(0, 0, kWidth, kHeight);
        }
        std::vector<uint32_t> Read() const { return ReadPixels(width_, height_); }

    private:
        int width_, height_;
        gl::GLuint renderbuffer_ = 0, framebuffer_ = 0;
    };
};

// Replaces an OpenGL command as long as the object exists.
template <class Command>
class ReplacedCommand {
public:
    ReplacedCommand(Command &command, std::type_identity_t<Command> other) : command_(command), real_(command) {
        command = other;
    }
    ~ReplacedCommand() { command_ = real_; }
    ReplacedCommand(const ReplacedCommand &) = delete;
    ReplacedCommand &operator=(const ReplacedCommand &) = delete;

private:
    Command &command_;
    const Command real_;
};

} // namespace kivo::device
