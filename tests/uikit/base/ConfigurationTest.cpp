#include "uikit/base/Configuration.h"
#include "engine/kvimage/PixelFormats.h"
#include "tests/support/TempFolder.h"
#include "tests/support/uikit/KitTest.h"

namespace cocos2d {
namespace {

using namespace kivo::image;
using ConfigurationTest = KitTest;

TEST_F(ConfigurationTest, AsksTheDeviceOnlyWhenGathering) {
    Configuration::destroyInstance();
    Configuration &configuration = *Configuration::getInstance();
    auto countKeys = [&] { return std::ranges::count(configuration.getInfo(), ':'); };
    EXPECT_EQ(countKeys(), 4);
    EXPECT_FALSE(configuration.supportsNPOT());

    renderer.unsupportedFormats = {PF_DXT1, PF_PVRTC_4bpp_RGBA, PF_R8};
    configuration.gatherGPUInfo();
    EXPECT_THAT(renderer.calls, testing::ElementsAre("supports 34", "supports 27", "supports 30", "supports 32",
                                                     "supports 31", "supports 33"));
    EXPECT_EQ(countKeys(), 9);
    EXPECT_THAT(configuration.getInfo(), testing::HasSubstr("gl.max_texture_size: 4096\n\tgl.supports_ETC1: true\n"
                                                            "\tgl.supports_PVRTC: false\n\tgl.supports_S3TC: false\n"));
    EXPECT_FALSE(configuration.supportsR8());
    EXPECT_TRUE(configuration.supportsL8() && configuration.supportsNPOT());
}

TEST_F(ConfigurationTest, FilesAddKeysButReplaceNone) {
    const kivo::tests::TempFolder folder;
    auto load = [&](int format, const std::string &data) {
        folder.Write("c.plist", "<plist><dict><key>metadata</key><dict><key>format</key><integer>" +
                                    std::to_string(format) + "</integer></dict>" + data + "</dict></plist>");
        Configuration::getInstance()->loadConfigFile("c.plist");
    };
    const std::string data = "<key>data</key><dict><key>gl.max_texture_size</key><integer>1</integer>"
                             "<key>cocos2d.x.3d.max_point_light_in_shader</key><integer>4</integer></dict>";
    const Configuration &configuration = *Configuration::getInstance();
    load(2, data);
    load(1, "");
    EXPECT_EQ(configuration.getMaxSupportPointLightInShader(), 1);
    load(1, data);
    EXPECT_THAT(log, testing::ElementsAre("Invalid config format for file: c.plist",
                                          "Expected 'data' dict, but not found. Config file: c.plist",
                                          "Key already present. Ignoring 'gl.max_texture_size'"));
    EXPECT_EQ(configuration.getMaxSupportPointLightInShader(), 4);
    EXPECT_EQ(configuration.getValue("gl.max_texture_size"), Value(4096));
    EXPECT_EQ(configuration.getValue("cocos2d.x.3d.max_spot_light_in_shader"), Value(1));
    EXPECT_EQ(configuration.getValue("missing", Value(3)), Value(3));
}

} // namespace
} // namespace cocos2d
