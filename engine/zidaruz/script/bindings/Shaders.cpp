/*
 * Lets scripts create and configure shaders, reach the shader cache and set uniforms. Each class
 * has a constant table whose rows pair a script name with one or more C++ functions, and
 * BindShaders hands the tables to BindClass. Most calls need no more than the row, but the uniform
 * setters take a detour through SetByName, which passes the value on and then looks the name up to
 * warn the script's author. No state is kept here.
 */
#include "engine/script/Mistakes.h"
#include "engine/zidaruz/script/Class.h"
#include "uikit/shader/GLProgramCache.h"
#include "uikit/shader/GLProgramState.h"
#include "uikit/texture/Texture2D.h"

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

// Pick chooses an overload by its parameter types, because a plain & on setUniformsForBuiltins
// would be ambiguous. One row can list several forms under the same name. Defaults fills the last
// parameters that a script leaves out: addDefine("NAME") runs as addDefine("NAME", "1").
constexpr Methods<GLProgram> kProgram = {
    Static<"createWithByteArrays", &GLProgram::createWithByteArrays>,
    Static<"createWithFilenames", &GLProgram::createWithFilenames>,
    Static<"getShaderLanguage", &GLProgram::getShaderLanguage>,
    Method<"initWithByteArrays", &GLProgram::initWithByteArrays>,
    Method<"initWithFilenames", &GLProgram::initWithFilenames>,
    Method<"addDefine", Defaults<&GLProgram::addDefine, Literal("1")>>,
    Method<"setExtraDefinition", &GLProgram::setExtraDefinition>,
    Method<"reset", &GLProgram::reset>,
    Method<"updateUniforms", &GLProgram::updateUniforms>,
    Method<"usesModelViewMatrix", &GLProgram::usesModelViewMatrix>,
    Method<"use", &GLProgram::use>,
    Method<"setUniformsForBuiltins", Pick<>(&GLProgram::setUniformsForBuiltins),
           Pick<const Mat4 &>(&GLProgram::setUniformsForBuiltins)>,
    Method<"setSeparateAlphaProgram", &GLProgram::setSeparateAlphaProgram>,
    Method<"getSeparateAlphaProgram", &GLProgram::getSeparateAlphaProgram>,
    Method<"setTextureUseOnlyAlpha", &GLProgram::setTextureUseOnlyAlpha>,
    Method<"isTextureUseOnlyAlpha", &GLProgram::isTextureUseOnlyAlpha>,
};

constexpr Methods<GLProgramCache> kCache = {
    Static<"getInstance", &GLProgramCache::getInstance>,
    Static<"destroyInstance", &GLProgramCache::destroyInstance>,
    Method<"addGLProgram", &GLProgramCache::addGLProgram>,
    Method<"getGLProgram", &GLProgramCache::getGLProgram>,
    Method<"loadDefaultGLPrograms", &GLProgramCache::loadDefaultGLPrograms>,
    Method<"reloadDefaultGLPrograms", &GLProgramCache::reloadDefaultGLPrograms>,
};

// Scripts can only use the names of uniforms.
template <class Argument, void (GLProgramState::*set)(UniformKey, Argument)>
void SetByName(GLProgramState &self, const std::string &name, Argument value) {
    (self.*set)(name, value); // first, because this creates the uniform of a texture
    // By now the value has been passed on, so this check cannot hold it back. It only tells the
    // author which name was not found.
    if (!self.getUniformLocation(name)) python::WarnAuthor("the shader has no uniform %s", name.c_str());
}

// The first argument of SetByName has to repeat the exact parameter type of the setter, such as
// const Vec2 & rather than Vec2, since that type is part of the member pointer. A setter that is
// added without SetByName would expect a UniformKey and skip the warning.
constexpr Methods<GLProgramState> kState = {
    Static<"create", &GLProgramState::create>,
    Static<"getOrCreateWithGLProgram", &GLProgramState::getOrCreateWithGLProgram>,
    Static<"getOrCreateWithGLProgramName", &GLProgramState::getOrCreateWithGLProgramName>,
    Method<"getGLProgram", &GLProgramState::getGLProgram>,
    Method<"setGLProgram", &GLProgramState::setGLProgram>,
    Method<"getSeparateAlphaProgramState", &GLProgramState::getSeparateAlphaProgramState>,
    Method<"getUniformCount", &GLProgramState::getUniformCount>,
    Method<"setUniformFloat", SetByName<float, &GLProgramState::setUniformFloat>>,
    Method<"setUniformInt", SetByName<int, &GLProgramState::setUniformInt>>,
    Method<"setUniformVec2", SetByName<const Vec2 &, &GLProgramState::setUniformVec2>>,
    Method<"setUniformVec3", SetByName<const Vec3 &, &GLProgramState::setUniformVec3>>,
    Method<"setUniformVec4", SetByName<const Vec4 &, &GLProgramState::setUniformVec4>>,
    Method<"setUniformMat4", SetByName<const Mat4 &, &GLProgramState::setUniformMat4>>,
    Method<"setUniformTexture", SetByName<Texture2D *, &GLProgramState::setUniformTexture>>,
};

} // namespace

void BindShaders() {
    BindClass<GLProgram, Ref>(kCore, "GLProgram", kProgram);
    BindClass<GLProgramCache, Ref>(kCore, "GLProgramCache", kCache);
    BindClass<GLProgramState, Ref>(kCore, "GLProgramState", kState);
    BindEnum<hal::HighLevelLanguage>();
}

} // namespace kivo::zidaruz
