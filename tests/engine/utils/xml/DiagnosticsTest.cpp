#include "engine/utils/xml/Diagnostics.h"

#include "engine/math3d/Color.h"
#include "engine/utils/xml/XmlFields.h"
#include "tests/support/BinaryXml.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/heap/HeapCalls.h"

#include <gmock/gmock.h>

namespace kivo::xml {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using utils::XmlDoc;

XmlDoc Load(std::string_view data) {
    XmlDoc document;
    EXPECT_TRUE(document.LoadFromMemory(data));
    return document;
}

struct Encoding {
    const char *name;
    std::string data;
};

// The same document in both encodings.
const Encoding kEncodings[] = {
    {"Text", R"(<Scene Version="3" Verison="4">
    <Lights><Light Range="5" Rnage="6"/><Light Range="far" Rnage="7"/><Lihgt Range="8"/><Gap/></Lights>
    <Lihgts><Light Range="9"/></Lihgts>
    <Fog><Near>soon</Near></Fog>
</Scene>)"},
    {"Binary", EncodeBinaryXml({"Scene",
                                {{"Version", 3}, {"Verison", 4}},
                                {},
                                {{"Lights",
                                  {},
                                  {},
                                  {{"Light", {{"Range", 5}, {"Rnage", 6}}},
                                   {"Light", {{"Range", "far"}, {"Rnage", 7}}},
                                   {"Lihgt", {{"Range", 8}}},
                                   {"Gap"}}},
                                 {"Lihgts", {}, {}, {{"Light", {{"Range", 9}}}}},
                                 {"Fog", {}, {}, {{"Near", {}, "soon"}}}}})},
};

class DiagnosticsTest : public testing::TestWithParam<Encoding> {
protected:
    void SetUp() override {
        Int(document, "Version");
        ForEachChild(document, "Lights", [](const XmlDoc &light) {
            if (Name(light) == "Light") Int(light, "Range");
        });
        int32_t near;
        document->GetValueInt("Fog/Near", near, 0);
    }
    XmlDoc document = Load(GetParam().data);
};
INSTANTIATE_TEST_SUITE_P(Encodings, DiagnosticsTest, testing::ValuesIn(kEncodings),
                         [](const auto &info) { return info.param.name; });

TEST_P(DiagnosticsTest, ListsUnknownNamesAndInvalidValues) {
    EXPECT_THAT(GetDiagnostics(document),
                ElementsAre("unknown attribute Scene.Verison", "unknown attribute Light.Rnage",
                            "Light.Range cannot be \"far\"", "unknown element <Lihgt>", "unknown element <Lihgts>",
                            "Near cannot be \"soon\""));
    constexpr std::string_view notNeeded[] = {".Rnage", "Scene.Verison", "<Lihgts>", "<Lights>", ".Range"};
    EXPECT_THAT(GetDiagnostics(document, notNeeded),
                ElementsAre("Light.Range cannot be \"far\"", "unknown element <Lihgt>", "Near cannot be \"soon\""));
    document->Skip("Lights");
    document->Skip("Fog");
    EXPECT_THAT(GetDiagnostics(document, notNeeded), IsEmpty());
}

TEST_P(DiagnosticsTest, WarnsOncePerFile) {
    const std::string path = std::string(GetParam().name) + ".scn";
    tests::CapturedLog log;
    LogDiagnostics("Scene file", path.c_str(), document);
    EXPECT_THAT(log.Lines(), SizeIs(6));
    EXPECT_TRUE(log.Has("[WARNING] Scene file " + path + ": unknown element <Lihgts>"));
    LogDiagnostics("Scene file", path.c_str(), document);
    EXPECT_THAT(log.Lines(), SizeIs(6));
}

TEST(Diagnostics, ReportsTheFirstLineOfEachMistake) {
    const XmlDoc document = Load("<a>\n<b/>\r\n<c x='1'\n y='2'/><c\nx='far'/>\n</a>");
    for (int i = 1; i < 3; ++i) Int(document.GetChild("", i), "x");
    document.AddChild("d"); // readers do this if an element is missing
    EXPECT_THAT(TakeNewDiagnostics("lines.xml", document, {}),
                ElementsAre("unknown element <b> (line 2)", "unknown attribute c.y (line 4)",
                            "c.x cannot be \"far\" (line 5)"));
    const XmlDoc second = document.GetChild("", 2);
    document->RemoveChild("b");
    EXPECT_THAT(TakeNewDiagnostics("changed.xml", second, {}), ElementsAre("c.x cannot be \"far\""));
}

TEST(Diagnostics, ReportedMistakesNeedNoSecondParsing) {
    std::string text = "<a x='1'>";
    for (int i = 0; i < 1000; ++i) text += "<b/>";
    const XmlDoc document = Load(text + "</a>");
    ForEachChild(document, {}, [](const XmlDoc &) {});
    EXPECT_THAT(TakeNewDiagnostics("told.xml", document, {}), SizeIs(1));
    const size_t before = tests::heapCalls;
    EXPECT_THAT(TakeNewDiagnostics("told.xml", document, {}), IsEmpty());
    EXPECT_LT(tests::heapCalls - before, 100u);
}

TEST(Diagnostics, AnEmptyDocumentHasNone) { EXPECT_THAT(GetDiagnostics({}), IsEmpty()); }

TEST(Diagnostics, LimitsTheNumberOfMistakes) {
    std::string text = "<a>";
    for (int i = 0; i < 1000; ++i) text += "<b" + std::to_string(i) + "/>";
    const XmlDoc document = Load(text + "</a>");
    document.FindChild("c");
    EXPECT_THAT(GetDiagnostics(document), SizeIs(21));
}

TEST(Diagnostics, ChecksTheNumbersOfEachType) {
    const struct {
        const char *text;
        bool isVector3, isColor, isColor32, isVector2, isFloat = false, isInt = false;
    } cases[] = {
        {"1,-.5,+2e3,4", false, true, false, false},
        {" 1, 2, 3, 4 ", false, true, true, false},
        {"", true, true, true, true, true, true}, // not given
        {"1,blue,0,1", false, false, false, false},
        {"1,0,0,-x", false, false, false, false},
        {"1,2,3", true, false, false, false},
        {"1,2", false, false, false, true},
        {"0,05", false, false, false, true},
        {"0.5", false, false, false, false, true, false},
        {"0x2", false, false, false, false, false, true},
        {" 3.0 ", false, false, false, false, true, true},
        {"3px", false, false, false, false, false, false},
    };
    for (const auto &row : cases) {
        const XmlDoc document = Load("<a v3='" + std::string(row.text) + "' c='" + row.text + "' c32='" + row.text +
                                     "' v2='" + row.text + "' f='" + row.text + "' i='" + row.text + "'/>");
        Vector3(document, "v3");
        Color(document, "c");
        Color32(document, "c32");
        Vector2(document, "v2");
        Float(document, "f");
        Int(document, "i");
        const auto isFit = [slips = GetDiagnostics(document)](const char *name) {
            return std::ranges::none_of(slips, [&](const std::string &slip) { return slip.starts_with(name); });
        };
        EXPECT_EQ(isFit("a.v3 "), row.isVector3) << row.text;
        EXPECT_EQ(isFit("a.c "), row.isColor) << row.text;
        EXPECT_EQ(isFit("a.c32 "), row.isColor32) << row.text;
        EXPECT_EQ(isFit("a.v2 "), row.isVector2) << row.text;
        EXPECT_EQ(isFit("a.f "), row.isFloat) << row.text;
        EXPECT_EQ(isFit("a.i "), row.isInt) << row.text;
    }
}

} // namespace
} // namespace kivo::xml
