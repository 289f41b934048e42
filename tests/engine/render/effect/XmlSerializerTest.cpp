#include "engine/render/effect/XmlSerializer.h"

#include "tests/support/BinaryXml.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/PackedXml.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

namespace kivo::render {
namespace {

using enum ParamValueType;
using tests::PackedXmlFile;

uint32_t Bits(float value) { return std::bit_cast<uint32_t>(value); }

TEST(XmlSerializerTest, ConvertsScalarsToText) {
    const struct {
        ParamValueType type;
        uint32_t value;
        const char *text;
        uint32_t readBack = value;
    } cases[] = {{Bool, 5, "True", 1},
                 {Bool, 0, "False"},
                 {Int, uint32_t(-7), "-7"},
                 {UInt, 0xffffffff, "4294967295"},
                 {Color, 0xff102030, "255,16,32,48"},
                 {Float, Bits(1.5f), "1.500000"},
                 {Float, Bits(-0.00005f), "0.000000", 0},
                 {FloatArray, 1, "", 99}};
    XmlSerializer serializer;
    serializer.BeginWrite("Root");
    for (const auto &[type, value, text, readBack] : cases) {
        serializer.WriteScalar(type, "a", value);
        EXPECT_EQ(serializer.ReadText("a"), text);
        EXPECT_EQ(serializer.ReadWord(type, "a", 99), readBack) << text;
    }
}

TEST(XmlSerializerTest, InvalidTextKeepsTheOldValue) {
    XmlSerializer serializer;
    ASSERT_TRUE(serializer.Open("<r upper='TRUE' yes='yes' three='1,2,3' fifteen='1,2,3,4,5,6,7,8,9,1,2,3,4,5,6'"
                                " wide='1.0000000000000000000,2,3,4,5,6,7,8,9,1,2,3,4,5,6,7' long='" +
                                std::string(600, 'x') + "'/>"));
    EXPECT_EQ(serializer.ReadWord(Bool, "upper", 9), 1u);
    for (auto [type, name] : {std::pair{Bool, "yes"}, {Int, "yes"}, {Color, "three"}, {UInt, "missing"}})
        EXPECT_EQ(serializer.ReadWord(type, name, 9), 9u) << name;
    EXPECT_EQ(serializer.ReadWord(Float, "missing", 9), 0u);
    EXPECT_EQ(serializer.ReadText("long").size(), 511u);

    std::vector<float> floats(16, 9);
    for (auto [type, name] : {std::pair{Vector4, "three"}, {Matrix, "fifteen"}, {Matrix, "wide"}, {Float, "three"}})
        serializer.ReadValue(type, name, floats);
    serializer.ReadValue(Vector3, "three", std::span(floats).first(2));
    EXPECT_THAT(floats, testing::Each(9));
    serializer.ReadValue(Vector4, "wide", floats);
    EXPECT_THAT(std::span(floats).first(5), testing::ElementsAre(1, 2, 3, 4, 9));

    const float small[] = {0.00005f, 1, 2, 3};
    serializer.WriteValue(Vector3, "a", small);
    EXPECT_EQ(serializer.ReadText("a"), "0.000000,1.000000,2.000000");
    serializer.WriteValue(Vector4, "a", small);
    EXPECT_EQ(serializer.ReadText("a"), "0.000050,1.000000,2.000000,3.000000");
}

TEST(XmlSerializerTest, FindsItsElementAsRootOrChild) {
    const std::string files[] = {"<Material n='1'><a/><b n='2'/></Material>",
                                 "<Kivo><Material n='1'><a/><b n='2'/></Material></Kivo>",
                                 EncodeBinaryXml({"Material", {{"n", 1}}, {}, {{"a"}, {"b", {{"n", 2}}}}})};
    for (const std::string &file : files) {
        XmlSerializer serializer;
        ASSERT_TRUE(serializer.Open(file));
        ScopedChild material(serializer, "Material");
        EXPECT_EQ(serializer.GetChildCount(), 2);
        EXPECT_EQ(serializer.GetChildName(1), "b");
        EXPECT_TRUE(serializer.EnterChildAt(1));
        EXPECT_EQ(serializer.ReadInt("n", 0), 2);
        serializer.LeaveChild();
        EXPECT_FALSE(serializer.EnterChildAt(2));
        EXPECT_EQ(serializer.ReadInt("n", 0), 1);
        serializer.LeaveChild();
        EXPECT_FALSE(serializer.HasChild("c"));
        serializer.EnterChild("c");
        EXPECT_FALSE(serializer.HasAttribute("n"));
        serializer.LeaveChild();
        EXPECT_EQ(serializer.ReadInt("n", 0), 1);
    }

    XmlSerializer writer;
    writer.BeginWrite("Material");
    { ScopedChild child(writer, "Material"); }
    EXPECT_TRUE(writer.HasChild("Material"));

    utils::XmlDoc document;
    document.CreateRoot("Outer");
    writer.Attach(document.AddChild("Inner"));
    writer.WriteInt("n", 3);
    EXPECT_STREQ(document->GetAttributeStr("Inner", "n"), "3");
}

TEST(XmlSerializerTest, BothFormatsSaveAndOpenFiles) {
    tests::TempFolder folder;
    folder.Write("file", "replaced in whatever spelling");
    EXPECT_EQ(CreateSerializer(SerializerKind(3)), nullptr);
    for (SerializerKind kind : {SerializerKind::Xml, SerializerKind::XmlZLib}) {
        const auto serializer = CreateSerializer(kind);
        EXPECT_FALSE(serializer->SaveFile("empty"));
        serializer->BeginWrite("Root");
        {
            ScopedChild child(*serializer, "Child");
            serializer->WriteText("a", "<&>");
        }
        ASSERT_TRUE(serializer->SaveFile("FILE"));
        EXPECT_FALSE(serializer->SaveFile("file/below"));
        const std::string file = folder.Read("file");
        if (kind == SerializerKind::Xml) {
            EXPECT_THAT(file, testing::HasSubstr("\r\n\t<Child"));
        } else {
            EXPECT_EQ(file.substr(0, 4), "ZXML");
            EXPECT_EQ(common::ByteReader(file.data() + 8, 4).Read<uint32_t>(), file.size() - 12);
            serializer->WriteText("late", "never packed");
            EXPECT_EQ(serializer->GetData(), file.substr(12));
        }
        EXPECT_FALSE(serializer->OpenFile("missing"));
        ASSERT_TRUE(serializer->OpenFile("file"));
        ScopedChild child(*serializer, "Child");
        EXPECT_EQ(serializer->ReadText("a"), "<&>");
    }
}

TEST(XmlSerializerTest, ChecksLengthsInPackedFiles) {
    tests::CapturedLog log;
    const std::string text = "<r a='1'/>", good = PackedXmlFile{text}.Bytes();
    const std::pair<std::string, bool> cases[] = {
        {good, true},
        {"zxml" + good.substr(4), true},
        {PackedXmlFile{text, 0xffffffff}.Bytes(), true},
        {PackedXmlFile{text, 5}.Bytes(), false},
        {PackedXmlFile{text, {}, 0xffffffff}.Bytes(), false},
        {PackedXmlFile{text, {}, 5}.Bytes(), false},
        {PackedXmlFile{"<r>" + std::string(65 << 20, ' ') + "</r>", {}, {}, 1}.Bytes(), false},
        {good.substr(0, 11), false},
    };
    for (const auto &[file, opens] : cases) {
        XmlZLibSerializer serializer;
        EXPECT_EQ(serializer.Open(file), opens) << testing::PrintToString(file.substr(0, 12));
        EXPECT_EQ(serializer.HasAttribute("a"), opens);
    }
}

} // namespace
} // namespace kivo::render
