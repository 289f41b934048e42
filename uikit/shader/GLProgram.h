#pragma once

#include "uikit/base/Mat4.h"
#include "uikit/base/Ref.h"
#include "uikit/base/RefPtr.h"
#include "uikit/hal/Shader.h"

#include <array>
#include <memory>
#include <span>
#include <vector>

namespace cocos2d {

// A vertex and a fragment shader that are used together, and their uniforms. The UI itself sets CC_PMatrix,
// CC_MVMatrix, CC_MVPMatrix, CC_Time, CC_SinTime, CC_CosTime, CC_Random01 and CC_Texture0 to CC_Texture3. The values of
// all others come from a GLProgramState. The render interface must exist. Main thread only.
class GLProgram : public Ref {
public:
    // The keys of the program cache. Quad commands pass their quads in world space, so they need programs that do not
    // apply a model-view matrix.
    static constexpr char SHADER_NAME_POSITION_TEXTURE_COLOR[] = "ShaderPositionTextureColor";
    static constexpr char SHADER_NAME_POSITION_TEXTURE_COLOR_NO_MVP[] = "ShaderPositionTextureColor_noMVP";
    static constexpr char SHADER_NAME_POSITION_GRAYSCALE[] = "ShaderPositionTextureColorGray_noMVP";
    static constexpr char SHADER_NAME_POSITION_TEXTURE_ALPHA_TEST[] = "ShaderPositionTextureColorAlphaTest";
    static constexpr char SHADER_NAME_POSITION_TEXTURE_ALPHA_TEST_NO_MV[] = "ShaderPositionTextureColorAlphaTest_NoMV";
    static constexpr char SHADER_NAME_POSITION_COLOR[] = "ShaderPositionColor";
    static constexpr char SHADER_NAME_POSITION_COLOR_TEXASPOINTSIZE[] = "ShaderPositionColorTexAsPointsize";
    static constexpr char SHADER_NAME_POSITION_COLOR_NO_MVP[] = "ShaderPositionColor_noMVP";
    static constexpr char SHADER_NAME_POSITION_TEXTURE[] = "ShaderPositionTexture";
    static constexpr char SHADER_NAME_POSITION_TEXTURE_U_COLOR[] = "ShaderPositionTexture_uColor";
    static constexpr char SHADER_NAME_POSITION_TEXTURE_A8_COLOR[] = "ShaderPositionTextureA8Color";
    static constexpr char SHADER_NAME_POSITION_U_COLOR[] = "ShaderPosition_uColor";
    static constexpr char SHADER_NAME_POSITION_LENGTH_TEXTURE_COLOR[] = "ShaderPositionLengthTextureColor";
    static constexpr char SHADER_NAME_LABEL_DISTANCEFIELD_NORMAL[] = "ShaderLabelDFNormal";
    static constexpr char SHADER_NAME_LABEL_DISTANCEFIELD_GLOW[] = "ShaderLabelDFGlow";
    static constexpr char SHADER_NAME_LABEL_NORMAL[] = "ShaderLabelNormal";
    static constexpr char SHADER_NAME_LABEL_OUTLINE[] = "ShaderLabelOutline";
    // Suffixes for the keys of variants. If both apply, they are in this order.
    static constexpr char SUFFIX_SEPARATE_ALPHA[] = "_SeparateAlpha";
    static constexpr char SUFFIX_NO_MV[] = "_NoMV";

    // Null if a text or a file is missing, or if the pair does not compile. The engine logs the reason.
    static GLProgram *createWithByteArrays(const char *vShaderByteArray, const char *fShaderByteArray);
    static GLProgram *createWithFilenames(const std::string &vShaderFilename, const std::string &fShaderFilename);
    static hal::HighLevelLanguage getShaderLanguage();

    GLProgram();
    ~GLProgram() override;

    // --- Sources. After a change, the pair is compiled by updateUniforms(), or when it is next used

    bool initWithByteArrays(const char *vShaderByteArray, const char *fShaderByteArray);
    bool initWithFilenames(const std::string &vShaderFilename, const std::string &fShaderFilename);
    // Defines the macro as 1 if the value is "1", otherwise as 0.
    void addDefine(const std::string &name, const std::string &value = "1");
    void setExtraDefinition(const std::string &) {}
    void reset() {}
    // Compiles the pair and lists its uniforms again.
    void updateUniforms();
    void updateUniformsIfStale() {
        if (_stale) updateUniforms();
    }
    // True if the last compilation succeeded.
    bool isCompiled() const { return _compiled; }

    // --- Uniforms

    // The name of an array has no subscript. Valid until the next updateUniforms().
    std::span<const hal::Uniform> getUserUniforms() const { return _userUniforms; }
    // Changes with each updateUniforms().
    uint32_t getUniformsVersion() const { return _uniformsVersion; }
    // Never null. If the pair has no such uniform, logs this and returns a record that the setters ignore.
    const hal::Uniform *getUniform(std::string_view name) const;
    bool usesModelViewMatrix() const;

    // Reads at most `size` bytes, and writes no more than the uniform holds. Hot path.
    void setUniformBytes(const hal::Uniform *uniform, const void *data, size_t size);
    // Accepts floats or ints in any shape: a number, a Vec4, a Mat4, a std::array.
    template <class Value>
    void setUniform(const hal::Uniform *uniform, const Value &value) {
        static_assert(std::is_trivially_copyable_v<Value> && !std::is_pointer_v<Value> && alignof(Value) == 4);
        setUniformBytes(uniform, &value, sizeof value);
    }

    // --- Drawing (hot path)

    void use();
    void setUniformsForBuiltins(const Mat4 &modelView);
    // Uses the director's model-view matrix.
    void setUniformsForBuiltins();

    // The program that draws the same from a texture with a separate alpha texture. Logs an error and does nothing if
    // that program leads back to this one.
    void setSeparateAlphaProgram(GLProgram *program);
    GLProgram *getSeparateAlphaProgram() const { return _separateAlphaProgram; }
    // For a separate-alpha program. If true, it gets the alpha texture at stage 0. Otherwise it gets the colors at
    // stage 0 and the alpha at stage 1.
    void setTextureUseOnlyAlpha(bool only) { _textureUseOnlyAlpha = only; }
    bool isTextureUseOnlyAlpha() const { return _textureUseOnlyAlpha; }

    std::string getDescription() const;

private:
    enum BuiltIn { kP, kMV, kMVP, kTime, kSinTime, kCosTime, kRandom, kTexture0, kBuiltInCount = kTexture0 + 4 };

    bool has(int builtIn) const { return _builtInUniforms[size_t(builtIn)].location; }
    void setTimeUniforms();

    const std::shared_ptr<hal::Shader> _vertexShader;
    const std::shared_ptr<hal::Shader> _fragmentShader;
    bool _stale = false;
    bool _compiled = false;
    bool _textureUseOnlyAlpha = false;
    uint32_t _uniformsVersion = 0;
    std::vector<hal::Uniform> _userUniforms;
    std::array<hal::Uniform, kBuiltInCount> _builtInUniforms;
    RefPtr<GLProgram> _separateAlphaProgram;
};

} // namespace cocos2d
