/*
 * Tests the parts that prepare a session: the configuration from file and settings, single HTTP
 * requests, the session id, the color settings, and the choice of line and address. The first
 * tests work with files in the temporary folder and answers of the fake service; the last three
 * need neither and call plain functions and classes.
 */
#include "lanternplay/live/service/HttpTask.h"
#include "lanternplay/live/service/StartUp.h"
#include "lanternplay/live/session/LineChoice.h"
#include "tests/lanternplay/live/LiveTest.h"

namespace kivo::lanternplay {
namespace {

using ServiceTest = LiveTest;
// Relative to the configuration folder, which LiveTest points to its temporary folder.
const std::string kSettings = "Ostrel/Ruvo/RuvoPlayer/";

TEST_F(ServiceTest, KeepsDefaultsForMissingSettings) {
    folder.Write(kSettings + "LinkKeyOffset", "-3\n");
    folder.Write(kSettings + "LinkServer", "link");
    folder.Write(kSettings + "AccountSuffix", "@x");
    folder.Write(kSettings + "PullPrefix2", "http://pull");
    // Values are taken one by one, so an empty host element keeps its default beside a valid query
    // address. A file that is cut off or has another root element changes nothing.
    for (const auto &[file, host, query] :
         {std::tuple("<talk><querycgi>q/r</querycgi><live_cgi_server>h</live_cgi_server></talk>", "h", "q/r"),
          {"<talk><live_cgi_server/><querycgi>q</querycgi></talk>", "127.0.0.1", "q"},
          {"<talk><querycgi>q</querycgi>", "127.0.0.1", "127.0.0.1/query"},
          {"<other><querycgi>q</querycgi></other>", "127.0.0.1", "127.0.0.1/query"}}) {
        folder.Write("ruvoplayer.xml", file);
        PlayerConfig config;
        config.Load(folder.Path());
        // The key offset wraps to a byte, so -3 becomes 253. The first pull prefix stays empty and
        // must not match, although each text begins with an empty one.
        EXPECT_THAT(config, FieldsAre(host, query, "link", 253, "@x", ElementsAre("", "http://pull"))) << file;
        EXPECT_TRUE(config.IsPullAddress("http://pull/a"));
        EXPECT_FALSE(config.IsPullAddress("http://other/a"));
    }
}

TEST_F(ServiceTest, ReadsTheExampleOfTheDocumentation) {
    std::ifstream page(PLAYER_PAGE);
    std::string line, example;
    // Skips to the first XML block of the page. Without one the example stays empty and the checks
    // below fail.
    while (std::getline(page, line) && line != "```xml") {
    }
    while (std::getline(page, line) && line != "```") example += line + '\n';
    folder.Write("ruvoplayer.xml", example);
    PlayerConfig config;
    config.Load(folder.Path());
    EXPECT_EQ(config.live_cgi_server, "live.example.com");
    EXPECT_EQ(config.querycgi, "reports.example.com/query");
}

TEST_F(ServiceTest, RequestsGoToTheServiceAndHaveASizeLimit) {
    HttpTask odd(service, "file:///a b?c=\r\n\x7F%41\"");
    odd.Run({});
    // Spaces and control characters are escaped, while the existing %41 and the quote stay as they
    // are. The file address becomes a path below the service's host.
    EXPECT_THAT(fake.Requests(""), ElementsAre("/file:///a%20b?c=%0D%0A%7F%41\""));
    // The limit of 16 MiB is inclusive. One byte more keeps status 200 but sets an error result
    // and discards the body; being odd, that size is recognised by its remainder.
    for (const size_t size : {16 << 20, (16 << 20) + 1}) {
        fake.Set("/large", {200, std::string(size, 'x')});
        HttpTask large(service, fake.Url() + "/large");
        large.Run({});
        EXPECT_EQ(large.GetResponse().status, 200);
        EXPECT_EQ(large.GetResponse().result != 0, size % 2 != 0);
        EXPECT_EQ(large.GetResponse().body.size(), size % 2 ? 0 : size);
    }
}

TEST_F(ServiceTest, SessionIdComesFromTheHostTheSettingsOrTheService) {
    fake.Set("/sid", {503, "busy"});
    // A failed request gives an empty id and is not remembered. The next answer is, with its white
    // space, so "second" causes no further request.
    EXPECT_EQ(ObtainSid(service, ReadVideoInfo("["), {}), "");
    fake.Set("/sid", {200, " new\r\n"});
    for (const char *start : {"first", "second"})
        EXPECT_EQ(ObtainSid(service, ReadVideoInfo("{}"), {}), " new\r\n") << start;
    folder.Write(kSettings + "SID", std::string(2000, 's'));
    // An id from the settings is cut to 1023 characters, and one given by the host takes
    // precedence over it.
    EXPECT_EQ(ObtainSid(service, ReadVideoInfo("{}"), {}), std::string(1023, 's'));
    EXPECT_EQ(ObtainSid(service, ReadVideoInfo(R"({"sid": "own"})"), {}), "own");
    EXPECT_THAT(fake.Requests(""), ElementsAre("/sid?sid=&t=1700000&src=", "/sid?sid=&t=1700000&src=pcsdk"));
}

TEST_F(ServiceTest, LocalColorSettingsOverrideThoseOfTheService) {
    fake.Set("/picenhparam?version=100001&tag=33&livetype=game",
             {500, R"({"pic_enh_stage_4": {"UsmSharpen": {"enable": 1, "level": "9"},
                       "AdjustLuamAndContrast": {"increament": 5, "contrastLevel": 6}}})"});
    const auto obtain = [&](const char *file) {
        folder.Write("ImageEnhancer.conf", file);
        return ObtainColorEnhanceConfig(service, 33, folder.Path(), {});
    };
    // The body is used despite status 500. A level given as text is ignored, which leaves the
    // default 4.
    EXPECT_THAT(obtain(""), FieldsAre(false, true, 0, 2, 1, 4, 0, 5, 6));
    EXPECT_THAT(obtain(R"({"use_dxva": 1})"), FieldsAre(true, false, 0, 2, 1, 4, 0, 5, 6));
    // A local "pic_enh_stage_4" replaces the service's block as a whole: the sharpening falls back
    // to 0 and the contrast from 6 to 4.
    EXPECT_THAT(obtain(R"({"pic_enh_stage_4": {"AdjustSaturation": {"enable": 2, "level": 3}}})"),
                FieldsAre(false, false, 2, 3, 0, 4, 0, 0, 4));
}

TEST(VideoInfo, UrlParametersOverrideTheMembers) {
    const VideoInfo info =
        ReadVideoInfo(R"({"playurl": "x://y?file=12&minjitter=5", "file": 3, "canfwd": 0, "udp": 1, "cuteid": "7"})");
    // The file comes from the address, 12 instead of 3. An id given as text counts as 0, and
    // "canfwd": 0 leaves the default 1.
    EXPECT_EQ(std::tie(info.file, info.udpJoin, info.cuteid), std::tuple(12, false, 0));
    EXPECT_THAT(info.tuning, FieldsAre(1, 1, 3000, 5, 400, 30));
}

TEST(LineChoice, AFailedLineIsNotUsedForAWhile) {
    LineChoice lines;
    lines.SetLines({"c", "b", "a"});
    EXPECT_EQ(lines.PickRetryCdn("c", 0), "b");
    for (const auto &[line, time] : {std::pair("c", 10), {"b", 10}, {"a", 20}}) lines.MarkFailed(line, time);
    // A line stays blocked until more than 30000 has passed since its failure: "b", marked at 10,
    // is still out at 30010 and back at 30011.
    EXPECT_EQ(lines.PickRetryCdn("c", 30010), "");
    EXPECT_EQ(lines.PickRetryCdn("c", 30011), "b");
    EXPECT_EQ(lines.PickRetryCdn("c", 40000), "b");
}

TEST(AddressChoice, UsesTheFirstAddressBeforeTheOthers) {
    AddressChoice addresses;
    EXPECT_EQ(addresses.PickIpUrl(), "");
    addresses.SplitMultiIpUrl("http://1.2.3.4//5.6.7.8/256.1.1.1/9.9.9.9/a.flv?k=1");
    addresses.SplitMultiIpUrl("rtmp://4.4.4.4/host/a");
    for (const std::string address : {"1.2.3.4", "5.6.7.8", "1.2.3.4"})
        EXPECT_EQ(addresses.PickIpUrl(), "http://" + address + "/256.1.1.1/9.9.9.9/a.flv?k=1");
    // The last number is 2^32 + 1, which would pass as 1 if it overflowed 32 bits.
    for (const char *text : {"1.2.3", "1.2.3.4.5", "1.2.3.x", "1.2.3.4294967297"}) EXPECT_FALSE(IsDottedIPv4(text));
}

} // namespace
} // namespace kivo::lanternplay
