#include "uikit/shader/GLProgramState.h"

#include "uikit/base/Log.h"
#include "uikit/shader/GLProgramCache.h"
#include "uikit/texture/Texture2D.h"

namespace cocos2d {

namespace {

// Size of a type that a state applies as bytes, or 0 for any other.
size_t getSize(hal::ConstantType type) {
    using enum hal::ConstantType;
    switch (type) {
    case FLOAT:
    case INT:
        return 4;
    case FLOAT2:
        return sizeof(Vec2);
    case FLOAT3:
        return sizeof(Vec3);
    case FLOAT4:
        return sizeof(Vec4);
    case FLOAT4X4:
        return sizeof(Mat4);
    default:
        return 0;
    }
}

bool isSampler(const UniformValue &value) { return value.uniform.type == hal::ConstantType::SAMPLER2D; }

} // namespace

GLProgramState *GLProgramState::create(GLProgram *program) {
    return program ? makeAutoreleased<GLProgramState>(*program) : nullptr;
}

GLProgramState *GLProgramState::getOrCreateWithGLProgram(GLProgram *program) {
    return GLProgramStateCache::getInstance()->getGLProgramState(program);
}

GLProgramState *GLProgramState::getOrCreateWithGLProgramName(const std::string &name) {
    GLProgram *program = GLProgramCache::getInstance()->getGLProgram(name);
    if (!program) logWithLevel(kLogWarning, "cocos2d: warning: GLProgram '%s' not found", name.c_str());
    return getOrCreateWithGLProgram(program);
}

void GLProgramState::setGLProgram(GLProgram *program) {
    if (program && program != _program) init(*program);
}

void GLProgramState::init(GLProgram &program) {
    _program = &program;
    _values.clear();
    _nextTextureUnit = 1;
    GLProgram *separateAlpha = program.getSeparateAlphaProgram();
    _separateAlphaProgramState = separateAlpha ? makeRef<GLProgramState>(*separateAlpha) : nullptr;
    bindUniforms();
}

// Takes over the program's current list of uniforms. Keeps the state's own samplers, and the values of uniforms whose
// names still exist.
void GLProgramState::bindUniforms() {
    std::vector<UniformValue> old = std::exchange(_values, {});
    for (const hal::Uniform &uniform : _program->getUserUniforms()) {
        UniformValue &value = _values.emplace_back();
        const auto same = std::ranges::find_if(old, [&](auto &other) { return other.uniform.name == uniform.name; });
        if (same != old.end()) value = std::exchange(*same, {});
        value.uniform = uniform;
    }
    std::ranges::copy_if(old, std::back_inserter(_values), isSampler);
    _uniformsVersion = _program->getUniformsVersion();
    ++_changeCount;
}

// --- Lookup

UniformValue *GLProgramState::find(UniformKey key) {
    updateUniformsAndAttributes();
    if (!key.byName)
        return key.location > 0 && size_t(key.location) <= _values.size() ? &_values[size_t(key.location) - 1]
                                                                          : nullptr;
    const auto found = std::ranges::find_if(_values, [&](auto &value) { return value.uniform.name == key.name; });
    return found == _values.end() ? nullptr : &*found;
}

UniformValue *GLProgramState::findToSet(UniformKey key) {
    UniformValue *value = find(key);
    if (value)
        ++_changeCount;
    else if (key.byName)
        logWithLevel(kLogDetail, "cocos2d: warning: hal::Uniform not found: %s", std::string(key.name).c_str());
    else
        logWithLevel(kLogDetail, "cocos2d: warning: hal::Uniform at location not found: %i", key.location);
    return value;
}

// Returns the separate-alpha state if it needs the value, too. It has other locations, so `key` is changed to the name.
GLProgramState *GLProgramState::findAlphaState(UniformKey &key) {
    if (const UniformValue *value = key.byName ? nullptr : find(key)) key = value->uniform.name;
    return key.byName ? _separateAlphaProgramState : nullptr;
}

int GLProgramState::getUniformCount() {
    updateUniformsAndAttributes();
    return int(_values.size());
}

int GLProgramState::getUniformLocation(const std::string &name) {
    const UniformValue *value = find(name);
    return value ? int(value - _values.data()) + 1 : 0;
}

// --- Setting

void GLProgramState::setBytes(UniformKey key, const void *data, size_t size) {
    if (GLProgramState *other = findAlphaState(key)) other->setBytes(key, data, size);
    UniformValue *value = findToSet(key);
    if (!value) return;
    value->bytes = {};
    std::memcpy(value->bytes.data(), data, size);
    value->callback = nullptr;
}

void GLProgramState::setUniformCallback(UniformKey key, const UniformValue::Callback &callback) {
    if (GLProgramState *other = findAlphaState(key)) other->setUniformCallback(key, callback);
    if (UniformValue *value = findToSet(key)) value->callback = callback;
}

void GLProgramState::setUniformTexture(UniformKey key, Texture2D *texture) {
    setUniformTexture(key, texture ? texture->getHalTexture() : nullptr);
}

void GLProgramState::setUniformTexture(UniformKey key, const std::shared_ptr<hal::Texture2D> &texture) {
    if (GLProgramState *other = findAlphaState(key)) other->setUniformTexture(key, texture);
    // Programs do not list samplers, so the state adds its own record.
    if (!key.name.empty() && key.name.back() >= '0' && key.name.back() <= '9' && !find(key)) {
        const int unit = key.name.back() - '0';
        _values.push_back({{std::string(key.name), 1, hal::ConstantType::SAMPLER2D, unit}});
        _boundTextureUnits[std::string(key.name)] = unit;
    }
    UniformValue *value = findToSet(key);
    if (!value) return;
    const auto [bound, isNew] = _boundTextureUnits.try_emplace(value->uniform.name, _nextTextureUnit);
    _nextTextureUnit += isNew;
    value->textureUnit = bound->second;
    value->texture = texture;
    value->callback = nullptr;
}

bool GLProgramState::getUniformValueData(int location, std::span<uint8_t, sizeof(Mat4)> buffer, int *size) {
    const UniformValue *value = find(location);
    if (!value || value->callback) return false;
    if (isSampler(*value)) {
        const auto address = uint64_t(uintptr_t(value->texture.get()));
        std::memcpy(buffer.data(), &value->textureUnit, sizeof(int));
        std::memcpy(buffer.data() + sizeof(int), &address, sizeof address);
        *size = sizeof(int) + sizeof address;
        return true;
    }
    *size = int(getSize(value->uniform.type));
    std::copy_n(value->bytes.begin(), *size, buffer.begin());
    return *size != 0;
}

// --- Drawing

void GLProgramState::applyGLProgram(const Mat4 &modelView) {
    updateUniformsAndAttributes();
    _program->use();
    _program->setUniformsForBuiltins(modelView);
}

void GLProgramState::applyUniforms() {
    for (const UniformValue &value : _values) {
        if (value.callback)
            value.callback(_program, &value.uniform);
        else if (const size_t size = getSize(value.uniform.type))
            _program->setUniformBytes(&value.uniform, value.bytes.data(), size);
        else if (isSampler(value) && value.texture)
            value.texture->bind(value.textureUnit);
    }
}

// --- The shared states

GLProgramStateCache *GLProgramStateCache::getInstance() {
    static GLProgramStateCache *const cache = new GLProgramStateCache;
    return cache;
}

GLProgramState *GLProgramStateCache::getGLProgramState(GLProgram *program) {
    if (!program) return nullptr;
    RefPtr<GLProgramState> &state = _states[program->getObjectId()];
    // The shared state may have been given another program.
    if (!state || state->getGLProgram() != program) state = makeRef<GLProgramState>(*program);
    return state;
}

} // namespace cocos2d
