#include "uikit/shader/GLProgramCache.h"

#include "uikit/base/Log.h"

namespace cocos2d {

namespace {

GLProgramCache *g_cache = nullptr;

const std::string kFolder = "common/shader/zidaruz/";

// The textures that the variant for a separate alpha texture reads, if there is such a variant.
enum class Alpha { NoVariant, WithColors, Alone };

struct DefaultProgram {
    const char *key;
    const char *vertexFile = nullptr;
    const char *fragmentFile = nullptr;
    Alpha alpha = Alpha::NoVariant;
    bool hasNoMV = false; // also has a variant for quads in world space
};

// The index is the type.
constexpr DefaultProgram kDefaults[] = {
    {GLProgram::SHADER_NAME_POSITION_TEXTURE_COLOR, "positiontexturecolor.vs", "positiontexturecolor.ps",
     Alpha::WithColors},
    {GLProgram::SHADER_NAME_POSITION_TEXTURE_COLOR_NO_MVP, "positiontexturecolor_nomvp.vs",
     "positiontexturecolor_nomvp.ps", Alpha::WithColors},
    {GLProgram::SHADER_NAME_POSITION_GRAYSCALE, "positiontexturecolor_nomvp.vs", "positiontexturecolorgray_nomvp.ps"},
    {GLProgram::SHADER_NAME_POSITION_TEXTURE_ALPHA_TEST, "positiontexturecolor.vs", "positiontexturecoloralphatest.ps"},
    {GLProgram::SHADER_NAME_POSITION_TEXTURE_ALPHA_TEST_NO_MV, "positiontexturecolor_nomvp.vs",
     "positiontexturecoloralphatest.ps"},
    {GLProgram::SHADER_NAME_POSITION_COLOR, "positioncolor.vs", "positioncolor.ps"},
    {GLProgram::SHADER_NAME_POSITION_COLOR_TEXASPOINTSIZE, "positioncolortextureaspointsize.vs", "positioncolor.ps"},
    {GLProgram::SHADER_NAME_POSITION_COLOR_NO_MVP, "positiontexturecolor_nomvp.vs", "positioncolor.ps"},
    {GLProgram::SHADER_NAME_POSITION_TEXTURE, "positiontexture.vs", "positiontexture.ps"},
    {GLProgram::SHADER_NAME_POSITION_TEXTURE_U_COLOR, "positiontexture_ucolor.vs", "positiontexture_ucolor.ps"},
    {GLProgram::SHADER_NAME_POSITION_TEXTURE_A8_COLOR, "positiontexturea8color.vs", "positiontexturea8color.ps"},
    {GLProgram::SHADER_NAME_POSITION_U_COLOR, "position_ucolor.vs", "position_ucolor.ps"},
    {GLProgram::SHADER_NAME_POSITION_LENGTH_TEXTURE_COLOR, "positioncolorlengthtexture.vs",
     "positioncolorlengthtexture.ps"},
    {GLProgram::SHADER_NAME_LABEL_DISTANCEFIELD_NORMAL, "labeldistancefieldnormal.vs", "labeldistancefieldnormal.ps",
     Alpha::WithColors, true},
    {GLProgram::SHADER_NAME_LABEL_DISTANCEFIELD_GLOW, "labeldistancefieldglow.vs", "labeldistancefieldglow.ps",
     Alpha::Alone, true},
    {GLProgram::SHADER_NAME_LABEL_NORMAL, "labelnormal.vs", "labelnormal.ps", Alpha::Alone, true},
    {GLProgram::SHADER_NAME_LABEL_OUTLINE, "labeloutline.vs", "labeloutline.ps", Alpha::WithColors, true},
    // The rest is only for a game that has put programs under these keys, and that brings the files.
    {"Shader3DPosition", "3d_positiontex.vs", "3d_color.ps"},
    {"Shader3DPositionTexture", "3d_positiontex.vs", "3d_colortex.ps"},
    {"Shader3DSkinPositionTexture", "3d_skinpositiontex.vs", "3d_colortex.ps"},
    {"Shader3DPositionNormal", "positiontexturecolor.vs", "positiontexturecolor.ps"},
    {"Shader3DPositionNormalTexture", "positiontexturecolor_nomvp.vs", "positiontexturecolor_nomvp.ps"},
    {"Shader3DSkinPositionNormalTexture"},
};
constexpr int kTypeCount = int(std::size(kDefaults)), kOwnTypeCount = 17, kGrayType = 2;

struct Variant {
    int type;
    bool separateAlpha = false;
    bool noMV = false;

    std::string getKey() const {
        return std::string(kDefaults[type].key) + (separateAlpha ? GLProgram::SUFFIX_SEPARATE_ALPHA : "") +
               (noMV ? GLProgram::SUFFIX_NO_MV : "");
    }
    bool hasSeparateAlphaVariant() const { return !separateAlpha && kDefaults[type].alpha != Alpha::NoVariant; }
    void setDefines(GLProgram &program) const {
        if (noMV) program.addDefine("USE_NO_MV");
        if (!separateAlpha) return;
        program.addDefine("USE_SEPARATE_ALPHA");
        program.setTextureUseOnlyAlpha(kDefaults[type].alpha == Alpha::Alone);
    }
};

std::vector<Variant> listVariants(int typeCount) {
    std::vector<Variant> variants;
    for (int type = 0; type < typeCount; ++type) {
        variants.push_back({type});
        if (kDefaults[type].alpha != Alpha::NoVariant) variants.push_back({type, true});
        if (kDefaults[type].hasNoMV) variants.insert(variants.end(), {{type, false, true}, {type, true, true}});
    }
    return variants;
}

bool loadFiles(GLProgram &program, int type) {
    return program.initWithFilenames(kFolder + kDefaults[type].vertexFile, kFolder + kDefaults[type].fragmentFile);
}

} // namespace

GLProgramCache *GLProgramCache::getInstance() {
    if (!g_cache) g_cache = new GLProgramCache;
    return g_cache;
}

void GLProgramCache::destroyInstance() {
    if (g_cache) std::exchange(g_cache, nullptr)->release();
}

GLProgramCache::~GLProgramCache() {
    logWithLevel(kLogNotice, "deallocing GLProgramCache: %p", static_cast<void *>(this));
}

GLProgram *GLProgramCache::find(std::string_view key) const {
    const auto found = _programs.find(key);
    return found == _programs.end() ? nullptr : found->second;
}

// Most textures have no separate alpha, so the program for those that have one is compiled when it is first used.
GLProgram *GLProgramCache::findOrMake(std::string_view key) {
    if (GLProgram *program = find(key)) return program;
    static const std::vector<Variant> own = listVariants(kOwnTypeCount);
    const auto variant = std::ranges::find(own, key, &Variant::getKey);
    if (variant == own.end()) return nullptr;

    const RefPtr program = makeRef<GLProgram>();
    variant->setDefines(*program);
    loadFiles(*program, variant->type);
    addGLProgram(program, variant->getKey());
    if (variant->hasSeparateAlphaVariant())
        program->setSeparateAlphaProgram(findOrMake(Variant{variant->type, true, variant->noMV}.getKey()));
    return program;
}

GLProgram *GLProgramCache::getGLProgram(std::string_view key) {
    GLProgram *program = findOrMake(key);
    if (program) program->updateUniformsIfStale();
    return program;
}

void GLProgramCache::addGLProgram(GLProgram *program, const std::string &key) {
    if (program) _programs[key] = program;
}

void GLProgramCache::loadDefaultGLProgram(GLProgram *program, int type) {
    if (type < 0 || type >= kTypeCount || !kDefaults[type].vertexFile)
        return logWithLevel(kLogDetail, "cocos2d: %s:%d, error shader type",
                            "cocos2d::GLProgramCache::loadDefaultGLProgram", 510);
    if (loadFiles(*program, type)) program->updateUniforms();
}

void GLProgramCache::loadDefaultGLPrograms() {
    for (const Variant &variant : listVariants(kOwnTypeCount)) _programs.erase(variant.getKey());
}

void GLProgramCache::reloadDefaultGLPrograms() {
    for (const Variant &variant : listVariants(kTypeCount))
        if (GLProgram *program = find(variant.getKey()); program && variant.type != kGrayType) {
            variant.setDefines(*program);
            loadDefaultGLProgram(program, variant.type);
        }
}

} // namespace cocos2d
