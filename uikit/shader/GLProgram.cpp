#include "uikit/shader/GLProgram.h"

#include "engine/common/ShaderTime.h"
#include "uikit/base/Director.h"
#include "uikit/base/Log.h"
#include "uikit/base/StringUtils.h"
#include "uikit/hal/Renderer.h"

#include <random>

namespace cocos2d {

using kivo::common::ToShaderTime;

namespace {

// In the order of GLProgram::BuiltIn.
constexpr std::string_view kBuiltInNames[] = {"CC_PMatrix",  "CC_MVMatrix", "CC_MVPMatrix", "CC_Time",
                                              "CC_SinTime",  "CC_CosTime",  "CC_Random01",  "CC_Texture0",
                                              "CC_Texture1", "CC_Texture2", "CC_Texture3"};

uint32_t g_shadersNamed = 0;

float getRandom01() {
    constexpr uint32_t kLargest = 32767;
    static std::minstd_rand generator;
    return float(generator() % (kLargest + 1)) / kLargest;
}

bool setText(hal::Shader &shader, const char *stage, const char *extension, const char *text) {
    shader.setName(StringUtils::format("zidaruz-%d.%s", int(g_shadersNamed++), extension));
    if (shader.setSource(text)) return true;
    logWithLevel(kLogDetail, "cocos2d: ERROR: Failed to compile %s shader", stage);
    return false;
}

bool loadFile(hal::Shader &shader, const char *stage, const std::string &filename) {
    if (shader.loadFromFile(filename)) return true;
    logWithLevel(kLogError, "cocos2d: ERROR: Failed to compile %s shader: %s", stage, filename.c_str());
    return false;
}

template <class Init>
GLProgram *createWith(Init init) {
    const RefPtr program = makeRef<GLProgram>();
    if (!init(*program)) return nullptr;
    program->updateUniforms();
    if (!program->isCompiled()) return nullptr;
    program->retain();
    program->autorelease();
    return program;
}

} // namespace

GLProgram *GLProgram::createWithByteArrays(const char *vShaderByteArray, const char *fShaderByteArray) {
    return createWith([&](GLProgram &made) { return made.initWithByteArrays(vShaderByteArray, fShaderByteArray); });
}

GLProgram *GLProgram::createWithFilenames(const std::string &vShaderFilename, const std::string &fShaderFilename) {
    return createWith([&](GLProgram &made) { return made.initWithFilenames(vShaderFilename, fShaderFilename); });
}

hal::HighLevelLanguage GLProgram::getShaderLanguage() { return hal::g_currentRenderer->getShaderLanguage(); }

GLProgram::GLProgram()
    : _vertexShader(hal::g_currentRenderer->createShader(hal::ShaderStage::VERTEX)),
      _fragmentShader(hal::g_currentRenderer->createShader(hal::ShaderStage::PIXEL)) {}

GLProgram::~GLProgram() {
    logWithLevel(kLogNotice, "%s %d deallocing GLProgram: %p", "cocos2d::GLProgram::~GLProgram", 165,
                 static_cast<void *>(this));
}

// --- The sources

bool GLProgram::initWithByteArrays(const char *vShaderByteArray, const char *fShaderByteArray) {
    if (!vShaderByteArray || !fShaderByteArray) return false;
    _stale = true;
    return setText(*_vertexShader, "vertex", "vs", vShaderByteArray) &&
           setText(*_fragmentShader, "fragment", "ps", fShaderByteArray);
}

bool GLProgram::initWithFilenames(const std::string &vShaderFilename, const std::string &fShaderFilename) {
    if (!loadFile(*_vertexShader, "vertex", vShaderFilename)) return false;
    _stale = true;
    return loadFile(*_fragmentShader, "fragment", fShaderFilename);
}

void GLProgram::addDefine(const std::string &name, const std::string &value) {
    _vertexShader->setDefine(name, value);
    _fragmentShader->setDefine(name, value);
    _stale |= _uniformsVersion != 0; // before that, there may be no sources
}

void GLProgram::updateUniforms() {
    static_assert(std::size(kBuiltInNames) == kBuiltInCount);
    _stale = false;
    ++_uniformsVersion;
    _userUniforms.clear();
    _builtInUniforms = {};
    std::vector<hal::Uniform> uniforms;
    _compiled = hal::g_currentRenderer->queryShaderConstantInfo(_vertexShader, _fragmentShader, &uniforms);
    for (hal::Uniform &uniform : uniforms) {
        if (const auto name = std::ranges::find(kBuiltInNames, uniform.name); name != std::end(kBuiltInNames)) {
            _builtInUniforms[size_t(name - kBuiltInNames)] = uniform;
            continue;
        }
        uniform.name = uniform.name.substr(0, uniform.name.rfind('['));
        std::erase_if(_userUniforms, [&](const hal::Uniform &earlier) { return earlier.name == uniform.name; });
        _userUniforms.push_back(uniform);
    }
    for (int stage = 0; kTexture0 + stage < kBuiltInCount; ++stage)
        setUniform(&_builtInUniforms[size_t(kTexture0 + stage)], stage);
}

// --- The uniforms

const hal::Uniform *GLProgram::getUniform(std::string_view name) const {
    static const hal::Uniform none;
    const auto found = std::ranges::find(_userUniforms, name, &hal::Uniform::name);
    if (found != _userUniforms.end()) return &*found;
    logWithLevel(kLogDetail, "cocos2d: ERROR: shader uniform %s not found", std::string(name).c_str());
    return &none;
}

bool GLProgram::usesModelViewMatrix() const { return has(kMV) || has(kMVP); }

void GLProgram::setUniformBytes(const hal::Uniform *uniform, const void *data, size_t size) {
    hal::g_currentRenderer->setShaderConstant(_vertexShader, _fragmentShader, uniform, data, size);
}

// --- Drawing

void GLProgram::use() {
    updateUniformsIfStale();
    _vertexShader->use();
    _fragmentShader->use();
}

void GLProgram::setUniformsForBuiltins() {
    setUniformsForBuiltins(Director::getInstance()->getMatrix(MATRIX_STACK_TYPE::MATRIX_STACK_MODELVIEW));
}

void GLProgram::setUniformsForBuiltins(const Mat4 &modelView) {
    Mat4 projection = Director::getInstance()->getMatrix(MATRIX_STACK_TYPE::MATRIX_STACK_PROJECTION);
    if (const auto [x, y] = hal::g_currentRenderer->getPixelShift(); x != 0)
        for (int column = 0; column < 16; column += 4) {
            projection.m[column] += x * projection.m[column + 3];
            projection.m[column + 1] += y * projection.m[column + 3];
        }
    if (has(kP)) setUniform(&_builtInUniforms[kP], projection);
    if (has(kMV)) setUniform(&_builtInUniforms[kMV], modelView);
    if (has(kMVP)) setUniform(&_builtInUniforms[kMVP], projection * modelView);
    if (has(kTime) || has(kSinTime) || has(kCosTime)) setTimeUniforms();
    if (has(kRandom))
        setUniform(&_builtInUniforms[kRandom], Vec4{getRandom01(), getRandom01(), getRandom01(), getRandom01()});
}

// The time depends on the number of frames, not on the clock.
void GLProgram::setTimeUniforms() {
    const Director &director = *Director::getInstance();
    const double t = director.getShaderTime();
    const float eighth = ToShaderTime(t / 8), quarter = ToShaderTime(t / 4), half = ToShaderTime(t / 2);
    setUniform(&_builtInUniforms[kTime],
               Vec4{ToShaderTime(t / 10), ToShaderTime(t), ToShaderTime(2 * t), ToShaderTime(4 * t)});
    setUniform(&_builtInUniforms[kSinTime], Vec4{eighth, quarter, half, float(std::sin(t))});
    setUniform(&_builtInUniforms[kCosTime], Vec4{eighth, quarter, half, float(std::cos(t))});
}

void GLProgram::setSeparateAlphaProgram(GLProgram *program) {
    for (const GLProgram *link = program; link; link = link->_separateAlphaProgram)
        if (link == this) return logWithLevel(kLogError, "cocos2d: a program cannot be its own separate-alpha program");
    _separateAlphaProgram = program;
}

std::string GLProgram::getDescription() const {
    return StringUtils::format("<GLProgram = %08lX | VertexShader = %p, FragmentShader = %p>",
                               (unsigned long)uintptr_t(this), static_cast<void *>(_vertexShader.get()),
                               static_cast<void *>(_fragmentShader.get()));
}

} // namespace cocos2d
