/*
 * Loads files with deliberate slips and checks that the log names them. The fixture writes a file
 * under a fresh name, loads it into two new objects and returns the name, which the tests look for
 * in the log. ExpectLoggedOnce runs a correct element and its misspelled copies through this, as
 * text and as binary; the tests then add wrong values by hand. Texture groups are loaded through
 * the renderer instead.
 */
#include "engine/world2d/anim/SfxColor.h"
#include "engine/world2d/anim/Track2D.h"
#include "engine/world2d/objects/Sprite2D.h"
#include "engine/world2d/particle/Emitter2D.h"
#include "tests/engine/world2d/World2DRig.h"
#include "tests/support/Misspellings.h"

namespace kivo::world2d {
namespace {

using namespace tests;

class Diagnostics : public testing::Test, public World2DRig {
protected:
    // Reads each file twice. For the correct file, nothing may be logged.
    template <class Object>
    void ExpectLoggedOnce(const BinaryXmlNode &element, std::set<std::string> freeNames = {}) {
        const BinaryXmlNode root = InFile(element);
        for (const bool isBinary : {false, true}) {
            const auto encode = [&](const BinaryXmlNode &node) {
                return isBinary ? EncodeBinaryXml(node) : EncodeTextXml(node);
            };
            Read<Object>(encode(root));
            EXPECT_FALSE(log.Has("[WARNING]"));
            // freeNames lists names that may be spelled at will, such as the element name of a
            // frame in tracks and color effects.
            for (const auto &[changed, warning] : GetMisspelledCopies(root, freeNames)) {
                // Read clears the log first, so a match belongs to this copy. Its two loads must
                // give one line together, not one each.
                const std::string line = Read<Object>(encode(changed)) + ": " + warning;
                const auto lines = log.Lines();
                EXPECT_EQ(std::ranges::count_if(
                              lines, [&](const auto &each) { return each.text.find(line) != std::string::npos; }),
                          1)
                    << line;
            }
        }
    }

    // The name is new for each call, also across tests because the counter is static, so nothing
    // cached or reported for an earlier file can affect the result.
    template <class Object>
    std::string Read(const std::string &bytes) {
        const std::string file = "slip" + std::to_string(count_++) + ".xml";
        folder.Write(file, bytes);
        log.Clear();
        for (int time = 0; time < 2; ++time) {
            const common::Held<Object> object(new Object(nullptr));
            // Sprite2D names its loader differently, and the branch that does not fit the type is
            // not instantiated.
            if constexpr (std::is_same_v<Object, Sprite2D>)
                object->LoadFile(file.c_str());
            else
                object->LoadFromFile(file.c_str());
        }
        return file;
    }

    static inline int count_ = 0;
};

TEST_F(Diagnostics, InSpritesAreLogged) {
    ExpectLoggedOnce<Sprite2D>(MakeSprite("dots.txg", {"r", "g"}, 400, true));
    const std::string file = Read<Sprite2D>(EncodeTextXml(InFile(MakeSprite("dots.txg", {"r", "gren"}, 400, true))));
    EXPECT_TRUE(log.Has(file + ": Frame.Clip cannot be \"gren\""));
    // Without the outer element that InFile adds, the file is refused as a whole.
    const std::string bare = Read<Sprite2D>(EncodeTextXml(MakeSprite("dots.txg", {"r"}, 400, true)));
    EXPECT_TRUE(log.Has(bare + " format failed!"));
}

TEST_F(Diagnostics, InTracksAndColorEffectsAreLogged) {
    const std::vector<float> three = {1, 1, 1}, four = {0, 0, 0, 1};
    ExpectLoggedOnce<Track2D>(
        MakeAnimation("Track", {{"CycleType", "loop"}, {"AccumType", "position|"}, {"AttachType", "positionscale"}},
                      {{{"Time", 5.f}, {"Position", three}, {"Rotation", four}, {"Scale", three}, {"Shear", 1.f}}}),
        {"Frame"});
    ExpectLoggedOnce<SfxColor>(MakeAnimation("Color", {{"CycleType", "none"}, {"AttachType", "alpha|color|"}},
                                             {{{"Time", 5.f}, {"Color", "255,1,2,3"}}}),
                               {"Frame"});
    // Version, Name and a second element beside the track are accepted silently.
    Read<Track2D>("<Kivo><Track Version='0.0' Name='fly'/><Sprite/></Kivo>");
    EXPECT_FALSE(log.Has("[WARNING]"));
    const std::string file = Read<Track2D>("<Kivo><Track CycleType='lop'/></Kivo>");
    EXPECT_TRUE(log.Has("unsupport cicle type \"lop\" (track " + file + ")"));
    const std::string blue = Read<SfxColor>("<Kivo><Color><Frame Color='255,blue,0,0'/></Color></Kivo>");
    EXPECT_TRUE(log.Has("sfxcolor " + blue + ": Frame.Color cannot be \"255,blue,0,0\""));
    // One bad flag makes the message quote the whole value, including the good flag.
    for (const char *attribute : {"AttachType", "AccumType"}) {
        const std::string track =
            Read<Track2D>("<Kivo><Track " + std::string(attribute) + "='scale|rotatoin'/></Kivo>");
        EXPECT_TRUE(log.Has("track " + track + ": Track." + attribute + " cannot be \"scale|rotatoin\""));
    }
    // A text needs no outer element. The unknown attribute is logged without failing the load, and
    // the message says "in a text" where a file name would stand.
    const common::Held<Track2D> track(new Track2D(nullptr));
    EXPECT_TRUE(track->LoadFromString("<Track CycelType='loop'/>"));
    EXPECT_TRUE(log.Has("track in a text: unknown attribute Track.CycelType"));
}

TEST_F(Diagnostics, InEmittersAreLogged) {
    XmlAttributes settings;
    // The index of the variant tells the type of a setting. Each attribute in the table gets a
    // value that suits its type, so the correct file stays silent and its copies can cover the
    // whole table.
    for (const EmitterSetting &setting : GetEmitterSettingTable()) {
        const bool isColor = setting.member.index() == 3, isVector = setting.member.index() == 4;
        settings[setting.attribute] = isColor    ? BinaryXmlValue("1,2,3,4")
                                      : isVector ? BinaryXmlValue(std::vector{0.f, 1.f})
                                                 : BinaryXmlValue(1);
    }
    ExpectLoggedOnce<Emitter2D>(MakeEmitter("rgbw.png", settings));
    const std::string file = Read<Emitter2D>(EncodeTextXml(InFile(MakeEmitter("rgwb.png", {}))));
    EXPECT_TRUE(log.Has("emiter " + file + ": Emiter.Texture cannot be \"rgwb.png\""));
}

TEST_F(Diagnostics, InTextureGroupsAreLogged) {
    BinaryXmlNode group = MakeTextureGroup("rgbw.png", {{"r", 0, 0, 1, 1}});
    group.children[0].children[0].attributes["Size"] = std::vector{2.f, 2.f};
    group.children[0].children[0].attributes["ResRootBase"] = true;
    const BinaryXmlNode root = InFile(group);
    // The numbers restart at 0, yet the .txg ending keeps these files apart from those of Read.
    // The log is not cleared between copies, so the file name in the warning tells them apart.
    for (int number = 0; const auto &[changed, warning] : GetMisspelledCopies(root, {"Texture", "Clip"})) {
        const std::string file = "slip" + std::to_string(number++) + ".txg";
        folder.Write(file, EncodeTextXml(changed));
        for (int time = 0; time < 2; ++time) renderer.CreateTexture((file + "|r").c_str());
        EXPECT_TRUE(log.Has("TextureGroup " + file + ": " + warning)) << warning;
    }
}

} // namespace
} // namespace kivo::world2d
