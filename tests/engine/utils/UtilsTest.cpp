/*
 * Checks the helpers reached through Utils::Instance() and the processor names from FindCpuName.
 * The expected results come from fixed tables, except for the timer and the parent process, which
 * are compared with the system's own clock and process status.
 */
#include "engine/utils/Utils.h"

#include "engine/framework/Clock.h"
#include "engine/utils/CpuInfo.h"
#include "engine/utils/xml/XmlDoc.h"
#include "tests/support/CapturedLog.h"

#include <gtest/gtest.h>

#include <fstream>

namespace kivo::utils {
namespace {

TEST(UtilsTest, FindsTheValueOfAnArgument) {
    // A key has to match a whole word, so -portx does not count as -port. A key at the end of the
    // text gives an empty string, which EXPECT_STREQ tells apart from the null of a missing key.
    struct Case {
        const char *key;
        const char *text;
        const char *value; // null: not found
    } cases[] = {
        {"-port", "a -portx -port 80", "80"},
        {"-x", "a -x", ""},
        {"-x", "-xx -x", ""},
        {"-x", "a b", nullptr},
        {"", "a b", nullptr},
        {"-x", nullptr, nullptr},
    };
    for (const Case &test : cases)
        EXPECT_STREQ(Utils::Instance().FindArgument(test.key, test.text), test.value) << test.key;
}

TEST(UtilsTest, EvaluatesArithmetic) {
    tests::CapturedLog log;
    // The entry with a null name ends the list. The first expression is 3 * 2 + 4 / 8 = 6.5.
    const Variable variables[] = {{"a", 3}, {"b", 4}, {nullptr, 0}};
    double value = 0;
    EXPECT_TRUE(Utils::Instance().Evaluate("a*2 + b/8", variables, value));
    EXPECT_EQ(value, 6.5);
    EXPECT_FALSE(Utils::Instance().Evaluate("a*", variables, value));
    EXPECT_TRUE(log.Has("[ERROR] Failed to eval"));
    // A failed evaluation leaves the earlier result in place.
    EXPECT_EQ(value, 6.5);
    EXPECT_TRUE(Utils::Instance().Evaluate("1+1", nullptr, value));
}

TEST(UtilsTest, CreatesDocumentsAndTimers) {
    XmlDoc document = Utils::Instance().CreateXmlDoc();
    EXPECT_TRUE(document->CreateRoot("settings"));
    EXPECT_TRUE(document->SetAttributeInt("", "width", 800));
    EXPECT_EQ(document->GetXmlText(), "<settings width=\"800\" />\r\n");

    // Read before the timer is created, so that the measured span cannot be shorter than the
    // timer's.
    const double begin = sys::GetTimeMs();
    auto timer = Utils::Instance().CreateTimer2();
    const double elapsed = timer->GetElapsed();
    EXPECT_LE(elapsed, sys::GetTimeMs() - begin + 1); // the timer starts at a whole millisecond
    EXPECT_FALSE(timer->CheckElapsed(1e6f));
}

TEST(UtilsTest, FindsTheParentProcess) {
    std::string parent;
    // Reads word by word; the word after the PPid: label is the parent's number.
    std::ifstream status("/proc/self/status");
    while (status >> parent && parent != "PPid:") {
    }
    status >> parent;
    EXPECT_EQ(std::to_string(Utils::Instance().GetParentProcessId()), parent);
}

TEST(CpuInfoTest, NamesOldProcessors) {
    EXPECT_EQ(FindCpuName("GenuineIntel", 6, 5), "Intel Pentium-II");
    EXPECT_EQ(FindCpuName("GenuineIntel", 6, 9), "Unknown");
    EXPECT_EQ(FindCpuName("AuthenticAMD", 5, 12), "AMD K6-3");
    EXPECT_EQ(FindCpuName("CyrixInstead", 1, 1), "Cyrix");
    EXPECT_EQ(FindCpuName("", 0, 0), "Unknown");
}

} // namespace
} // namespace kivo::utils
