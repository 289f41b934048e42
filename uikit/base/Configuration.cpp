#include "uikit/base/Configuration.h"

#include "engine/kvimage/PixelFormats.h"
#include "uikit/base/Director.h"
#include "uikit/base/DirectorSettings.h"
#include "uikit/base/Log.h"
#include "uikit/file/FileUtils.h"
#include "uikit/hal/Renderer.h"

namespace cocos2d {

namespace {

Configuration *g_configuration = nullptr;

bool supportsAll(std::initializer_list<hal::TextureFormat> formats) {
    return std::ranges::all_of(
        formats, [](hal::TextureFormat format) { return hal::g_currentRenderer->isTextureFormatSupported(format); });
}

} // namespace

Configuration *Configuration::getInstance() {
    if (!g_configuration) g_configuration = new Configuration;
    return g_configuration;
}

void Configuration::destroyInstance() {
    if (g_configuration) std::exchange(g_configuration, nullptr)->release();
}

Configuration::Configuration()
    : _values{{"cocos2d.x.version", Value("cocos2d-x 3.4")},
              {"cocos2d.x.compiled_with_profiler", Value(false)},
              {"cocos2d.x.compiled_with_gl_state_cache", Value(false)},
              {"cocos2d.x.build_type", Value("RELEASE")}} {}

void Configuration::gatherGPUInfo() {
    using enum hal::TextureFormat;
    hal::Renderer &renderer = *hal::g_currentRenderer;
    renderer.getDeviceLimits(&_maxTextureSize, &_maxSamplesAllowed);
    _supportsETC1 = supportsAll({ETC1_RGB8});
    _supportsS3TC = supportsAll({DXT1, DXT3, DXT5});
    _supportsPVRTC = supportsAll({PVRTC_RGB2, PVRTC_RGB4, PVRTC_RGBA2, PVRTC_RGBA4});
    _supportsNPOT = true;
    _supportsR8 = renderer.isPixelFormatSupported(kivo::image::PF_R8);
    _supportsL8 = renderer.isPixelFormatSupported(kivo::image::PF_L8);

    setValue("gl.max_texture_size", Value(_maxTextureSize));
    setValue("gl.max_samples_allowed", Value(_maxSamplesAllowed));
    setValue("gl.supports_ETC1", Value(_supportsETC1));
    setValue("gl.supports_S3TC", Value(_supportsS3TC));
    setValue("gl.supports_PVRTC", Value(_supportsPVRTC));
}

Value Configuration::getValue(const std::string &key, const Value &defaultValue) const {
    const auto found = _values.find(key);
    return found == _values.end() ? defaultValue : found->second;
}

void Configuration::loadConfigFile(const std::string &filename) {
    const Value file(FileUtils::getInstance()->getValueMapFromFile(filename));
    if (file["metadata"]["format"].asInt() != 1)
        return logWithLevel(kLogDetail, "Invalid config format for file: %s", filename.c_str());
    if (file["data"].getType() != Value::Type::MAP)
        return logWithLevel(kLogDetail, "Expected 'data' dict, but not found. Config file: %s", filename.c_str());

    ValueMap added;
    for (const auto &[key, value] : file["data"].asValueMap())
        if (_values.emplace(key, value).second)
            added.emplace(key, value);
        else
            logWithLevel(kLogDetail, "Key already present. Ignoring '%s'", key.c_str());

    const std::pair<const char *, int *> lightCounts[] = {
        {"cocos2d.x.3d.max_dir_light_in_shader", &_maxDirLightInShader},
        {"cocos2d.x.3d.max_point_light_in_shader", &_maxPointLightInShader},
        {"cocos2d.x.3d.max_spot_light_in_shader", &_maxSpotLightInShader},
    };
    for (auto [key, count] : lightCounts) *count = _values.try_emplace(key, *count).first->second.asInt();
    // Last, because this calls listeners.
    if (Director *director = Director::findInstance()) applySettings(*director, added);
}

std::string Configuration::getInfo() const { return Value(_values).getDescription(); }

} // namespace cocos2d
