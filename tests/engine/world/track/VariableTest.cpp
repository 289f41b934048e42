/*
 * Checks how typed variables and key curves are read from text values and XML. A variable either
 * holds one value, which only the getter of its type returns, or keys that are sampled by time.
 * The keys come from the variable's own children or from another element that its Value names, and
 * the same tree is read in text and binary form to show that both give equal results.
 */
#include "engine/world/track/Variable.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/track/CurveXml.h"
#include "tests/support/XmlFile.h"

#include <gtest/gtest.h>

namespace kivo::world {
namespace {

Variable Parsed(std::string_view type, std::string_view value) {
    Variable variable;
    variable.Parse("name", type, value, {});
    return variable;
}

// The getter's answer decides whether value is read: it has no initial value, so it is used only
// after true, and a refusal becomes nullopt.
template <class T>
std::optional<T> Ask(const Variable &variable, bool (Variable::*get)(T &) const) {
    T value;
    return (variable.*get)(value) ? std::optional(value) : std::nullopt;
}

// The first colour component lands in the top byte, so 1,2,3,4 gives 0x01020304. A Bool other than
// true in any case, such as yes, is false rather than missing. Type names do respect case: bool is
// Unknown.
TEST(Variable, ReturnsValuesOnlyForItsType) {
    EXPECT_EQ(Ask(Parsed("String", std::string(300, 'x')), &Variable::GetString), std::string(300, 'x'));
    EXPECT_EQ(Ask(Parsed("Vector", "1,2,3"), &Variable::GetVector), math3d::Vector3(1, 2, 3));
    EXPECT_EQ(Ask(Parsed("Color", "1,2,3,4"), &Variable::GetColor), math3d::Color32(0x01020304));
    EXPECT_EQ(Ask(Parsed("Real", "0.5"), &Variable::GetReal), 0.5f);
    EXPECT_EQ(Ask(Parsed("Bool", "TRUE"), &Variable::GetBool), true);
    EXPECT_EQ(Ask(Parsed("Bool", "yes"), &Variable::GetBool), false);
    EXPECT_EQ(Ask(Parsed("Rotation", "1,2,3,4"), &Variable::GetRotation), (math3d::Quaternion{1, 2, 3, 4}));
    EXPECT_EQ(Ask(Parsed("Integer", "-7"), &Variable::GetInteger), -7);
    EXPECT_EQ(Ask(Parsed("Enum", "3"), &Variable::GetEnum), 3);

    EXPECT_EQ(Ask(Parsed("Enum", "3"), &Variable::GetInteger), std::nullopt);
    EXPECT_EQ(Ask(Parsed("Direction", "1,2,3,4"), &Variable::GetRotation), std::nullopt);
    EXPECT_EQ(Parsed("bool", "true").GetType(), VariableType::Unknown);
}

TEST(Variable, ReadsKeysFromNamedElementsOrChildren) {
    const auto key = [](float time, BinaryXmlValue value) {
        return BinaryXmlNode{"Frame", {{"Time", time}, {"Value", value}}};
    };
    // A finds its keys in Ramp, beside Variables. Ramp climbs from 0 to 8 in 2 units of time and
    // repeats, so 2.5 is read as 0.5 and gives 2. The keys of B are listed backwards on purpose:
    // sampling must not depend on their order in the file.
    const BinaryXmlNode tree = {"Uniforms",
                                {},
                                {},
                                {{"Variables",
                                  {},
                                  {},
                                  {{"A", {{"Type", "FloatKeyFrame"}, {"Name", "alpha"}, {"Value", "Ramp"}}},
                                   {"B", {{"Type", "BoolKeyFrame"}}, {}, {key(1, true), key(0, false)}},
                                   {"C", {{"Type", "ColorKeyFrame"}, {"Value", ""}}, {}, {key(3, "255,1,2,3")}},
                                   {"D"}}},
                                 {"Ramp", {{"ChangeType", 3}}, {}, {key(0, 0.f), key(2, 8.f)}}}};

    for (const std::string &bytes : {tests::EncodeTextXml(tree), EncodeBinaryXml(tree)}) {
        std::vector<Variable> variables;
        {
            // The document is destroyed with this block, so the checks below need variables that
            // keep their own data.
            utils::XmlDoc document;
            ASSERT_TRUE(document.LoadFromMemory(bytes));
            ReadVariables(document, variables);
        }
        ASSERT_EQ(variables.size(), 4u);
        float number = 0;
        EXPECT_TRUE(variables[0].GetFloatAt(number, 2.5f));
        EXPECT_EQ(number, 2);
        EXPECT_EQ(variables[0].GetName(), "alpha");

        for (const auto &[time, expected] : {std::pair(0.5f, false), {1.f, true}, {2.f, true}, {-1.f, false}}) {
            // Starting from the opposite value proves that the getter wrote the flag.
            bool flag = !expected;
            EXPECT_TRUE(variables[1].GetBoolAt(flag, time));
            EXPECT_EQ(flag, expected) << time;
        }
        EXPECT_FALSE(variables[1].GetFloatAt(number, 0));
        EXPECT_TRUE(variables[1].IsAnimated());

        math3d::Color32 color;
        EXPECT_TRUE(variables[2].GetColorAt(color, 100));
        EXPECT_EQ(color.value, 0xFF010203);
        EXPECT_FALSE(variables[2].IsAnimated());
        EXPECT_EQ(variables[3].GetName(), "Unknown");
    }
}

// The default depends on the type: a number is 1 and a vector is zero, so halfway to 2,4,6 lies
// 1,2,3. Three components do not make a colour, which therefore becomes white.
TEST(CurveXml, KeysWithoutAValueUseTheDefault) {
    utils::XmlDoc document;
    ASSERT_TRUE(document.LoadFromMemory(R"(<C><K/><K Time="1" Value="2,4,6"/></C>)"));
    KeyCurve numbers;
    ColorKeyCurve colors;
    VectorKeyCurve vectors;
    ReadCurve(document, numbers);
    ReadCurve(document, colors);
    ReadCurve(document, vectors);
    EXPECT_EQ(numbers.Sample(0), 1);
    EXPECT_EQ(colors.Sample(1).value, 0xFFFFFFFF);
    EXPECT_EQ(vectors.Sample(0.5f), math3d::Vector3(1, 2, 3));
}

} // namespace
} // namespace kivo::world
