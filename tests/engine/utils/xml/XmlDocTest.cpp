#include "engine/utils/xml/XmlDoc.h"

#include "engine/math3d/Color.h"
#include "engine/math3d/Quaternion.h"
#include "tests/support/BinaryXml.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/TempFolder.h"
#include "tests/support/heap/HeapCalls.h"

#include <gmock/gmock.h>

namespace kivo::utils {
namespace {

XmlDoc Load(std::string_view data) {
    XmlDoc doc;
    EXPECT_TRUE(doc.LoadFromMemory(data));
    return doc;
}

std::string Attribute(const XmlDoc &doc, std::string_view path, std::string_view name) {
    std::string text;
    doc->GetAttributeString(path, name, text, "(none)");
    return text;
}

std::string Name(const XmlDoc &doc) {
    char name[32];
    doc->GetName(name, "(none)");
    return name;
}

// The same document in both encodings.
struct Encoding {
    const char *name;
    std::string data;
};

std::ostream &operator<<(std::ostream &out, const Encoding &encoding) { return out << encoding.name; }

const Encoding kEncodings[] = {
    {"Text", R"(<?xml version="1.0"?>
<Kivo>
    <!-- the first client counts -->
    <client Width="640" Color="255,1,2,3" Origin="1,2,3" Turn="0,0.5,0,-1" Axes="1,2,3,4,5,6,7,8,9">
        <Title>game</Title>
        <Full>true</Full>
        <Level>7</Level>
        <Rate>2.5</Rate>
    </client>
    <client Width="1"/>
</Kivo>)"},
    {"Binary", EncodeBinaryXml({"Kivo",
                                {},
                                {},
                                {{"client",
                                  {{"Width", 640},
                                   {"Color", "255,1,2,3"},
                                   {"Origin", std::vector<float>{1, 2, 3}},
                                   {"Turn", std::vector<float>{0, 0.5f, 0, -1}},
                                   {"Axes", std::vector<float>{1, 2, 3, 4, 5, 6, 7, 8, 9}}},
                                  {},
                                  {{"Title", {}, "game"}, {"Full", {}, true}, {"Level", {}, 7}, {"Rate", {}, 2.5f}}},
                                 {"client", {{"Width", 1}}}}})},
};

class XmlDocTest : public testing::TestWithParam<Encoding> {
protected:
    XmlDoc doc = Load(GetParam().data);
};
INSTANTIATE_TEST_SUITE_P(Encodings, XmlDocTest, testing::ValuesIn(kEncodings),
                         [](const auto &info) { return info.param.name; });

TEST_P(XmlDocTest, PathsUseTheFirstChildOfEachName) {
    EXPECT_EQ(Name(doc), "Kivo");
    EXPECT_EQ(doc->GetChildCount(), 2);
    EXPECT_EQ(doc->GetChildCount("client"), 4);
    EXPECT_EQ(Attribute(doc, "client", "Width"), "640");
    EXPECT_EQ(Name(doc.FindChild("client/Level")), "Level");
    EXPECT_EQ(Name(doc.GetChild("client", 2)), "Level");
    EXPECT_EQ(Attribute(doc.GetChild("", 1), "", "Width"), "1");
    for (const char *path : {"Client", "client/", "/client", "client//Level", "client/Level/x"}) {
        EXPECT_FALSE(doc.FindChild(path)) << path;
        EXPECT_EQ(doc->GetChildCount(path), 0) << path;
    }
    EXPECT_FALSE(doc.GetChild("client", 4));
    EXPECT_FALSE(doc.GetChild("client", -1));
}

TEST_P(XmlDocTest, GettersReturnValuesOrTheDefault) {
    const XmlDoc client = doc.FindChild("client");
    bool full = false;
    client->GetValueBool("Full", full, false);
    EXPECT_TRUE(full);
    float rate = 0;
    client->GetChildValueFloat("", 3, rate, -1);
    EXPECT_EQ(rate, 2.5f);
    int32_t number = 0;
    client->GetValueInt("Level", number, -1);
    EXPECT_EQ(number, 7);
    doc->GetChildAttributeInt("", 1, "Width", number, -1);
    EXPECT_EQ(number, 1);
    uint32_t bits = 0;
    doc->GetAttributeUInt("client", "Width", bits, 0);
    EXPECT_EQ(bits, 640u);

    client->GetValueInt("Title", number, -1); // no number
    EXPECT_EQ(number, -1);
    client->GetValueInt("", number, -2); // no text
    EXPECT_EQ(number, -2);
    doc->GetAttributeInt("client", "Height", number, -3);
    EXPECT_EQ(number, -3);
    doc->GetChildAttributeInt("", -1, "Width", number, -4);
    EXPECT_EQ(number, -4);
    EXPECT_TRUE(doc->HasAttribute("client", "Width"));
    EXPECT_FALSE(doc->HasAttribute("client", "width"));
    EXPECT_FALSE(doc->HasChildAttribute("", 2, "Width"));
}

TEST_P(XmlDocTest, GettersAndHandlesDoNotAllocate) {
    doc.FindChild("client"); // allocates the first chunk of the pool
    const size_t before = tests::heapCalls;
    const XmlDoc client = doc.FindChild("client");
    char text[64];
    client->GetAttributeString("", "Color", text, "");
    client->GetValueString("Rate", text, "");
    int32_t number;
    doc->GetAttributeInt("a path longer than any short string", "a name longer than any short string", number, 0);
    math3d::Vector3 origin;
    doc.GetVector3("client", "Origin", origin, {});
    math3d::Color32 color;
    doc.GetColor32("client", "Color", color, 0);
    EXPECT_EQ(tests::heapCalls, before);
}

TEST_P(XmlDocTest, TruncatesTextToTheBuffer) {
    char text[4] = "xxx";
    doc->GetValueString("client/Title", text, "");
    EXPECT_STREQ(text, "gam");
    doc->GetValueString("client/Nothing", text, "default");
    EXPECT_STREQ(text, "def");
    doc->GetChildName("client", 0, text, "");
    EXPECT_STREQ(text, "Tit");
    doc->GetValueString("client/Title", std::span<char>(), "");
}

TEST_P(XmlDocTest, ReadsMathValues) {
    math3d::Vector3 origin;
    doc.GetVector3("client", "Origin", origin, {});
    EXPECT_EQ(origin, (math3d::Vector3{1, 2, 3}));
    doc.GetVector3("client", "Width", origin, {4, 5, 6}); // one number
    EXPECT_EQ(origin, (math3d::Vector3{4, 5, 6}));
    doc.GetVector3("client", "Nothing", origin, {7, 8, 9});
    EXPECT_EQ(origin, (math3d::Vector3{7, 8, 9}));
    math3d::Quaternion turn;
    doc.GetQuaternion("client", "Turn", turn, {});
    EXPECT_EQ(turn, (math3d::Quaternion{0, 0.5f, 0, -1}));
    math3d::Matrix3 axes;
    doc.GetMatrix3("client", "Axes", axes, {});
    EXPECT_EQ(axes, (math3d::Matrix3{{{1, 2, 3}, {4, 5, 6}, {7, 8, 9}}}));
    math3d::Color32 color;
    doc.GetColor32("client", "Color", color, 0);
    EXPECT_EQ(color, math3d::Color32(0xFF010203));
    doc.GetColor32("client", "Nothing", color, 5);
    EXPECT_EQ(color, math3d::Color32(5));
}

TEST_P(XmlDocTest, HandlesKeepTheDocumentAlive) {
    XmlDoc client = doc.FindChild("client"), copy = client;
    doc = XmlDoc();
    client = XmlDoc();
    EXPECT_EQ(Attribute(copy, "", "Width"), "640");
}

TEST_P(XmlDocTest, SavesChanges) {
    EXPECT_TRUE(doc->SetAttributeInt("client", "Width", -5));
    EXPECT_TRUE(doc->SetChildValueFloat("client", 3, 0.25f));
    EXPECT_TRUE(doc->SetValueBool("client/Full", false));
    EXPECT_FALSE(doc->SetValueInt("client", 3)); // has no text
    EXPECT_FALSE(doc->SetValueInt("nothing", 3));

    const kivo::tests::TempFolder folder;
    const std::string path = "saved.xml";
    ASSERT_TRUE(doc.FindChild("client")->SaveFile(path)); // any handle saves the whole document
    XmlDoc saved;
    ASSERT_TRUE(saved.LoadFile(path));
    EXPECT_EQ(saved->binary, doc->binary);
    EXPECT_EQ(Name(saved), "Kivo");
    EXPECT_EQ(Attribute(saved, "client", "Width"), "-5");
    float rate = 0;
    saved->GetValueFloat("client/Rate", rate, -1);
    EXPECT_EQ(rate, 0.25f);
    bool full = true;
    saved->GetValueBool("client/Full", full, true);
    EXPECT_FALSE(full);
}

TEST(XmlDoc, EmptyDocumentsReturnDefaults) {
    XmlDoc none, broken;
    EXPECT_FALSE(broken.LoadFromMemory("<a><b></a>"));
    const kivo::tests::TempFolder folder;
    EXPECT_FALSE(none.LoadFile("no such file.xml"));
    for (const XmlDoc &doc : {none, broken}) {
        EXPECT_EQ(Attribute(doc, "", "Width"), "(none)");
        EXPECT_EQ(doc->GetChildCount(), 0);
        EXPECT_FALSE(doc.AddChild("a"));
        EXPECT_FALSE(doc->SetAttributeInt("", "a", 1));
        EXPECT_FALSE(doc->SetName("a"));
        EXPECT_FALSE(doc->SaveFile("nothing.xml"));
        EXPECT_FALSE(doc->LoadFromMemory("<a"));
    }
}

TEST(XmlDoc, MagicBytesSelectTheFormat) {
    XmlDoc doc;
    doc.LoadFromMemory("\xC1\x59\x41");
    EXPECT_FALSE(doc->binary);
    doc.LoadFromMemory("\xC1\x59\x41\x0D");
    EXPECT_TRUE(doc->binary);
}

// Only text documents

TEST(TextXml, ConvertsText) {
    const XmlDoc doc = Load(
        R"(<a n="12abc" t="TRue" one="1" minus="4294967295" f=" -1e3 m" entity="&lt;&#x41;" name="Gr&#246;&#xDF;e"/>)");
    int32_t number = 0;
    doc->GetAttributeInt("", "n", number, 800);
    EXPECT_EQ(number, 12);
    doc->GetAttributeInt("", "t", number, 800);
    EXPECT_EQ(number, 800);
    doc->GetAttributeInt("", "minus", number, 800);
    EXPECT_EQ(number, -1);
    bool flag = false;
    doc->GetAttributeBool("", "t", flag, false);
    EXPECT_TRUE(flag);
    doc->GetAttributeBool("", "one", flag, false);
    EXPECT_FALSE(flag);
    float f = 0;
    doc->GetAttributeFloat("", "f", f, 0);
    EXPECT_EQ(f, -1000);
    EXPECT_STREQ(doc->GetAttributeStr("", "entity"), "<A");
    EXPECT_STREQ(doc->GetAttributeStr("", "name"), "Größe");
    EXPECT_STREQ(Load("<a b=\"Größe\uFFFD 5&#8364;\"/>")->GetAttributeStr("", "b"), "Größe\uFFFD 5€");
    EXPECT_STREQ(Load("<a b=\"\xC4\xE3&#65;\"/>")->GetAttributeStr("", "b"), "\xC4\xE3"
                                                                             "A"); // GBK is not converted
    EXPECT_EQ(doc->GetAttributeStr("", "x"), nullptr);
    float array[1];
    EXPECT_EQ(doc->GetAttributeArray("", "n", array), 0u);
}

TEST(TextXml, LogsThePositionOfErrors) {
    const tests::CapturedLog log;
    XmlDoc doc;
    EXPECT_FALSE(doc.LoadFromMemory("<a>\n  <b c></b></a>"));
    EXPECT_TRUE(log.Has("TinyXml parse error : Error reading Attributes. row 2 col 7"));
    EXPECT_FALSE(doc.LoadFromMemory("<a", "town.scn"));
    EXPECT_FALSE(doc.LoadFromMemory("\xC1\x59\x41\x0D", "yard.scn"));
    EXPECT_TRUE(log.Has(" in town.scn"));
    EXPECT_TRUE(log.Has("Binary xml is damaged in yard.scn"));
}

TEST(TextXml, TextWithoutARootIsAnError) {
    for (const char *text : {"<!DOCTYPE a [<!ELEMENT a (b)>]><a><b/></a>", "<!-- c -->x<a/>"}) {
        const tests::CapturedLog log;
        EXPECT_FALSE(XmlDoc().LoadFromMemory(text)) << text;
        EXPECT_TRUE(log.Has("TinyXml parse error"));
    }
}

TEST(TextXml, BuildsADocument) {
    XmlDoc doc;
    ASSERT_TRUE(doc.CreateRoot("Kivo"));
    XmlDoc child = doc.AddChild("item");
    EXPECT_TRUE(child->SetAttributeString("", "text", "a<b"));
    EXPECT_TRUE(child->SetAttributeFloat("", "f", 0.1f));
    EXPECT_TRUE(child->SetAttributeUInt("", "u", 4000000000u));
    EXPECT_TRUE(child->SetAttributeBool("", "b", true));
    EXPECT_TRUE(child->SetAttributeString("", "text", "new"));
    doc.AddChild("item");
    EXPECT_TRUE(doc->SetChildName("", 1, "second"));
    EXPECT_EQ(doc->GetXmlText(), "<Kivo>\r\n"
                                 "\t<item text=\"new\" f=\"0.100000\" u=\"4000000000\" b=\"true\" />\r\n"
                                 "\t<second />\r\n"
                                 "</Kivo>\r\n");
}

TEST(TextXml, RemovingAnElementEmptiesItsHandles) {
    XmlDoc doc = Load("<a><b><c><d n='1'/></c></b><e/></a>");
    XmlDoc inside = doc.FindChild("b/c/d"), beside = doc.FindChild("b");
    EXPECT_EQ(beside->GetChildCount(), 1);
    EXPECT_FALSE(doc->RemoveChild("b/x"));
    EXPECT_FALSE(doc->RemoveChild(""));
    EXPECT_TRUE(doc->RemoveChild("b/c"));
    EXPECT_EQ(beside->GetChildCount(), 0);
    EXPECT_EQ(Attribute(inside, "", "n"), "(none)");
    EXPECT_FALSE(inside.AddChild("x"));
    doc->Clear();
    EXPECT_EQ(Name(beside), "(none)");
    EXPECT_EQ(doc->GetXmlText(), "<a />\r\n");
}

TEST(TextXml, CopiesChildrenOnlyIntoEmptyElements) {
    XmlDoc source = Load("<a><b n='1'>text</b><!-- note --></a>"), target = Load("<x><y/></x>");
    EXPECT_FALSE(target->CopyChildrenFrom(&*source));
    EXPECT_FALSE(target->CopyChildrenFrom(nullptr));
    EXPECT_TRUE(target.FindChild("y")->CopyChildrenFrom(&*source));
    EXPECT_EQ(Attribute(target, "y/b", "n"), "1");
    EXPECT_THAT(target->GetXmlText(), testing::HasSubstr("<!-- note -->"));
    const XmlDoc binary = Load(EncodeBinaryXml({"a"}));
    EXPECT_FALSE(target.FindChild("y/b")->CopyChildrenFrom(&*binary));
}

TEST(TextXml, ComparesAttributes) {
    const XmlDoc doc = Load("<r><a x='1' y='2'/><a x='1' y='2'/><a x='1'/><a x='1' y='3'/><a y='2' x='1'/></r>");
    const XmlDoc first = doc.GetChild("", 0);
    EXPECT_FALSE(first->AttributesDiffer(&*doc.GetChild("", 1)));
    for (int i = 2; i < 5; ++i) EXPECT_TRUE(first->AttributesDiffer(&*doc.GetChild("", i))) << i;
    EXPECT_TRUE(first->AttributesDiffer(nullptr));
}

TEST(TextXml, RefusesThousandsOfAttributes) {
    auto element = [](int attributes) {
        std::string text = "<a";
        for (int i = 0; i < attributes; ++i) text += " a" + std::to_string(i) + "='>='";
        return text + "/>";
    };
    for (std::string before : {"", "<!--><x \"-->", "<?xml version=\"><!--\"?>", "<!-- <b isn't -->"}) {
        XmlDoc doc;
        EXPECT_TRUE(doc.LoadFromMemory(before + element(4000))) << before;
        EXPECT_FALSE(doc.LoadFromMemory(before + element(4100))) << before;
    }
    EXPECT_TRUE(XmlDoc().LoadFromMemory("<!-- " + std::string(20000, '=') + " --><a/>"));
}

TEST(TextXml, RefusesVeryDeepNesting) {
    std::string text;
    for (int i = 0; i < 1000000; ++i) text += "<a>";
    XmlDoc doc;
    EXPECT_FALSE(doc.LoadFromMemory(text));

    text.clear();
    for (int i = 0; i < 200; ++i) text += "<a>";
    for (int i = 0; i < 200; ++i) text += "</a>";
    EXPECT_TRUE(doc.LoadFromMemory(text));
}

} // namespace
} // namespace kivo::utils
