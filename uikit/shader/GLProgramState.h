#pragma once

#include "uikit/shader/GLProgram.h"

#include <functional>
#include <map>

namespace cocos2d {

class Texture2D;
namespace hal {
class Texture2D;
}

// A uniform of a program state, given by its name or by the result of getUniformLocation().
struct UniformKey {
    UniformKey(const char *uniformName) : name(uniformName) {}
    UniformKey(const std::string &uniformName) : name(uniformName) {}
    UniformKey(int uniformLocation) : location(uniformLocation), byName(false) {}

    std::string_view name;
    int location = 0;
    bool byName = true;
};

// The value of one uniform in a state. Zero until it is set.
struct UniformValue {
    using Callback = std::function<void(GLProgram *, const hal::Uniform *)>;

    hal::Uniform uniform; // a copy of the program's record, or the state's own for a sampler
    std::array<uint8_t, sizeof(Mat4)> bytes{};
    std::shared_ptr<hal::Texture2D> texture;
    int textureUnit = 0;
    Callback callback; // if set, sets the uniform at every draw instead of the values above
};

// The values of a program's uniforms, which are set before a draw. They are found by name, so they survive a new
// compilation of the program. Setting a uniform that does not exist only logs a line. Main thread only.
class GLProgramState : public Ref {
public:
    // All three return null without a program. The first creates a new state. The others return a state that all
    // callers share.
    static GLProgramState *create(GLProgram *program);
    static GLProgramState *getOrCreateWithGLProgram(GLProgram *program);
    static GLProgramState *getOrCreateWithGLProgramName(const std::string &name);

    explicit GLProgramState(GLProgram &program) { init(program); }

    GLProgram *getGLProgram() const { return _program; }
    // A new program starts without values. Ignores null.
    void setGLProgram(GLProgram *program);
    // The state for the program's separate-alpha program, or null if it had none when it was set. Receives every value,
    // too.
    GLProgramState *getSeparateAlphaProgramState() const { return _separateAlphaProgramState; }

    // --- Values

    void setUniformFloat(UniformKey key, float value) { setBytes(key, &value, sizeof value); }
    void setUniformInt(UniformKey key, int value) { setBytes(key, &value, sizeof value); }
    void setUniformVec2(UniformKey key, const Vec2 &value) { setBytes(key, &value, sizeof value); }
    void setUniformVec3(UniformKey key, const Vec3 &value) { setBytes(key, &value, sizeof value); }
    void setUniformVec4(UniformKey key, const Vec4 &value) { setBytes(key, &value, sizeof value); }
    void setUniformMat4(UniformKey key, const Mat4 &value) { setBytes(key, &value, sizeof value); }
    // Quads with such a state are never drawn together with others. The callback must not change the state.
    void setUniformCallback(UniformKey key, const UniformValue::Callback &callback);
    // The last digit of a sampler's name is the stage that the texture is bound to.
    void setUniformTexture(UniformKey key, Texture2D *texture);
    void setUniformTexture(UniformKey key, const std::shared_ptr<hal::Texture2D> &texture);

    int getUniformCount();
    // From 1 to the count, and valid until the program is compiled again. 0 if there is no such uniform.
    int getUniformLocation(const std::string &name);
    // Null if there is no such uniform.
    const UniformValue *getUniformValue(UniformKey key) { return find(key); }
    // Bytes that distinguish this value from others. Returns false for a callback, and for a type that is not applied.
    bool getUniformValueData(int location, std::span<uint8_t, sizeof(Mat4)> buffer, int *size);
    // Changes with every change of a value or of the program. Hot path.
    uint32_t getChangeCount() {
        updateUniformsAndAttributes();
        return _changeCount;
    }

    // --- Drawing (hot path)

    void apply(const Mat4 &modelView) {
        applyGLProgram(modelView);
        applyUniforms();
    }
    void applyGLProgram(const Mat4 &modelView);
    void applyUniforms();

private:
    void init(GLProgram &program);
    void updateUniformsAndAttributes() {
        _program->updateUniformsIfStale();
        if (_uniformsVersion != _program->getUniformsVersion()) bindUniforms();
    }
    void bindUniforms();
    UniformValue *find(UniformKey key);
    UniformValue *findToSet(UniformKey key);
    GLProgramState *findAlphaState(UniformKey &key);
    void setBytes(UniformKey key, const void *data, size_t size);

    RefPtr<GLProgram> _program;
    RefPtr<GLProgramState> _separateAlphaProgramState;
    uint32_t _uniformsVersion = 0;
    uint32_t _changeCount = 0;
    std::vector<UniformValue> _values;
    std::map<std::string, int> _boundTextureUnits;
    int _nextTextureUnit = 1;
};

// The shared state of each program. Main thread only.
class GLProgramStateCache {
public:
    // Lives as long as the process; the director empties it when it ends.
    static GLProgramStateCache *getInstance();

    GLProgramState *getGLProgramState(GLProgram *program);
    void removeAllGLProgramState() { std::exchange(_states, {}); }

private:
    std::map<uint32_t, RefPtr<GLProgramState>> _states; // by the program's object id
};

} // namespace cocos2d
