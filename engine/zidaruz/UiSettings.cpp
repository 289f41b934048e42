#include "engine/zidaruz/UiSettings.h"

#include "engine/utils/xml/XmlDoc.h"
#include "uikit/base/Log.h"
#include "uikit/hal/Renderer.h"
#include "uikit/texture/Texture2D.h"

namespace kivo::zidaruz {

namespace {

using PixelFormat = cocos2d::Texture2D::PixelFormat;

// The first name that is a part of the group's format is used. So a longer name must come before its own beginning.
constexpr std::pair<const char *, PixelFormat> kGroupFormats[] = {
    {"ETC1", PixelFormat::ETC},
    {"PVRTC1_4bpp_RGBA", PixelFormat::PVRTC4A},
    {"PVRTC1_4bpp_RGB", PixelFormat::PVRTC4},
    {"PVRTC1_2bpp_RGBA", PixelFormat::PVRTC2A},
    {"PVRTC1_2bpp_RGB", PixelFormat::PVRTC2},
    {"", PixelFormat::RGBA8888},
};

cocos2d::MergeGroupConfig ReadGroup(const utils::XmlDoc &element) {
    const cocos2d::MergeGroupConfig defaults;
    cocos2d::MergeGroupConfig group;
    element->GetAttributeString("", "Name", group.name, defaults.name);
    element->GetAttributeString("", "Regex", group.pattern, defaults.pattern);
    element->GetAttributeString("", "Algorithm", group.algorithm, defaults.algorithm);
    element->GetAttributeInt("", "TextureSize", group.textureSize, defaults.textureSize);
    element->GetAttributeInt("", "PackingTextureLimit", group.packingTextureLimit, defaults.packingTextureLimit);

    std::string format;
    element->GetAttributeString("", "Format_PC", format, "RGBA");
    auto says = [&format](const char *text) { return format.find(text) != format.npos; };
    group.pixelFormat = int(std::ranges::find_if(kGroupFormats, says, [](auto &row) { return row.first; })->second);
    if (says("separate compressed alpha")) group.alphaPixelFormat = group.pixelFormat;
    return group;
}

} // namespace

UiSettings UiSettings::Read(const utils::XmlDoc &config) {
    UiSettings settings;
    cocos2d::KitSettings &kit = settings.kit;
    const utils::XmlDoc section = config.FindChild("zidaruz");
    for (auto [name, value] : {std::pair("LogLevel", &settings.logLevel),
                               {"VBSize", &settings.vbSize},
                               {"SharedTextureSize", &kit.sharedTextureSize},
                               {"TtfFontCacheHotFrames", &kit.ttfFontCacheHotFrames}})
        section->GetAttributeInt("", name, *value, *value);
    section->GetAttributeFloat("", "TtfLetterCacheRatio", kit.ttfLetterCacheRatio, kit.ttfLetterCacheRatio);
    section->GetAttributeBool("", "EnableLabelUndoPrepare", kit.labelUndoPrepare, kit.labelUndoPrepare);

    const utils::XmlDoc merging = section.FindChild("MergeSprite");
    merging->GetAttributeBool("", "Enabled", kit.mergeEnabled, false);
    kit.mergeVerboseLog = kit.mergeEnabled;
    for (int i = 0; i < merging->GetChildCount(); ++i) kit.mergeGroups.push_back(ReadGroup(merging.GetChild("", i)));
    return settings;
}

void UiSettings::Apply() const {
    cocos2d::hal::g_currentRenderer->setVBSize(vbSize);
    cocos2d::setLogLevel(logLevel);
    cocos2d::g_kitSettings = kit;
}

} // namespace kivo::zidaruz
