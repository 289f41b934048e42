#include "uikit/file/KeyReader.h"
#include "tests/support/TempFolder.h"
#include "tests/support/uikit/KitFiles.h"
#include "tests/support/uikit/KitTest.h"
#include "uikit/font/FontFNT.h"
#include "uikit/particle/ParticleSystemQuad.h"
#include "uikit/sprite/SpriteFrameCache.h"

namespace cocos2d {
namespace {

using testing::IsEmpty;

// Contains files as editors write them, with many keys that the kit ignores.
struct MisspelledFiles : KitTest {
    MisspelledFiles() { folder.Write("square.png", kivo::tests::PictureFile("rg bw")); }

    // Reads the file unchanged, and then once for each name with one wrong letter in it. Expects a warning for each.
    void expectAllLogged(const std::string &ending, const std::string &bytes, std::vector<std::string> names,
                         void (*read)(const std::string &file)) {
        folder.Write("right" + ending, bytes);
        read("right" + ending);
        std::erase_if(log, [](const std::string &line) { return line.find("unknown key") == line.npos; });
        EXPECT_THAT(log, IsEmpty());
        for (const std::string &name : names) {
            std::string slip = name, changed = bytes;
            slip[slip.size() / 2] = 'q';
            for (size_t at = 0; (at = changed.find(name, at)) != changed.npos; ++at)
                if (!std::isalpha(changed[at - 1]) && !std::isalpha(changed[at + name.size()]))
                    changed.replace(at, name.size(), slip);
            const std::string file = name + ending;
            folder.Write(file, changed);
            for (int time = 0; time < 2; ++time) read(file);
            EXPECT_EQ(logged(file + ": unknown key " + slip + ", did you mean " + name + "?"), 1) << name;
        }
    }

    kivo::tests::TempFolder folder;
};

TEST_F(MisspelledFiles, LogsMistakesInSheets) {
    expectAllLogged(".sheet.plist", R"(<plist><dict>
        <key>frames</key><dict><key>a</key><dict>
            <key>frame</key><string>{{0,0},{1,2}}</string><key>offset</key><string>{0,0}</string>
            <key>rotated</key><false/><key>sourceColorRect</key><string>{{0,0},{1,2}}</string>
            <key>sourceSize</key><string>{1,2}</string></dict></dict>
        <key>metadata</key><dict><key>format</key><integer>2</integer>
            <key>realTextureFileName</key><string>square.png</string><key>size</key><string>{2,2}</string>
            <key>textureFileName</key><string>square.png</string></dict>
        <key>texture</key><dict><key>width</key><integer>2</integer></dict></dict></plist>)",
                    {"frames", "metadata", "frame", "offset", "rotated", "sourceSize", "textureFileName"},
                    [](const std::string &file) {
                        SpriteFrameCache::destroyInstance();
                        SpriteFrameCache::getInstance()->addSpriteFramesWithFile(file);
                    });
}

TEST_F(MisspelledFiles, LogsMistakesInParticles) {
    std::vector<std::string> names = {"maxParticles",
                                      "duration",
                                      "gravityx",
                                      "gravityy",
                                      "sourcePositionVariancex",
                                      "sourcePositionVariancey",
                                      "blendFuncSource",
                                      "blendFuncDestination",
                                      "radialAcceleration",
                                      "radialAccelVariance",
                                      "tangentialAcceleration",
                                      "tangentialAccelVariance"};
    for (const std::string name : {"particleLifespan", "angle", "speed", "startParticleSize", "finishParticleSize",
                                   "rotationStart", "rotationEnd"})
        names.insert(names.end(), {name, name + "Variance"});
    for (const std::string name : {"startColor", "finishColor"})
        for (const char *channel : {"Red", "Green", "Blue", "Alpha"})
            names.insert(names.end(), {name + channel, name + "Variance" + channel});

    std::string list = "<plist><dict><key>textureFileName</key><string>square.png</string>";
    for (const std::string &name : names) list += "<key>" + name + "</key><real>1</real>";
    for (const std::string name : {"absolutePosition", "configName", "emitterType", "maxRadius", "maxRadiusVariance",
                                   "minRadius", "minRadiusVariance", "rotatePerSecond", "rotatePerSecondVariance",
                                   "sourcePositionx", "sourcePositiony", "textureImageData", "yCoordFlipped"})
        list += "<key>" + name + "</key><real>1</real>";
    names.push_back("textureFileName");
    expectAllLogged(".plist", list + "</dict></plist>", names,
                    [](const std::string &file) { ParticleSystemQuad::create()->initWithFile(file); });
}

TEST_F(MisspelledFiles, LogsMistakesInBitmapFonts) {
    expectAllLogged(".fnt", R"(info face="A" size=9 bold=0 charset="" unicode=1 padding=0,0,0,0 spacing=1,1 outline=0
common lineHeight=9 base=7 scaleW=2 scaleH=2 pages=1 packed=0 alphaChnl=1 redChnl=0
page id=0 file="square.png"
chars count=1
char id=97 x=0 y=0 width=1 height=1 xoffset=0 yoffset=0 xadvance=1 page=0 chnl=15 letter="a"
kernings count=1
kerning first=97 second=97 amount=-1
)",
                    {"common", "lineHeight", "page", "file", "char", "id", "width", "height", "xoffset", "yoffset",
                     "xadvance", "kerning", "first", "second", "amount"},
                    [](const std::string &file) { FontFNT::create(file); });
}

TEST_F(MisspelledFiles, LogsInvalidNumbers) {
    folder.Write("a.plist", "<plist><dict><key>speed</key><real>fast</real></dict></plist>");
    folder.Write("a.fnt", "common lineHeight=high\npage id=0 file=\"square.png\"");
    folder.Write("b.plist", kivo::tests::SheetFile{"square.png", {{"dot", "{{0,0},{one,1}}"}}}.Bytes());
    ParticleSystemQuad::create()->initWithFile("a.plist");
    FontFNT::create("a.fnt");
    SpriteFrameCache::getInstance()->addSpriteFramesWithFile("b.plist");
    EXPECT_EQ(logged("a.plist: \"fast\" is not a number"), 1);
    EXPECT_EQ(logged("a.fnt: lineHeight cannot be \"high\""), 1);
    EXPECT_EQ(logged("b.plist: the frame \"dot\" is broken"), 1);
}

} // namespace
} // namespace cocos2d
