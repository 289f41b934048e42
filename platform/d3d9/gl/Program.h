#pragma once

#include "platform/d3d9/gl/Constants.h"
#include "platform/d3d9/gl/Context.h"

#include <span>

namespace platform::d3d9 {

// A vertex and a pixel shader, linked. For the thread that draws; another one may make it.
class Program {
public:
    struct Texture {
        uint32_t unit;
        GLenum target;
    };

    // Leaves the program in use.
    Program(Context &context, const ShaderCode &vertex, const ShaderCode &pixel);

    bool IsOf(const Context &context) const { return name_.IsOf(context); }
    bool IsLinked() const { return isLinked_; }
    // What the driver has against the shaders, when it is not.
    const std::string &GetErrors() const { return errors_; }
    GLuint GetName() const { return name_; }
    std::span<const Texture> GetTextures() const { return textures_; }

    // While it is in use: the uniforms whose registers have changed, and differ from what it has. Hot.
    void SendConstants(Stage stage, const Constants &constants);
    void SendViewportSize(Size size);

private:
    struct Uniform {
        uint32_t place; // among the stage's registers
        uint32_t count;
        uint32_t kept; // the same in sent_
        GLint location;
        ShaderCode::Uniform shape;
    };

    bool Link(const ShaderCode &vertex, const ShaderCode &pixel);
    void FindUniforms(const ShaderCode &code);

    Name name_;
    bool isLinked_ = false;
    std::string errors_;
    std::array<std::vector<Uniform>, 2> uniforms_; // by stage
    std::vector<Constants::Register> sent_;        // zeros at first, as the uniforms are
    std::vector<Texture> textures_;
    GLint halfPixel_ = -1;
    Size viewportSize_;
};

// One stage. A pixel shader keeps the programs that it is drawn in.
class Shader {
public:
    explicit Shader(ShaderCode translated) : code(std::make_shared<ShaderCode>(std::move(translated))) {}

    // Null when none has been drawn yet in this context.
    Program *FindProgram(const Context &context, const Shader &vertex) const;
    // For the first draw, which takes a prepared one or else waits for the driver.
    Program &AddProgram(Context &context, const Shader &vertex);
    // Ahead of that, on any other thread. What is current there has its objects in common with the context.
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
