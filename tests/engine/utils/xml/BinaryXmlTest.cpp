#include "tests/support/BinaryXml.h"
#include "engine/utils/xml/BXmlDecoder.h"
#include "engine/utils/xml/XmlDoc.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

namespace bxml {
namespace {

using testing::ElementsAre;
using Floats = std::vector<float>;

TEST(BXmlValue, ConvertsBetweenTypes) {
    constexpr int kNo = 12345; // the variable keeps this value if the conversion is refused
    struct {
        BinaryXmlValue value;
        int asBool;
        int32_t asInt;
        uint32_t asUInt;
        float asFloat;
        const char *asText;
    } const cases[] = {
        {{}, kNo, kNo, kNo, kNo, nullptr},
        {"12", kNo, kNo, kNo, kNo, "12"},
        {-3, 1, -3, 4294967293u, -3, "-3"},
        {true, 1, 1, 1, kNo, "TRUE"},
        {false, 0, 0, 0, kNo, "FALSE"},
        {4000000000u, 1, -294967296, 4000000000u, 4e9f, "4000000000"},
        {2.5f, kNo, 2, 2, 2.5f, "2.500000"},
        {-2.5f, kNo, -2, 4294967294u, -2.5f, "-2.500000"},
        {1e30f, kNo, INT32_MIN, 0, 1e30f, "1000000015047466219876688855040.000000"},
        {Floats{1, 2}, kNo, kNo, kNo, kNo, "1.000000,2.000000"},
    };
    for (const auto &expected : cases) {
        BXmlDecoder decoder;
        ASSERT_TRUE(decoder.LoadFromBuffer(EncodeBinaryXml({"a", {}, expected.value})));
        const BXmlValue value = decoder.GetValue(*decoder.GetNode(0));
        std::string text;
        const bool isText = value.ReadText([&](std::string_view piece) { text += piece; });
        SCOPED_TRACE(text);
        EXPECT_EQ(isText, expected.asText != nullptr);
        EXPECT_EQ(text, expected.asText ? expected.asText : "");
        bool flag = false;
        EXPECT_EQ(value.Read(flag) ? int(flag) : kNo, expected.asBool);
        int32_t number = kNo;
        value.Read(number);
        EXPECT_EQ(number, expected.asInt);
        uint32_t bits = kNo;
        value.Read(bits);
        EXPECT_EQ(bits, expected.asUInt);
        float f = kNo;
        value.Read(f);
        EXPECT_EQ(f, expected.asFloat);
    }
}

TEST(BinaryXml, ChangesOnlyValuesOfTheSameType) {
    kivo::utils::XmlDoc doc;
    ASSERT_TRUE(doc.LoadFromMemory(
        EncodeBinaryXml({"a", {{"b", true}, {"f", 1.5f}, {"i", 1}, {"s", "text"}, {"u", 1u}}, Floats{1, 2, 3}})));
    EXPECT_TRUE(doc->SetAttributeBool("", "b", false));
    EXPECT_TRUE(doc->SetAttributeFloat("", "f", 2.5f));
    EXPECT_TRUE(doc->SetAttributeInt("", "i", 2));
    EXPECT_TRUE(doc->SetAttributeUInt("", "u", 2));
    EXPECT_FALSE(doc->SetAttributeInt("", "f", 9));
    EXPECT_FALSE(doc->SetAttributeFloat("", "i", 9));
    EXPECT_FALSE(doc->SetAttributeString("", "s", "x"));
    EXPECT_FALSE(doc->SetAttributeInt("", "new", 9));
    EXPECT_FALSE(doc.AddChild("x"));
    EXPECT_EQ(doc->GetAttributeStr("", "s"), nullptr);
    std::string all;
    for (const char *name : {"b", "f", "i", "s", "u"}) {
        std::string text;
        doc->GetAttributeString("", name, text, "");
        all += text + " ";
    }
    EXPECT_EQ(all, "FALSE 2.500000 2 text 2 ");

    float small[2] = {}, large[4] = {};
    EXPECT_EQ(doc->GetValueArray("", small), 3u); // returns the full count
    EXPECT_THAT(small, ElementsAre(1, 2));
    EXPECT_EQ(doc->GetValueArray("", large), 3u);
    EXPECT_THAT(large, ElementsAre(1, 2, 3, 0));
}

TEST(BXmlDecoder, ExportsReadableText) {
    const kivo::tests::TempFolder folder;
    const std::string binary = "export.bxml", text = "export.txt";
    BXmlDecoder decoder;
    ASSERT_TRUE(decoder.LoadFromBuffer(EncodeBinaryXml({"a", {{"n", 1}, {"s", "x"}}, {}, {{"b", {}, 2}}})));
    ASSERT_TRUE(decoder.SaveToFile(binary));
    EXPECT_TRUE(BXmlDecoder::ExportText(binary, text));
    EXPECT_EQ(folder.Read(text), "<a \n"
                                 "  n = \"1\"\n"
                                 "  s = \"x\">\n"
                                 "  \n"
                                 "  <b >\n"
                                 "    2\n"
                                 "  </b>\n"
                                 "</a>\n");
    EXPECT_FALSE(BXmlDecoder::ExportText(text, binary));
}

TEST(BXmlDecoder, RefusesDamagedFiles) {
    // One root "a" with the attribute "n" = 7, the value "v" and one child "b". The positions below depend on it.
    const std::string good = EncodeBinaryXml({"a", {{"n", 7}}, "v", {{"b"}}});
    ASSERT_EQ(good.size(), 45u);
    BXmlDecoder decoder;
    ASSERT_TRUE(decoder.LoadFromBuffer(good));
    for (size_t size = 0; size < good.size(); ++size) { // cut off anywhere
        EXPECT_FALSE(decoder.LoadFromBuffer(good.substr(0, size))) << size;
    }
    struct {
        const char *damage;
        size_t position;
        std::string bytes;
    } const cases[] = {
        {"wrong magic", 0, "X"},
        {"smaller than its header", 4, std::string("\x0B\0", 2)},
        {"empty", 4, std::string("\x0C\0", 2)},
        {"larger than the file", 11, "\x01"},
        {"more element names than bytes", 12, "\x7F"},
        {"endless varint", 12, std::string(11, '\xFF')},
        {"value stream behind the end", 20, "\xFF"},
        {"no nodes", 28, std::string(1, '\0')},
        {"more nodes than bytes", 28, "\x7F"},
        {"unknown element name", 29, "\x02"},
        {"more children than nodes", 30, "\x02"},
        {"unknown attribute name", 34, "\x01"},
        {"more attributes than bytes", 33, "\x7F"},
    };
    for (const auto &[damage, position, bytes] : cases) {
        std::string bad = good;
        bad.replace(position, bytes.size(), bytes);
        EXPECT_FALSE(decoder.LoadFromBuffer(bad)) << damage;
        EXPECT_EQ(decoder.GetNode(0), nullptr) << damage;
    }
}

TEST(BXmlDecoder, RefusesCyclesAndDeepTrees) {
    std::string chain = EncodeBinaryXml({"a", {}, {}, {{"b", {}, {}, {{"c"}}}}});
    const size_t childCounts = chain.find(std::string("\3\0\1\1\1\2\0", 7)) + 2;
    BXmlDecoder decoder;
    ASSERT_TRUE(decoder.LoadFromBuffer(chain));
    chain[childCounts + 2] = 0;
    chain[childCounts + 4] = 1; // the last node is its own child
    EXPECT_FALSE(decoder.LoadFromBuffer(chain));

    BinaryXmlNode deep = {"a"};
    for (int i = 0; i < 400; ++i) deep = {"a", {}, {}, {deep}};
    EXPECT_TRUE(decoder.LoadFromBuffer(EncodeBinaryXml(deep)));
    for (int i = 0; i < 200; ++i) deep = {"a", {}, {}, {deep}};
    EXPECT_FALSE(decoder.LoadFromBuffer(EncodeBinaryXml(deep)));
}

} // namespace
} // namespace bxml
