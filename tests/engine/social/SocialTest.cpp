// Tests the module without a channel library. The game `social` tests it with one.
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Surface.h"
#include "engine/social/Sharing.h"
#include "engine/social/SocialModule.h"
#include "engine/social/farrowsdk/Bridge.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/Script.h"

namespace kivo::social {
namespace {

using namespace tests;
using farrowsdk::SdkEvent;

const bool usesScripts = UseInterpreter(CreateScriptModule);

TEST(Social, ReturnsDefaultsWithoutALibrary) {
    CapturedLog log;
    ASSERT_EQ(Execute("import social\nc = social.get_channel()"), "");
    ExpectResults({
        {"c is social.get_channel(1, 2), str(c), c.is_init, c.is_login, c.udid, c.available_pay_channels",
         "(True, '', False, False, '', '')"},
        {"c.initialize('a'), c.login(), c.get_prop_int('k', 5), c.get_prop_str('k'), c.get_pay_channel_by_pid('p')",
         "(None, None, 0, '', None)"},
        {"c.order_product('p', 'o'), c.has_product('p'), c.get_checked_orders(), c.reg_product('p', 'n', 1, 1, {'a': "
         "'b'})",
         "(True, False, (), None)"},
        {"c.try_exit(), c.get_ruvo_performance(), c.telvo('{}'), c.show_compact_view([1]), "
         "social.qzsdk_has_share_app(3)",
         "(False, -1, 0, None, False)"},
        {"c.reg_product('p', 'n', 1, 1, [])", "TypeError: Type of fifth parameter must be dict"},
        {"c.reg_product('p', 'n', 1, 1, {'a': 1})",
         "TypeError: Type of fifth parameter must be dict with key type string and value type string."},
        {"c.order_product_ex('p', 'o')", "TypeError: function takes at least 3 arguments (2 given)"},
        {"social.channel()", "Invalid Channel"},
        {"social.channel().login()", "RuntimeError: Invalid Channel"},
        {"social.channel().name", "RuntimeError: Invalid Channel"},
    });
    DispatchSdkEvents();
    EXPECT_TRUE(log.Lines().empty());
}

TEST(Social, AttributesRefuseInvalidValues) {
    ASSERT_EQ(Execute("import social\nc = social.get_channel()\nc.price_locale_ids = 'CNY', 'USD'"), "");
    EXPECT_THAT(Execute("c.price_locale_ids = 'EUR', 1"), testing::StartsWith("TypeError"));
    EXPECT_EQ(Evaluate("c.price_locale_ids"), "('CNY', 'USD')");
    EXPECT_EQ(Execute("c.login_callback = c.order_callback = len; c.login_callback = 5; del c.order_callback\n"
                      "del c.price_locale_ids"),
              "");
    EXPECT_EQ(Evaluate("c.price_locale_ids, c.login_callback, c.order_callback"), "(None, None, None)");
}

TEST(Social, CallsCallbacksForEventsOfOtherPlatforms) {
    ASSERT_EQ(Execute("import social\nc = social.get_channel()\ncalls = []\ndef note(*given): calls.append(given)\n"
                      "c.web_view_callback = c.code_scanner_callback = c.is_tovel_updated_callback = note"),
              "");
    EXPECT_EQ(Evaluate("social.qzsdk_set_share_callback(note), social.qzsdk_set_share_callback(5)"), "(True, False)");
    using Shared = SdkEvent::ShareResult;
    const SdkEvent events[] = {
        {SdkEvent::WebView, std::pair<std::string, std::string>("a", "b")},
        {SdkEvent::CodeScanner, std::pair<int32_t, std::string>(4, "code")},
        {SdkEvent::Kind(7), 1},
        {SdkEvent::TovelUpdated, true},
        {SdkEvent::Share, Shared{"Weixin", true, ""}},
        {SdkEvent::Share, Shared{"weibo", false, "no"}},
    };
    for (const SdkEvent &event : events) farrowsdk::PushEvent(event);
    DispatchSdkEvents();
    EXPECT_EQ(Evaluate("calls"), "[('a', 'b'), (4, 'code'), (True,), (3, 0, ''), (0, 1, 'no')]");
}

TEST(Social, ThumbnailsFitIntoASquare) {
    image::ImageLoader::Instance();
    const std::array<uint32_t, 4> cases[] = {
        {1280, 720, 120, 67}, {121, 121, 120, 120}, {100, 80, 100, 80}, {4000, 10, 0, 0}};
    for (const auto &[width, height, fitWidth, fitHeight] : cases) {
        const auto fit = FitSurface(std::make_shared<image::Surface>(width, height, image::PF_A8R8G8B8, 0), 120);
        EXPECT_EQ(fit ? fit->GetWidth() : 0, fitWidth);
        EXPECT_EQ(fit ? fit->GetHeight() : 0, fitHeight);
    }
}

} // namespace
} // namespace kivo::social
