#include "engine/gles2device/GLES2Pipeline.h"

#include "engine/common/ByteReader.h"
#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/device/ParamNumbers.h"
#include "engine/device/ShaderMessages.h"
#include "engine/fx/DefineMap.h"
#include "engine/fx/Effect.h"
#include "engine/gl/DriverProbes.h"
#include "engine/gl/GLContextMgr.h"
#include "engine/gl/GLEnumName.h"
#include "engine/gl/GLInterface.h"
#include "engine/gles2device/GLBindings.h"
#include "engine/gles2device/GLStorage.h"
#include "engine/gles2device/GLThread.h"
#include "engine/gles2device/UniformTypes.h"

#include <algorithm>
#include <cstring>
#include <unordered_map>

namespace kivo::device {

using namespace gl;
using common::LogError;

namespace {

// --- shader texts

// Returns null and logs an error if this GL interface has no shading language.
const char *GetVersionLine(const std::string &profile) {
    const Dialect *dialect = GetDialect(GetGLInterface(), profile == "es300");
    if (dialect) return dialect->version;
    LogError("Unkown gl interface %d", int(GetGLInterface()));
    return nullptr;
}

// Removes the semantics after the attributes of a vertex shader. BindAttribLocations sets the locations instead.
constexpr const char kAttributeLayoutDefines[] = "#define UseLayout(x)\n"
                                                 "#define POSITION\t\tUseLayout(0)\n"
                                                 "#define BLENDWEIGHT\tUseLayout(1)\n"
                                                 "#define NORMAL\t\tUseLayout(2)\n"
                                                 "#define COLOR0\t\tUseLayout(3)\n"
                                                 "#define COLOR1\t\tUseLayout(4)\n"
                                                 "#define COLOR2\t\tUseLayout(8)\n"
                                                 "#define FOG\t\t\tUseLayout(9)\n"
                                                 "#define BLENDINDICES\tUseLayout(5)\n"
                                                 "#define TEXCOORD0\t\tUseLayout(11)\n"
                                                 "#define TEXCOORD1\t\tUseLayout(12)\n"
                                                 "#define TEXCOORD2\t\tUseLayout(13)\n"
                                                 "#define TEXCOORD3\t\tUseLayout(14)\n"
                                                 "#define TEXCOORD4\t\tUseLayout(15)\n"
                                                 "#define TEXCOORD5\t\tUseLayout(16)\n"
                                                 "#define TEXCOORD6\t\tUseLayout(17)\n"
                                                 "#define TEXCOORD7\t\tUseLayout(18)\n"
                                                 "#define TANGENT\t\tUseLayout(6)\n"
                                                 "#define BINORMAL\t\tUseLayout(7)\n"
                                                 "#define POSITIONT\tUseLayout(10)\n";

std::string GetDefines(const fx::ShaderSource &source) {
    std::string text;
    if (source.defines)
        for (const auto &[name, value] : *source.defines)
            text += "#define " + name + " " + std::to_string(value) + "\t\n";
    if (source.entryPoint != "main") text += "#define " + source.entryPoint + " main\t\n";
    // Restart line numbers here for compiler messages. Older versions give the number to the #line directive itself.
    return text + (GetGLInterface() == GLInterface::GL ? "#line 1\n" : "#line 0\n");
}

std::string ReadInfoLog(GLuint object, decltype(glGetShaderiv) get, decltype(glGetShaderInfoLog) getLog) {
    GLint length = 0;
    get(object, GL_INFO_LOG_LENGTH, &length);
    std::string log(size_t(std::max(length, 0)), '\0');
    if (length > 0) getLog(object, length, nullptr, log.data());
    return log.c_str(); // cuts off everything after the first zero
}

// --- vertex attributes

// These semantics have the same location in all programs, so that consecutive draws can often share their attributes.
// Other semantics get the remaining locations.
constexpr std::pair<Semantic, int8_t> kFixedLocations[] = {
    {Semantic::Position, 0}, {Semantic::BlendWeight, 1},  {Semantic::Normal, 2},
    {Semantic::Color0, 3},   {Semantic::BlendIndices, 4}, {Semantic::Tangent, 5},
};
constexpr int32_t kFirstTexCoordLocation = 6;

int32_t GetFixedLocation(uint32_t semantic, int32_t locationCount) {
    if (semantic >= uint32_t(Semantic::TexCoord0) && semantic <= uint32_t(Semantic::TexCoord7)) {
        const int32_t location = kFirstTexCoordLocation + int32_t(semantic - uint32_t(Semantic::TexCoord0));
        return location < locationCount ? location : -1;
    }
    for (auto [fixed, location] : kFixedLocations)
        if (uint32_t(fixed) == semantic) return location;
    return -1;
}

int32_t GetLocationCount() {
    static const GLint count = [] {
        GLint value = 0;
        glGetIntegerv(GL_MAX_VERTEX_ATTRIBS, &value);
        return value;
    }();
    return count;
}

// --- binaries: a header, followed by the driver's data. Little-endian.

//   offset  size
//        0     4  the driver's format
//        4     4  length of its binary
//        8    16  check code
constexpr uint32_t kBinaryHeaderSize = 24;

// Runs a GL command. Returns false and logs an error if the command fails.
template <class Work>
bool Try(const char *command, Work work) {
    const GLenum error = GetErrorOf(work);
    if (error != GL_NO_ERROR) LogError("%s: %s(0x%04x)", command, GLEnumName(error), error);
    return error == GL_NO_ERROR;
}

// --- uniforms

// These copy the value and return whether it has changed.
[[gnu::noinline]] bool ReplaceBytes(uint8_t *held, const void *value, uint32_t size) {
    if (std::memcmp(held, value, size) == 0) return false;
    std::memcpy(held, value, size);
    return true;
}

// Fast path for 4x4 matrices, which are most of the values that change.
inline bool Replace(uint8_t *held, const void *value, uint32_t size) {
    typedef int64_t Words __attribute__((vector_size(16), aligned(1), may_alias));
    constexpr uint32_t matrixWords = 4;
    if (size != matrixWords * sizeof(Words)) return ReplaceBytes(held, value, size);
    Words *to = reinterpret_cast<Words *>(held); // "auto" would lose the alignment
    const Words *from = static_cast<const Words *>(value);
    Words difference = {};
#pragma GCC unroll 4
    for (uint32_t i = 0; i < matrixWords; ++i) {
        difference |= to[i] ^ from[i];
        to[i] = from[i];
    }
    return difference[0] | difference[1];
}

// If this is false, the parameter's bytes can be sent as they are. A bool has 1 byte in a parameter and 4 in a uniform.
bool MustConvert(const fx::Param &param, const UniformType &type) {
    const bool isSame = param.GetType() == type.paramType && param.GetType() != fx::ParamType::Bool &&
                        param.GetDimension1() == type.dimension1;
    return HoldsNumbers(param) && !isSame;
}

// Only checks the first element of an array. Call before any uniform is set.
bool HasDefault(GLuint program, GLint location) {
    GLfloat numbers[16] = {};
    glGetUniformfv(program, location, numbers);
    return std::ranges::any_of(numbers, [](GLfloat number) { return number != 0; });
}

} // namespace

GLES2Pipeline::~GLES2Pipeline() {
    for (GLuint shader : shaders_) DeleteGLObject(GLObject::Shader, shader);
    DeleteGLObject(GLObject::Program, program_);
}

// --- making it

bool GLES2Pipeline::Compile(fx::ShaderStage stage, const fx::ShaderSource *source) {
    GLuint &shader = shaders_[size_t(stage)];
    if (shader) {
        LogError("Shader has already been compiled.");
        return false;
    }
    if (!source) {
        LogError("ShaderSource is null");
        return false;
    }
    const char *version = GetVersionLine(source->profile);
    if (!version) return false;
    const bool vertex = stage == fx::ShaderStage::Vertex;
    const std::string defines = GetDefines(*source);
    const char *texts[] = {version, vertex ? kAttributeLayoutDefines : "", defines.c_str(), source->text.c_str()};

    shader = glCreateShader(vertex ? GL_VERTEX_SHADER : GL_FRAGMENT_SHADER);
    glShaderSource(shader, GLsizei(std::size(texts)), texts, nullptr);
    glCompileShader(shader);
    GLint compiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
    if (compiled) return true;
    LogError("Compile %s Shader Error %s", vertex ? "Vertex" : "Pixel",
             NameShaderFile(ReadInfoLog(shader, glGetShaderiv, glGetShaderInfoLog), *source).c_str());
    DeleteGLObject(GLObject::Shader, std::exchange(shader, 0));
    return false;
}

bool GLES2Pipeline::Link(const Attributes &attributes) {
    if (program_) {
        LogError("Program has already been linked");
        return false;
    }
    if (!shaders_[0] || !shaders_[1]) return false;
    program_ = glCreateProgram();
    if (!BindAttribLocations(attributes)) return false;
    if (const GLStateCache *cache = GLContextMgr::GetCurrentStateCache(); cache && cache->maxVertexAttribs > 64)
        common::LogWarning("MaxVertexAttribs greater than 64");
    for (GLuint shader : shaders_) glAttachShader(program_, shader);
    if (glGetProgramBinary && glProgramParameteri)
        glProgramParameteri(program_, GL_PROGRAM_BINARY_RETRIEVABLE_HINT, GL_TRUE);
    glLinkProgram(program_);
    for (GLuint &shader : shaders_) {
        glDetachShader(program_, shader);         // otherwise the program keeps the shader's source and syntax tree
        glDeleteShader(std::exchange(shader, 0)); // delete it in this context: another one could do so before the link
    }
    return FinishProgram(attributes);
}

bool GLES2Pipeline::BindAttribLocations(const Attributes &attributes) const {
    const int32_t count = GetLocationCount();
    if (attributes.size() > size_t(count)) {
        LogError("Total Attributes Exceed GL_MAX_VERTEX_ATTRIBS %d", count);
        return false;
    }
    uint32_t seen = 0, taken = 0;
    for (const auto &[semantic, name] : attributes) {
        const int32_t location = GetFixedLocation(semantic, count);
        if (location < 0) continue;
        seen |= 1u << semantic;
        taken |= 1u << location;
        glBindAttribLocation(program_, GLuint(location), name.c_str());
    }
    for (const auto &[semantic, name] : attributes) {
        if (semantic >= 32 || seen >> semantic & 1) continue;
        seen |= 1u << semantic;
        const auto location = GLuint(std::countr_one(taken));
        taken |= 1u << location;
        glBindAttribLocation(program_, location, name.c_str());
    }
    return true;
}

bool GLES2Pipeline::FinishProgram(const Attributes &attributes) {
    GLint linked = 0;
    glGetProgramiv(program_, GL_LINK_STATUS, &linked);
    if (!linked) {
        LogError("Error linking program: %s", ReadInfoLog(program_, glGetProgramiv, glGetProgramInfoLog).c_str());
        DeleteGLObject(GLObject::Program, std::exchange(program_, 0));
        return false;
    }
    ReadAttribs(attributes);
    ReadUniforms();
    return true;
}

void GLES2Pipeline::ReadAttribs(const Attributes &attributes) {
    GLint count = 0;
    glGetProgramiv(program_, GL_ACTIVE_ATTRIBUTES, &count);
    if (GetGLCaps().BUG_ActiveAttributeCount) ++count;
    for (GLint i = 0; i < count; ++i) {
        char name[256] = "";
        GLint size;
        GLenum type;
        glGetActiveAttrib(program_, GLuint(i), sizeof(name), nullptr, &size, &type, name);
        const GLint location = glGetAttribLocation(program_, name);
        if (location < 0 || location >= 64) continue;
        attribMask_ |= uint64_t(1) << location;
        bool isKnown = false;
        for (const auto &attribute : attributes) {
            if (attribute.name != name || attribute.semantic >= locations_.size()) continue;
            locations_[attribute.semantic] = int8_t(location);
            isKnown = true;
        }
        if (!isKnown) unknownAttribs_.push_back(name);
    }
    // PositionT (already transformed vertices) uses the same attribute as Position.
    locations_[size_t(Semantic::PositionT)] = locations_[size_t(Semantic::Position)];
}

void GLES2Pipeline::ReadUniforms() {
    GLint count = 0;
    glGetProgramiv(program_, GL_ACTIVE_UNIFORMS, &count);
    for (GLint i = 0; i < count; ++i) {
        char name[256] = "";
        GLint size = 0;
        GLenum type = 0;
        glGetActiveUniform(program_, GLuint(i), sizeof(name), nullptr, &size, &type, name);
        const GLint location = glGetUniformLocation(program_, name);
        if (location < 0) continue; // a driver-internal uniform, or part of a uniform block
        std::string_view plain = name;
        // If the shader only reads the first element of an array, the size is also 1.
        if (size != 1 || plain.ends_with("[0]")) plain = plain.substr(0, plain.find('['));
        AddUniform(std::string(plain), type, location, uint32_t(size));
    }
}

void GLES2Pipeline::AddUniform(std::string name, GLenum type, GLint location, uint32_t count) {
    if (const SamplerType *sampler = FindSamplerType(type)) {
        samplerUniforms_.push_back({std::move(name), location, sampler});
        return;
    }
    const UniformType *uniformType = FindUniformType(type);
    if (!uniformType) return;
    const auto offset = uint32_t(shadow_.size());
    const uint32_t size = uniformType->GetSize() * count;
    shadow_.resize(offset + size);
    uniforms_.push_back({.name = std::move(name),
                         .type = uniformType,
                         .location = location,
                         .count = count,
                         .offset = offset,
                         .size = size,
                         .hasDefault = HasDefault(program_, location)});
}

std::shared_ptr<char> GLES2Pipeline::ToBinary(uint32_t *size) {
    GLint length = 0;
    if (glGetProgramBinary) glGetProgramiv(program_, GL_PROGRAM_BINARY_LENGTH, &length);
    if (length <= 0) return nullptr;
    std::shared_ptr<char[]> bytes(new char[kBinaryHeaderSize + size_t(length)]);
    GLenum format = 0;
    auto fetch = [&] { glGetProgramBinary(program_, length, &length, &format, bytes.get() + kBinaryHeaderSize); };
    if (!Try("glGetProgramBinary failed", fetch)) return nullptr;

    const uint32_t header[] = {format, uint32_t(length)};
    std::memcpy(bytes.get(), header, sizeof(header));
    std::memcpy(bytes.get() + sizeof(header), GetCheckCode().data(), GetCheckCode().size());
    *size = kBinaryHeaderSize + uint32_t(length);
    return {bytes, bytes.get()};
}

bool GLES2Pipeline::LoadBinary(const char *data, uint32_t size, const Attributes &attributes) {
    if (program_) {
        LogError("Program has already been loaded!");
        return false;
    }
    common::ByteReader reader(data, size);
    const auto format = reader.Read<uint32_t>();
    const auto length = reader.Read<uint32_t>();
    fx::CheckCode code{};
    std::ranges::copy(reader.ReadBytes(code.size()), code.begin());
    if (!glProgramBinary || !reader.Ok() || length != reader.Remaining()) return false;
    SetCheckCode(code);

    program_ = glCreateProgram();
    auto give = [&] { glProgramBinary(program_, format, data + kBinaryHeaderSize, GLsizei(length)); };
    return Try("gl::ProgramBinary error ", give) && FinishProgram(attributes);
}

// --- parameters

void GLES2Pipeline::BindParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures) {
    for (const std::string &name : unknownAttribs_) device_.GetMissingInputs().LogMissingAttribute(*this, name);
    std::unordered_map<std::string_view, uint32_t> numbers;
    for (uint32_t i = 0; i < params.size(); ++i) numbers.emplace(params[i]->GetName(), i + 1);
    auto find = [&](const std::string &name) {
        auto found = numbers.find(name);
        return found == numbers.end() ? 0 : found->second;
    };
    uniformsByParam_.assign(params.size() + 1, -1);
    for (Uniform &uniform : uniforms_) {
        uniform.param = find(uniform.name);
        uniformsByParam_[uniform.param] = int32_t(&uniform - uniforms_.data());
        if (!uniform.param) {
            if (!uniform.hasDefault) device_.GetMissingInputs().LogMissingParameter(*this, uniform.name);
            continue;
        }
        const fx::Param &param = *params[uniform.param - 1];
        uniform.isConverted = MustConvert(param, *uniform.type);
        if (param.GetDimension1() * param.GetDimension2() < uniform.size / sizeof(float))
            device_.GetMissingInputs().LogSizeMismatch(*this, "Uniform " + uniform.name +
                                                                  " buffersize greater than fx buffer size.");
    }
    samplers_.clear();
    for (const SamplerUniform &sampler : samplerUniforms_) {
        const uint32_t param = find(sampler.name);
        const auto bound = std::ranges::find(samplerTextures, param);
        if (param && bound != samplerTextures.end()) BindSampler(sampler, uint32_t(bound - samplerTextures.begin()));
    }
    BindSamplersByName();
}

// Handles the samplers that BindParams could not match to a texture parameter.
void GLES2Pipeline::BindSamplersByName() {
    std::vector<const SamplerUniform *> unbound;
    for (const SamplerUniform &sampler : samplerUniforms_) {
        if (std::ranges::count(samplers_, sampler.location, &Sampler::location)) continue;
        if (const auto unit = FindUnitInName(sampler.name))
            BindSampler(sampler, *unit);
        else
            unbound.push_back(&sampler);
    }
    for (const SamplerUniform *sampler : unbound) {
        device_.GetMissingInputs().LogUnboundSampler(*this, sampler->name);
        uint32_t unit = 0;
        while (std::ranges::count(samplers_, unit, &Sampler::unit)) ++unit;
        BindSampler(*sampler, unit, true);
    }
}

void GLES2Pipeline::BindSampler(const SamplerUniform &sampler, uint32_t unit, bool isUnbound) {
    const auto &[name, location, type] = sampler;
    samplers_.push_back({name, location, unit, type->target, type->compares, isUnbound});
    areUnitsSet_ = false;
}

void GLES2Pipeline::ExportParams(fx::Effect *effect) {
    for (Uniform &uniform : uniforms_) {
        const UniformType &type = *uniform.type;
        auto param = std::make_shared<fx::Param>(uniform.name);
        if (!param->SetType(type.paramType, type.dimension1, uint64_t(type.dimension2) * uniform.count)) continue;
        uniform.isConverted = MustConvert(*param, type);
        uniform.param = effect->AddParam(std::move(param));
    }
    samplers_.clear();
    BindSamplersByName();
}

void GLES2Pipeline::CommitParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures) {
    for (uint32_t index = 0; index < uniforms_.size(); ++index) CommitUniform(index, params);
    device_.SetTextures(params, samplerTextures);
}

void GLES2Pipeline::CommitChangedParams(const fx::ParamVector &params, const fx::SamplerTextures &,
                                        std::span<const uint32_t> numbers) {
    for (const uint32_t number : numbers)
        if (number < uniformsByParam_.size() && uniformsByParam_[number] >= 0)
            CommitUniform(uint32_t(uniformsByParam_[number]), params);
}

inline void GLES2Pipeline::CommitUniform(uint32_t index, const fx::ParamVector &params) {
    Uniform &uniform = uniforms_[index];
    if (!uniform.param) return;
    const fx::Param &param = *params[uniform.param - 1];
    const void *value = uniform.isConverted ? Convert(param, uniform) : param.GetData().get();
    const uint32_t size = uniform.isConverted ? uniform.size : std::min(param.GetSize(), uniform.size);
    uint8_t *shadow = shadow_.data() + uniform.offset;
    if (!size || (!Replace(shadow, value, size) && uniform.known)) return;
    if (!uniform.known) uniform.known = true; // avoid the write: the render thread reads the rest of this cache line
    SendUniform(index);
}

const void *GLES2Pipeline::Convert(const fx::Param &param, const Uniform &uniform) {
    const uint32_t from = param.GetDimension1(), to = uniform.type->dimension1;
    const uint32_t rows = std::min(param.GetDimension2(), uniform.type->dimension2 * uniform.count);
    converted_.assign(uniform.size / sizeof(int32_t), 0);
    for (uint32_t row = 0; row < rows; ++row)
        for (uint32_t column = 0; column < std::min(from, to); ++column)
            converted_[row * to + column] = ToConstant(GetNumber(param, row * from + column), uniform.type->paramType);
    return converted_.data();
}

void GLES2Pipeline::SendUniform(uint32_t index) {
    const Uniform &uniform = uniforms_[index];
    UseProgram(program_);
    uniform.type->send(uniform.location, GLsizei(uniform.count), shadow_.data() + uniform.offset);
}

// Sets the sampler units here, in the context that draws, because it might not see changes made in another one.
void GLES2Pipeline::Use() {
    UseProgram(program_);
    if (areUnitsSet_) return;
    for (const Sampler &sampler : samplers_) glUniform1i(sampler.location, GLint(sampler.unit));
    areUnitsSet_ = true;
}

} // namespace kivo::device
