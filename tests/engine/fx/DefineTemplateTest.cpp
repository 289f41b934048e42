/*
 * Checks how a template packs the values of named defines into a 64-bit key and unpacks them
 * again, and how a define map treats repeated names. Valid items take the next free bits of the
 * key in the order of the text, from bit 0 up, just as many as their range or number of options
 * needs. Encode stores a define as its position within its item, Decode turns the fields back into
 * values, and EnumerateKeys varies the cached items. The log is captured because a rejected value
 * or item shows up there while the call goes on.
 */
#include "tests/engine/fx/support/FxTestSupport.h"

#include "engine/fx/DefineMap.h"
#include "engine/fx/DefineTemplate.h"

#include <gmock/gmock.h>

#include <cstring>

namespace kivo::fx {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// E takes bit 0. C has five values and takes bits 1 to 3, as the value minus "min". N takes bits 4
// and 5, as the index of the option, so 40 is stored as 2.
constexpr char kTemplate[] = R"({
    "__check_code__": "00112233445566778899aabbCCDDEEFF",
    "E": {"type": "eitheror", "cache": true, "default": 0},
    "C": {"type": "const", "min": 0, "max": 4, "default": 3},
    "N": {"type": "enum", "options": [10, 20, 40], "cache": true, "default": 20}
})";

DefineMap Defines(std::initializer_list<std::pair<const char *, int>> values) {
    DefineMap defines;
    for (const auto &[name, value] : values) defines.Set(name, value, true);
    return defines;
}

// Copies the result to a std::map, so that comparisons depend on names and values alone. Decode
// must not return null here.
std::map<std::string, int> DecodeAll(const DefineTemplate &defineTemplate, uint64_t key) {
    auto defines = defineTemplate.Decode(key);
    return {defines->begin(), defines->end()};
}

TEST(DefineTemplate, EncodesADefineOfEachType) {
    test::LogCapture log;
    auto defineTemplate = DefineTemplate::FromText(kTemplate);
    ASSERT_TRUE(defineTemplate);
    EXPECT_EQ(FormatCheckCode(defineTemplate->GetCheckCode()), "00112233445566778899AABBCCDDEEFF");
    // This is 1 + 4 + 32 = 37: E is 1, C is 2 - 0, and N is the option at index 2. "Other" has no
    // item, so it leaves no trace in the key.
    const uint64_t key = 1 | 2 << 1 | 2 << 4;
    EXPECT_EQ(defineTemplate->Encode(Defines({{"E", 1}, {"C", 2}, {"N", 40}, {"Other", 9}})), key);
    EXPECT_EQ(DecodeAll(*defineTemplate, key),
              (std::map<std::string, int>{{"TRUE", 1}, {"FALSE", 0}, {"E", 1}, {"C", 2}, {"N", 40}}));
    // C = 3 gives 6, and N = 20 at index 1 gives 16, so the key is 22.
    EXPECT_EQ(defineTemplate->DefaultKey(), uint64_t(3 << 1 | 1 << 4));
    EXPECT_EQ(defineTemplate->Encode({}), defineTemplate->DefaultKey());
    EXPECT_THAT(log.Take(), IsEmpty()) << "an absent define is no error";

    // 5 is above the maximum of C, so the field gets the default 3 and the caller still has a
    // usable key.
    EXPECT_EQ(defineTemplate->Encode(Defines({{"C", 5}})), defineTemplate->DefaultKey());
    // Three bits can hold 5, though it is no value of C. Decode leaves such a define out of its
    // result.
    EXPECT_EQ(DecodeAll(*defineTemplate, 5 << 1).count("C"), 0u);
    EXPECT_THAT(log.Take(), ElementsAre("Encode #define C 5 failed, use default!", "Decode #define C failed"));
}

TEST(DefineTemplate, ListsTheKeysOfCachedDefines) {
    // The 99 must vanish, as the call replaces the contents of the vector.
    std::vector<uint64_t> keys{99};
    DefineTemplate::FromText(kTemplate)->EnumerateKeys(&keys);
    // C is not cached and keeps its default 3. The two values of E and the three options of N make
    // six keys, in which the later item changes fastest.
    const uint64_t c = 3 << 1;
    EXPECT_THAT(keys, ElementsAre(c, c | 1 << 4, c | 2 << 4, c | 1, c | 1 | 1 << 4, c | 1 | 2 << 4));
    // With a minimum of 1, the default 2 is stored as 2 - 1 = 1.
    DefineTemplate::FromText(R"({"C": {"type": "const", "min": 1, "max": 2, "default": 2}})")->EnumerateKeys(&keys);
    EXPECT_THAT(keys, ElementsAre(1)) << "only the default key";
}

TEST(DefineTemplate, ReadsBackWhatItWrites) {
    auto defineTemplate = DefineTemplate::FromText(kTemplate);
    uint32_t size = 0;
    auto text = defineTemplate->ToText(&size);
    ASSERT_TRUE(text);
    // The size includes the terminating zero.
    EXPECT_EQ(size, std::strlen(text.get()) + 1);
    auto again = DefineTemplate::FromText(text.get());
    uint32_t sizeAgain = 0;
    EXPECT_STREQ(again->ToText(&sizeAgain).get(), text.get());
    std::vector<uint64_t> keys, keysAgain;
    defineTemplate->EnumerateKeys(&keys);
    again->EnumerateKeys(&keysAgain);
    EXPECT_EQ(keys, keysAgain);
    // A template without items writes nothing and returns null.
    EXPECT_FALSE(DefineTemplate::FromText("{}")->ToText(&size));
}

TEST(DefineTemplate, SkipsInvalidItemsWithoutAGap) {
    // The member becomes item X, in front of a valid item E. "type" has to come first, a const
    // item needs a minimum below its maximum, and an enum item needs at least two options with the
    // default among them.
    const struct {
        const char *member, *message;
    } cases[] = {
        {"3", "DefineTemplate::FromText Error: item without type!"},
        {"[1]", "DefineTemplate::FromText Error: item without type!"},
        {R"({"type": 7})", "DefineTemplate::FromText Error: item without type!"},
        {R"({"default": 1, "type": "eitheror"})", "DefineTemplate::FromText Error: item without type!"},
        {R"({"type": "Const"})", "DefineTemplate::FromText Error: unknown item type Const!"},
        {R"({"type": "eitheror", "cache": true})",
         "DefineTemplate::FromText Error: eitheror item X without default value!"},
        {R"({"type": "const", "min": 1, "default": 1})",
         "DefineTemplate::FromText Error: const item X without default/min/max value!"},
        {R"({"type": "const", "min": 1, "max": "2", "default": 1})",
         "DefineTemplate::FromText Error: const item X without default/min/max value!"},
        {R"({"type": "const", "min": 1, "max": 2, "default": 3})",
         "DefineTemplate::FromText Error: Failed to add const item X!"},
        {R"({"type": "const", "min": 1, "max": 1, "default": 1})",
         "DefineTemplate::FromText Error: Failed to add const item X!"},
        {R"({"type": "enum", "options": [], "default": 1})",
         "DefineTemplate::FromText Error: enum item X without default/options!"},
        {R"({"type": "enum", "options": [1], "default": 1})",
         "DefineTemplate::FromText Error: Failed to add enum item X!"},
        {R"({"type": "enum", "options": [1, 2], "default": 3})",
         "DefineTemplate::FromText Error: Failed to add enum item X!"},
    };
    test::LogCapture log;
    for (const auto &c : cases) {
        auto defineTemplate = DefineTemplate::FromText(
            (std::string(R"({"X": )") + c.member + R"(, "E": {"type": "eitheror", "default": 0}})").c_str());
        EXPECT_THAT(log.Take(), ElementsAre(c.message)) << c.member;
        // E still has bit 0, so the rejected X has used up no bits. A gap would move E and give a
        // larger key.
        EXPECT_EQ(defineTemplate->Encode(Defines({{"E", 1}})), 1u) << c.member;
    }
    EXPECT_FALSE(DefineTemplate::FromText(R"({"E": nonsense})"));
    EXPECT_FALSE(DefineTemplate::FromText("[]"));
    // Malformed text, or text that is no object, gives no template at all. The message quotes the
    // text from where parsing stopped.
    EXPECT_THAT(log.Take(), ElementsAre("Error before: [nonsense}]", "Error before: [[]]"));
    // A check code that is too short is dropped, but the template is still created.
    EXPECT_EQ(DefineTemplate::FromText(R"({"__check_code__": "12"})")->GetCheckCode(), CheckCode{});
}

TEST(DefineTemplate, KeepsOldRulesThatStoredKeysDependOn) {
    // In an "eitheror" item, "cache" is ignored if it follows "default".
    std::vector<uint64_t> keys;
    DefineTemplate::FromText(R"({"E": {"type": "eitheror", "default": 7, "cache": true}})")->EnumerateKeys(&keys);
    // The default 7 counts as 1. Without the cache flag only the key of that default is listed,
    // not both 0 and 1.
    EXPECT_THAT(keys, ElementsAre(1));
    // If several options are equal, the first one is used.
    auto repeated = DefineTemplate::FromText(R"({"N": {"type": "enum", "options": [4, 4, 7], "default": 7}})");
    EXPECT_EQ(repeated->Encode(Defines({{"N", 4}})), 0u);
    EXPECT_EQ(DecodeAll(*repeated, 1)["N"], 4);
    // A field that crosses bit 63 loses its upper bits. A field beyond bit 63 has no effect.
    const char *wide = R"({"type": "const", "min": -2147483648, "max": 2147483647, "default": -2147483648})";
    std::string text = std::string(R"({"Bit": {"type": "eitheror", "default": 0}, "A": )") + wide + R"(, "B": )" +
                       wide + R"(, "C": )" + wide + "}";
    auto full = DefineTemplate::FromText(text.c_str());
    // A has 2^32 values and fills bits 1 to 32. Its maximum is stored as 2147483647 + 2147483648 =
    // 0xFFFFFFFF.
    EXPECT_EQ(full->Encode(Defines({{"A", 2147483647}})), uint64_t(0xFFFFFFFF) << 1);
    uint64_t key = full->Encode(Defines({{"B", 2147483647}, {"C", 5}}));
    EXPECT_EQ(key, uint64_t(0x7FFFFFFF) << 33);
    // B starts at bit 33 and keeps 31 of its 32 bits, so it is read back as 0x7FFFFFFF -
    // 2147483648 = -1. C would start at bit 65.
    EXPECT_EQ(DecodeAll(*full, key)["B"], -1);
}

TEST(DefineMap, OverwritesOnlyOnRequest) {
    DefineMap defines, other;
    int value = 0;
    // A new map already holds TRUE = 1 and FALSE = 0. Without permission to overwrite, Set returns
    // false and keeps the old value.
    EXPECT_FALSE(defines.Set("TRUE", 5, false));
    EXPECT_TRUE(defines.Get("TRUE", &value));
    EXPECT_EQ(value, 1);
    EXPECT_TRUE(defines.Set("TRUE", 5, true));
    other.Merge(defines, false);
    EXPECT_TRUE(other.Get("TRUE", &value));
    EXPECT_EQ(value, 1);
    other.Merge(defines, true);
    EXPECT_TRUE(other.Get("TRUE", &value));
    EXPECT_EQ(value, 5);
    // Merging a map into itself must leave its two entries as they are.
    other.Merge(other, true);
    EXPECT_EQ(other.Size(), 2u);
    other.Clear();
    // Clear removes the two initial entries as well.
    EXPECT_FALSE(other.Get("FALSE", &value));
}

} // namespace
} // namespace kivo::fx
