/*
 * Parses and prints numbers while a Turkish locale is in force, in property lists, rich text
 * markup and StringUtils::format, and expects a decimal point throughout.
 */
#include "tests/support/TurkishLocale.h"
#include "tests/support/uikit/KitTest.h"
#include "uikit/base/StringUtils.h"
#include "uikit/file/PropertyList.h"
#include "uikit/richtext/RichTextMarkup.h"

namespace cocos2d {
namespace {

TEST_F(KitTest, NumbersDoNotDependOnTheLocale) {
    const kivo::tests::TurkishLocale chosen;
    // The parser itself reads the <real>, spaces and plus sign included, while asFloat() converts
    // the <string>, so two conversions are covered.
    const Value list = parsePropertyList("<plist><dict><key>a</key><real> +0.5 </real><key>b</key><string>1.5</string>"
                                         "</dict></plist>",
                                         "list");
    ASSERT_EQ(list.getType(), Value::Type::MAP);
    EXPECT_EQ(list.asValueMap().at("a").asFloat(), 0.5f);
    EXPECT_EQ(list.asValueMap().at("b").asFloat(), 1.5f);
    const auto elements = ui::parseRichTextMarkup("<img=\"a.png\" scale=0.5>", "", 10, 0);
    ASSERT_EQ(elements.size(), 1u);
    EXPECT_EQ(dynamic_cast<ui::RichElementImage &>(*elements[0]).getScale(), 0.5f);
    EXPECT_EQ(StringUtils::format("%.1f", 0.5), "0.5");
}

} // namespace
} // namespace cocos2d
