#include "platform/d3d9/gl/Program.h"

#include <bit>

namespace platform::d3d9 {
namespace {

using Number = ShaderCode::Uniform::Number;

// Indexed by SamplerKind.
constexpr GLenum kTextureTargets[] = {GL_TEXTURE_2D, GL_TEXTURE_CUBE_MAP, GL_TEXTURE_3D};

// Indexed by the size of the vector. For matrices by rows and columns, which are columns and rows to OpenGL.
constexpr PFNGLUNIFORM1FVPROC kSendFloats[] = {glUniform1fv, glUniform2fv, glUniform3fv, glUniform4fv};
constexpr PFNGLUNIFORM1IVPROC kSendInts[] = {glUniform1iv, glUniform2iv, glUniform3iv, glUniform4iv};
constexpr PFNGLUNIFORM1UIVPROC kSendBools[] = {glUniform1uiv, glUniform2uiv, glUniform3uiv, glUniform4uiv};
constexpr PFNGLUNIFORMMATRIX2FVPROC kSendMatrices[3][3] = {
    {glUniformMatrix2fv, glUniformMatrix2x3fv, glUniformMatrix2x4fv},
    {glUniformMatrix3x2fv, glUniformMatrix3fv, glUniformMatrix3x4fv},
    {glUniformMatrix4x2fv, glUniformMatrix4x3fv, glUniformMatrix4fv}};

// `numbers` must be tightly packed.
void SendNumbers(GLint location, const ShaderCode::Uniform &shape, const void *numbers) {
    const auto count = GLsizei(shape.elements);
    if (shape.rows > 1)
        kSendMatrices[shape.rows - 2][shape.columns - 2](location, count, shape.isPackedByColumns,
                                                         static_cast<const GLfloat *>(numbers));
    else if (shape.number == Number::Float)
        kSendFloats[shape.columns - 1](location, count, static_cast<const GLfloat *>(numbers));
    else if (shape.number == Number::Int)
        kSendInts[shape.columns - 1](location, count, static_cast<const GLint *>(numbers));
    else
        kSendBools[shape.columns - 1](location, count, static_cast<const GLuint *>(numbers));
}

// Ints and bools are in float registers if they belong to a structure, or if there were not enough registers of their
// own type.
uint32_t FromFloat(uint32_t bits, Number number) {
    constexpr float limit = 0x7FFFFF80; // the last float that is an int
    const auto value = std::bit_cast<float>(bits);
    if (number == Number::Bool) return value != 0;
    return value == value ? uint32_t(int32_t(std::clamp(value, -limit, limit))) : 0;
}

void SendRegisters(GLint location, const ShaderCode::Uniform &shape, std::span<const Constants::Register> registers) {
    const uint32_t width = shape.GetNumbersInRegister();
    const bool needsConversion = shape.number != Number::Float && shape.set == D3DXRS_FLOAT4;
    if (!needsConversion && (width == 4 || registers.size() == 1))
        return SendNumbers(location, shape, registers.data());
    uint32_t numbers[4 * kRegisterCounts[D3DXRS_FLOAT4]], *next = numbers;
    for (const Constants::Register &values : registers)
        for (const uint32_t bits : std::span(values).first(width))
            *next++ = needsConversion ? FromFloat(bits, shape.number) : bits;
    SendNumbers(location, shape, numbers);
}

std::string ReadLog(GLuint object, PFNGLGETSHADERINFOLOGPROC getLog) {
    char text[2048] = "";
    getLog(object, sizeof text, nullptr, text);
    return text;
}

// Compiles a shader, and appends the driver's messages to `errors` on failure.
GLuint CompileStage(GLenum stage, const std::string &text, std::string &errors) {
    const GLuint shader = glCreateShader(stage);
    const char *source = text.c_str();
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    GLint isCompiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &isCompiled);
    if (!isCompiled) errors += ReadLog(shader, glGetShaderInfoLog);
    return shader;
}

} // namespace

Program::Program(Context &context, const ShaderCode &vertex, const ShaderCode &pixel) {
    name_.Create(context, NameKind::Program);
    isLinked_ = Link(vertex, pixel);
    if (!isLinked_) return;
    glUseProgram(name_);
    halfPixel_ = glGetUniformLocation(name_, kHalfPixelUniform);
    FindUniforms(vertex);
    FindUniforms(pixel);
}

bool Program::Link(const ShaderCode &vertex, const ShaderCode &pixel) {
    // In Direct3D, a pixel shader may read inputs that the vertex shader does not write. GLSL requires a declaration.
    std::string vertexText = vertex.glsl;
    for (const std::string &varying : pixel.varyings)
        if (!std::ranges::count(vertex.varyings, varying)) vertexText += "out vec4 " + varying + ";\n";
    const GLuint shaders[] = {CompileStage(GL_VERTEX_SHADER, vertexText, errors_),
                              CompileStage(GL_FRAGMENT_SHADER, pixel.glsl, errors_)};
    for (const GLuint shader : shaders) glAttachShader(name_, shader);
    glLinkProgram(name_);
    for (const GLuint shader : shaders) {
        glDetachShader(name_, shader); // otherwise, the program keeps its source and syntax tree
        glDeleteShader(shader);
    }
    GLint isLinked = 0;
    glGetProgramiv(name_, GL_LINK_STATUS, &isLinked);
    if (!isLinked) errors_ += ReadLog(name_, glGetProgramInfoLog);
    return isLinked;
}

void Program::FindUniforms(const ShaderCode &code) {
    for (const ShaderCode::Uniform &shape : code.uniforms) {
        const GLint location = glGetUniformLocation(name_, shape.name.c_str());
        if (location < 0) continue;
        uniforms_[size_t(code.stage)].push_back({Constants::GetIndex(shape.set, shape.firstRegister),
                                                 shape.GetRegisterCount(), uint32_t(sent_.size()), location, shape});
        sent_.resize(sent_.size() + shape.GetRegisterCount());
    }
    for (const ShaderCode::Sampler &sampler : code.samplers) {
        const GLint location = glGetUniformLocation(name_, sampler.name.c_str());
        if (location < 0) continue;
        glUniform1i(location, GLint(sampler.unit));
        textures_.push_back({sampler.unit, kTextureTargets[size_t(sampler.kind)]});
    }
}

void Program::SendConstants(Stage stage, const Constants &constants) {
    for (const Uniform &uniform : uniforms_[size_t(stage)]) {
        if (!constants.MayHaveChanged(uniform.index, uniform.count)) continue;
        const std::span registers(constants.Get(uniform.index), uniform.count);
        if (std::memcmp(&sent_[uniform.kept], registers.data(), registers.size_bytes()) == 0) continue;
        std::ranges::copy(registers, &sent_[uniform.kept]);
        SendRegisters(uniform.location, uniform.shape, registers);
    }
}

// The viewport is 2 units wide and high in clip space, so half a pixel is 1 / size.
void Program::SendViewportSize(Size size) {
    if (size == viewportSize_) return;
    viewportSize_ = size;
    glUniform2f(halfPixel_, 1 / float(size.width), 1 / float(size.height));
}

Program *Shader::FindProgram(const Context &context, const Shader &vertex) const {
    for (const Pair &pair : pairs_) {
        const bool isSame = !pair.vertex.owner_before(vertex.code) && !vertex.code.owner_before(pair.vertex);
        if (isSame && pair.program->IsOf(context)) return pair.program.get();
    }
    return nullptr;
}

Shader::Pair Shader::Link(Context &context, const Shader &vertex) const {
    return {vertex.code, std::make_unique<Program>(context, *vertex.code, *code)};
}

Program &Shader::AddProgram(Context &context, const Shader &vertex) {
    {
        std::lock_guard lock(preparedLock_);
        std::ranges::move(prepared_, std::back_inserter(pairs_));
        prepared_.clear();
    }
    std::erase_if(pairs_, [&](const Pair &pair) { return pair.vertex.expired() || !pair.program->IsOf(context); });
    if (Program *prepared = FindProgram(context, vertex)) return *prepared;
    pairs_.push_back(Link(context, vertex));
    return *pairs_.back().program;
}

void Shader::PrepareProgram(Context &context, const Shader &vertex) {
    Pair pair = Link(context, vertex);
    glUseProgram(0);
    glFinish(); // complete it before another thread uses it
    std::lock_guard lock(preparedLock_);
    prepared_.push_back(std::move(pair));
}

} // namespace platform::d3d9
