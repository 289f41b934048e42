#include "tests/support/uikit/KitTest.h"
#include "uikit/render/QuadCommand.h"
#include "uikit/shader/GLProgramCache.h"
#include "uikit/shader/GLProgramState.h"
#include "uikit/texture/Texture2D.h"

namespace cocos2d {
namespace {

using testing::ElementsAre;

struct ProgramTest : KitTest {
    static GLProgramState *stateOf(const char *uniforms) {
        return GLProgramState::create(GLProgram::createWithByteArrays("", uniforms));
    }
    static Texture2D *newTexture() {
        auto *texture = makeAutoreleased<Texture2D>();
        texture->initWithData(nullptr, 0, Texture2D::PixelFormat::A8, 2, 2);
        return texture;
    }
    static uint32_t materialOf(GLProgramState *state, Texture2D *texture = nullptr, BlendFunc blend = {}) {
        QuadCommand command;
        command.init(0, texture, state, blend, nullptr, 0, {});
        return command.getMaterialID();
    }
    const std::map<std::string, std::vector<float>> &apply(GLProgramState *state, const Mat4 &modelView = {}) {
        state->apply(modelView);
        return renderer.state.vertexShader->constants;
    }
    bool isBound(int stage, const Texture2D *texture) const {
        return renderer.state.textures[size_t(stage)] == (texture ? texture->getHalTexture() : nullptr);
    }
};

TEST_F(ProgramTest, RefusesMissingShadersAndNumbersUnnamedOnes) {
    auto nextNames = [&] {
        GLProgram::createWithByteArrays("", "")->use();
        return std::pair(renderer.state.vertexShader->name, renderer.state.pixelShader->name);
    };
    const int first = std::stoi(nextNames().first.substr(std::strlen("zidaruz-")));
    EXPECT_FALSE(GLProgram::createWithByteArrays(nullptr, ""));
    EXPECT_EQ(nextNames(), std::pair("zidaruz-" + std::to_string(first + 2) + ".vs",
                                     "zidaruz-" + std::to_string(first + 3) + ".ps"));

    renderer.shaderFiles = {{"a.vs", ""}};
    EXPECT_FALSE(GLProgram::createWithFilenames("b.vs", "b.ps") || GLProgram::createWithFilenames("a.vs", "a.ps"));
    EXPECT_EQ(logged("Failed to compile vertex shader: b.vs") + logged("Failed to compile fragment shader: a.ps"), 2);
    EXPECT_EQ(logged("b.ps"), 0);
}

TEST_F(ProgramTest, ShadersThatDoNotCompileCreateNoProgram) {
    renderer.shaderFiles = {{"good", ""}, {"bad", "#error"}};
    EXPECT_TRUE(GLProgram::createWithFilenames("good", "good"));
    EXPECT_FALSE(GLProgram::createWithFilenames("good", "bad"));
    EXPECT_FALSE(GLProgram::createWithByteArrays("#error", ""));
}

TEST_F(ProgramTest, SetsBuiltInUniforms) {
    GLProgramState *state = stateOf("uniform mat4 CC_MVPMatrix; uniform mat4 CC_MVMatrix; uniform vec4 CC_SinTime;"
                                    "uniform vec4 CC_Random01; uniform int CC_Texture2; uniform mat4 CC_NormalMatrix;"
                                    "uniform vec2 points[0];");
    GLProgram &program = *state->getGLProgram();
    EXPECT_TRUE(program.usesModelViewMatrix());
    EXPECT_EQ(program.getUserUniforms().size(), 2u);
    EXPECT_TRUE(program.getUniform("points")->location && !program.getUniform("points[0]")->location);
    EXPECT_EQ(logged("shader uniform points[0] not found"), 1);

    Director &director = *Director::getInstance();
    director.setProjection(Director::Projection::_2D);
    director.setAnimationInterval(0.5);
    for (int frame = 0; frame < 4; ++frame) director.doRender();
    const auto &values = apply(state, Mat4::createTranslation(480, 0, 0));
    EXPECT_EQ(values.at("CC_MVMatrix")[12], 480);
    EXPECT_FLOAT_EQ(values.at("CC_MVPMatrix")[12], 0.5f);
    EXPECT_THAT(values.at("CC_SinTime"), ElementsAre(0.25f, 0.5f, 1, std::sin(2.f)));
    EXPECT_THAT(values.at("CC_Texture2"), ElementsAre(2));
    const std::vector<float> random = values.at("CC_Random01");
    EXPECT_THAT(random, testing::Each(testing::AllOf(testing::Ge(0), testing::Le(1))));
    EXPECT_NE(apply(state).at("CC_Random01"), random);
}

TEST_F(ProgramTest, ShaderTimeIsPreciseAfterManyDays) {
    GLProgramState *state = stateOf("uniform vec4 CC_Time;");
    Director &director = *Director::getInstance();
    for (const double start : {7100 - 1 / 120., 30. * 86400}) {
        director.setAnimationInterval(start - director.getShaderTime());
        director.doRender();
        director.setAnimationInterval(1 / 60.);
        const std::vector<float> before = apply(state).at("CC_Time");
        director.doRender();
        const std::vector<float> &after = apply(state).at("CC_Time");
        for (const auto &[i, speed] : {std::pair(0u, 0.1), {1u, 1.}, {2u, 2.}, {3u, 4.}}) {
            const double due = before[i] + speed / 60;
            EXPECT_NEAR(std::remainder(after[i] - due, 1), 0, 0.002) << start << " s, " << i;
            EXPECT_NEAR(std::sin(after[i]), std::sin(due), 0.002) << start << " s, " << i;
        }
    }
}

TEST_F(ProgramTest, TheCacheCreatesProgramsOnDemand) {
    GLProgramCache &cache = *GLProgramCache::getInstance();
    const RefPtr first = cache.getGLProgram("ShaderPositionTexture");
    EXPECT_TRUE(first->isCompiled());
    EXPECT_EQ(cache.getGLProgram("ShaderPositionTexture"), first);
    cache.loadDefaultGLPrograms();
    EXPECT_NE(cache.getGLProgram("ShaderPositionTexture"), first);
    const struct {
        std::string key, alphaKey;
        bool onlyAlpha, noMV;
    } cases[] = {
        {"ShaderPositionTextureColor", "ShaderPositionTextureColor_SeparateAlpha", false, false},
        {"ShaderPositionTextureColor_noMVP", "ShaderPositionTextureColor_noMVP_SeparateAlpha", false, false},
        {"ShaderLabelNormal_NoMV", "ShaderLabelNormal_SeparateAlpha_NoMV", true, true},
        {"ShaderLabelOutline_NoMV", "ShaderLabelOutline_SeparateAlpha_NoMV", false, true},
        {"ShaderLabelDFNormal", "ShaderLabelDFNormal_SeparateAlpha", false, false},
        {"ShaderLabelDFGlow", "ShaderLabelDFGlow_SeparateAlpha", true, false},
    };
    for (const auto &[key, alphaKey, onlyAlpha, noMV] : cases) {
        GLProgram *variant = cache.getGLProgram(key)->getSeparateAlphaProgram();
        ASSERT_TRUE(variant && !variant->isCompiled()) << key;
        EXPECT_EQ(variant, cache.getGLProgram(alphaKey)) << key;
        variant->use();
        auto defines = renderer.state.pixelShader->defines;
        EXPECT_EQ(std::tuple(variant->isTextureUseOnlyAlpha(), defines["USE_NO_MV"], defines["USE_SEPARATE_ALPHA"]),
                  std::tuple(onlyAlpha, noMV, true))
            << key;
    }
    EXPECT_FALSE(cache.getGLProgram("ShaderPositionTextureColorAlphaTest")->getSeparateAlphaProgram());
    EXPECT_FALSE(GLProgramState::getOrCreateWithGLProgramName("Shader3DPosition"));
    EXPECT_EQ(logged("GLProgram 'Shader3DPosition' not found"), 1);
    GLProgramCache::destroyInstance();
    EXPECT_EQ(logged("deallocing GLProgram: "), 2 * int(std::size(cases)) + 2);
}

TEST_F(ProgramTest, AReloadRepairsProgramsWithoutFiles) {
    renderer.hasKitShaders = false;
    GLProgramCache &cache = *GLProgramCache::getInstance();
    GLProgramState *state = GLProgramState::getOrCreateWithGLProgramName("ShaderPosition_uColor");
    EXPECT_EQ(state->getUniformCount(), 0);
    EXPECT_TRUE(cache.getGLProgram("ShaderPositionTextureColorGray_noMVP"));
    EXPECT_EQ(logged("Failed to compile vertex shader: common/shader/zidaruz/"), 2);

    renderer.hasKitShaders = true;
    cache.addGLProgram(GLProgram::createWithByteArrays("", ""), "Shader3DSkinPositionNormalTexture");
    cache.reloadDefaultGLPrograms();
    EXPECT_EQ(state->getUniformCount(), 1);
    EXPECT_EQ(cache.getGLProgram("ShaderPositionTextureColorGray_noMVP")->getUniformsVersion(), 0u);
    EXPECT_EQ(logged("loadDefaultGLProgram:510, error shader type"), 1);
}

TEST_F(ProgramTest, AStateSetsAllItsValues) {
    GLProgramState *state = stateOf("uniform vec4 v; uniform int n; uniform float unset; uniform mat3 odd;");
    state->setUniformVec4("v", {1, 2, 3, 4});
    state->setUniformFloat("v", 9);
    state->setUniformInt(state->getUniformLocation("n"), 7);
    state->setUniformFloat("odd", 1);
    state->setUniformFloat("absent", 1);
    state->setUniformVec2(99, {});
    EXPECT_EQ(apply(state),
              (std::map<std::string, std::vector<float>>{{"v", {9, 0, 0, 0}}, {"n", {7}}, {"unset", {0}}}));
    EXPECT_EQ(logged("hal::Uniform not found: absent") + logged("hal::Uniform at location not found: 99"), 2);
}

TEST_F(ProgramTest, ValuesSurviveARecompilation) {
    GLProgramState *state = stateOf("uniform float gone; uniform float kept;");
    Texture2D *texture = newTexture();
    state->setUniformFloat("kept", 5);
    state->setUniformTexture("mask2", texture);
    GLProgram &program = *state->getGLProgram();
    program.initWithByteArrays("", "uniform float kept; uniform float fresh;");
    state->setUniformFloat("fresh", 6);
    program.updateUniforms();
    EXPECT_EQ(apply(state), (std::map<std::string, std::vector<float>>{{"kept", {5}}, {"fresh", {6}}}));
    EXPECT_TRUE(isBound(2, texture));

    const uint32_t version = program.getUniformsVersion();
    program.addDefine("A"); // this discards the compiled shaders
    program.use();
    EXPECT_NE(program.getUniformsVersion(), version);
}

TEST_F(ProgramTest, TheLastDigitOfASamplerIsItsStage) {
    GLProgramState *first = stateOf(""), *second = GLProgramState::create(first->getGLProgram());
    first->setUniformTexture("mask3", newTexture());
    second->setUniformTexture("mask3", newTexture());
    second->setUniformTexture("mask", newTexture());
    EXPECT_EQ(logged("hal::Uniform not found: mask"), 1);
    const RefPtr held(second);
    tick(0); // deletes the texture object; its pixels stay on the device
    apply(second);
    EXPECT_TRUE(renderer.state.textures[3] && !renderer.state.textures[1]);
}

TEST_F(ProgramTest, EqualMaterialsHaveTheSameId) {
    GLProgramState *a = stateOf("uniform vec2 v;"), *b = GLProgramState::create(a->getGLProgram());
    Texture2D *texture = newTexture();
    EXPECT_EQ(materialOf(a, texture), materialOf(b, texture));
    const std::set ids{0u, materialOf(a, texture), materialOf(a, newTexture()),
                       materialOf(a, texture, BlendFunc::ADDITIVE), materialOf(stateOf("uniform vec2 v;"), texture)};
    EXPECT_EQ(ids.size(), 5u);

    QuadCommand command;
    command.init(0, texture, a, {}, nullptr, 0, {});
    a->setUniformVec2("v", {0, 1});
    command.init(0, texture, a, {}, nullptr, 0, {});
    EXPECT_NE(command.getMaterialID(), materialOf(b, texture));
    b->setUniformVec2("v", {0, 1});
    EXPECT_EQ(command.getMaterialID(), materialOf(b, texture));

    b->setUniformCallback("v", [](GLProgram *program, const hal::Uniform *v) { program->setUniform(v, Vec2{7, 8}); });
    EXPECT_EQ(materialOf(b), 0u);
    EXPECT_THAT(apply(b).at("v"), ElementsAre(7, 8));
}

TEST_F(ProgramTest, SeparateAlphaTexturesUseTheirOwnProgram) {
    Texture2D *colors = newTexture(), *alpha = newTexture();
    colors->setSeparateAlphaTexture(alpha);
    auto draw = [&](const char *key) {
        renderer.state.textures = {};
        GLProgramState *state = GLProgramState::getOrCreateWithGLProgramName(key);
        state->setUniformFloat(1, 0.5f);
        QuadCommand command;
        command.init(0, colors, state, {}, nullptr, 0, {});
        command.useMaterial();
        return renderer.state.pixelShader->defines.contains("USE_SEPARATE_ALPHA");
    };
    EXPECT_TRUE(draw("ShaderLabelOutline") && isBound(0, colors) && isBound(1, alpha));
    EXPECT_TRUE(draw("ShaderLabelNormal") && isBound(0, alpha) && isBound(1, nullptr));
    EXPECT_THAT(renderer.state.vertexShader->constants["u_textColor"], ElementsAre(0.5f, 0, 0, 0));
    EXPECT_TRUE(!draw("ShaderPositionTextureColorAlphaTest") && isBound(0, colors) && isBound(1, alpha));

    GLProgram *program = GLProgramCache::getInstance()->getGLProgram("ShaderLabelNormal");
    program->getSeparateAlphaProgram()->setSeparateAlphaProgram(program);
    EXPECT_FALSE(program->getSeparateAlphaProgram()->getSeparateAlphaProgram());
}

} // namespace
} // namespace cocos2d
