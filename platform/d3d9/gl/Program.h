#pragma once

#include "platform/d3d9/gl/Constants.h"
#include "platform/d3d9/gl/Context.h"

#include <span>

namespace platform::d3d9 {

// A linked pair of a vertex and a pixel shader. For the thread that draws, but another thread may create it.
class Program {
public:
    struct Texture {
        uint32_t unit;
        GLenum target;
    };

    // Leaves the program in use (see glUseProgram).
    Program(Context &context, const ShaderCode &vertex, const ShaderCode &pixel);

    bool IsOf(const Context &context) const { return name_.IsOf(context); }
    bool IsLinked() const { return isLinked_; }
    // The driver's errors, if the program is not linked.
    const std::string &GetErrors() const { return errors_; }
    GLuint GetName() const { return name_; }
    std::span<const Texture> GetTextures() const { return textures_; }

    // Sends the uniforms whose registers have changed, unless the program already has these values. The program must be
    // in use. Hot path.
    void SendConstants(Stage stage, const Constants &constants);
    void SendViewportSize(Size size);

private:
    struct Uniform {
        uint32_t index; // in Constants
        uint32_t count;
        uint32_t kept; // index in sent_
        GLint location;
        ShaderCode::Uniform shape;
    };

    bool Link(const ShaderCode &vertex, const ShaderCode &pixel);
    void FindUniforms(const ShaderCode &code);

    Name name_;
    bool isLinked_ = false;
    std::string errors_;
    std::array<std::vector<Uniform>, 2> uniforms_; // by stage
    std::vector<Constants::Register> sent_;        // initially zero, like the uniforms
    std::vector<Texture> textures_;
    GLint halfPixel_ = -1;
    Size viewportSize_;
};

// The shader of one stage. A pixel shader owns the programs that it is part of.
class Shader {
public:
    explicit Shader(ShaderCode translated) : code(std::make_shared<ShaderCode>(std::move(translated))) {}

    // Null if the two shaders have not been drawn together in this context.
    Program *FindProgram(const Context &context, const Shader &vertex) const;
    // Call for the first draw. Takes a program that was prepared. If there is none, links one, which waits for the
    // driver.
    Program &AddProgram(Context &context, const Shader &vertex);
    // Links a program in advance, on another thread. The OpenGL context that is current there must share its objects
    // with `context`.
    void PrepareProgram(Context &context, const Shader &vertex);

    const std::shared_ptr<const ShaderCode> code;

private:
    struct Pair {
        std::weak_ptr<const ShaderCode> vertex;
        std::unique_ptr<Program> program;
    };
    Pair Link(Context &context, const Shader &vertex) const;

    std::vector<Pair> pairs_;
    std::mutex preparedLock_;
    std::vector<Pair> prepared_; // not drawn yet
};

} // namespace platform::d3d9
