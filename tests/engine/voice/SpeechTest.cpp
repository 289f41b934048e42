/*
 * Checks the way of a speech request from its URL to the parsed answer. The protocol tests call
 * MakeRequestUrl and ParseResponse directly. The SpeechTest cases configure a new Voice from XML
 * and let a recognizer send a small file to a local HttpServer, which keeps the request for
 * inspection. Show turns each result into one string, so a single comparison covers code, message
 * and texts.
 */
#include "engine/utils/xml/XmlDoc.h"
#include "engine/voice/Voice.h"
#include "engine/voice/speech/SpeechProtocol.h"
#include "tests/support/HttpServer.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

namespace kivo::voice {
namespace {

using testing::HasSubstr;
using tests::HttpServer;

// Returns "code|message|text|text".
std::string Show(const RecognizeResult &result) {
    std::string text = std::to_string(result.code) + '|' + result.message;
    for (const std::string &found : result.results) text += '|' + found;
    return text;
}

TEST(SpeechProtocol, BuildsTheUrl) {
    // The language has to match in case too: "English" falls back to zh just like an empty one.
    for (auto [language, code] : {std::pair("english", "en"), {"cantonese", "ct"}, {"English", "zh"}, {"", "zh"}})
        EXPECT_EQ(MakeRequestUrl("u", {.language = language, .token = "a.b&c=9", .userId = "Z é"}),
                  std::string("u?cuid=Z+%C3%A9&token=a%2Eb%26c%3D9&lan=") + code);
    // Both values are cut to 1023 encoded characters. The token has room for "ab" after the 1021.
    // In the user id the dot would become %2E and need three, so it is dropped whole, and the "a"
    // after it does not slip in.
    const std::string most(1021, 'x');
    EXPECT_EQ(MakeRequestUrl("", {.token = most + "abc", .userId = most + ".a"}),
              "?cuid=" + most + "&token=" + most + "ab&lan=zh");
}

TEST(SpeechProtocol, ParsesTheAnswer) {
    // With both codes present ret_code wins, and a ret_msg that is no string leaves err_msg in
    // place. Entries of the result that are not strings are skipped. The 100000 brackets must end
    // in an error, not in a stack overflow.
    const std::pair<std::string, const char *> cases[] = {
        {R"({"err_no": 3300, "err_msg": "bad"})", "3300|bad"},
        {R"({"err_no": 7, "result": ["one", 2, "\u4e09"]})", "0||one|三"},
        {R"({"ret_code": 0, "ret_msg": "fine", "result": []})", "0|fine"},
        {R"({"err_no": 1, "ret_code": 2, "err_msg": "a", "ret_msg": 5, "ERR_NO": 9, "result": {"x": "y"}})", "2|a"},
        {"", "-1|The answer is no JSON object"},
        {R"(["result"])", "-1|The answer is no JSON object"},
        {std::string(100000, '['), "-1|The answer is no JSON object"},
    };
    for (const auto &[json, expected] : cases) EXPECT_EQ(Show(ParseResponse(json)), expected) << json.substr(0, 80);
}

class SpeechTest : public testing::Test {
protected:
    // The explicit length keeps the zero byte, which would otherwise end the text after "a".
    SpeechTest() { folder.Write("said", {"a\0b", 3}); }

    std::string RecognizeWith(const char *kind, const std::string &settings, const RecognizeRequest &asked) {
        utils::XmlDoc config;
        config.LoadFromMemory("<kivo><voice " + settings + "/></kivo>");
        Voice voice;
        voice.Configure(config);
        return Show(voice.GetRecognizer(kind)->Recognize(asked, {}));
    }

    tests::TempFolder folder;
    const RecognizeRequest request{.path = "said", .rate = 16000, .format = "amr", .token = "secret", .userId = "me"};
};

TEST_F(SpeechTest, SendsARequestToEachService) {
    const HttpServer server(200, R"({"result": ["hello"]})");
    testing::internal::CaptureStderr();
    EXPECT_EQ(RecognizeWith("baidu", "BaiduUrl='" + server.Url() + "'", request), "0||hello");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    // The last pattern is the blank line after the headers plus the three bytes of the file, so
    // the body has to pass its zero byte unchanged.
    EXPECT_THAT(server.Request(), AllOf(HasSubstr("POST /server_api?cuid=me&token=secret&lan=zh HTTP"),
                                        HasSubstr("\nContent-Type: audio/amr; rate=16000\r"),
                                        HasSubstr("\nContent-Length: 3\r"), HasSubstr(std::string("\n\r\na\0b", 6))));
    // The setting ends in a slash here, and the path must still start with a single one.
    EXPECT_EQ(RecognizeWith("ostrel", "OstrelUrl='" + server.Url() + "/'", request), "0||hello");
    EXPECT_THAT(server.Request(),
                AllOf(HasSubstr("POST /OstrelASR/Offline?cuid="), HasSubstr("\nContent-Type: audio\r")));
}

TEST_F(SpeechTest, FailuresHaveACodeAndAMessage) {
    // These calls have several faults at once, which fixes the order of the checks: the token
    // comes before the file. A folder exists but cannot be opened, hence its own message.
    EXPECT_EQ(RecognizeWith("baidu", "", {.path = "none"}), "-1|Recognize token is empty");
    EXPECT_EQ(RecognizeWith("baidu", "", {.path = "none", .token = "t"}), "-1|nonenot exist");
    EXPECT_EQ(RecognizeWith("baidu", "", {.path = ".", .token = "t"}), "-1|Failed to open file .");
    EXPECT_EQ(RecognizeWith("ostrel", "BaiduUrl='http://127.0.0.1'", request),
              "-1|The setting voice/OstrelUrl is empty");
    EXPECT_EQ(RecognizeWith("unknown", "", request), "0|");

    // The temporary server is gone after this statement, so the request fails to connect. The
    // token is part of the URL and must not reach the message.
    const std::string gone = HttpServer(0).Url();
    EXPECT_THAT(RecognizeWith("baidu", "BaiduUrl='" + gone + "'", request),
                AllOf(HasSubstr("-1|Could"), Not(HasSubstr("secret"))));
    // An error code in the body counts more than the status, as 400 with 3302 shows. The last body
    // is valid JSON padded with 1 MiB of spaces, so its size alone is the reason to refuse it.
    const std::tuple<int, std::string, const char *> answers[] = {
        {500, "{}", "-1|The service answered with status 500"},
        {400, R"({"err_no": 3302})", "3302|"},
        {200, "<html>", "-1|The answer is no JSON object"},
        {200, "{}" + std::string(1 << 20, ' '), "-1|The answer is too large"},
    };
    for (const auto &[status, body, expected] : answers) {
        const HttpServer server(status, body);
        EXPECT_EQ(RecognizeWith("baidu", "BaiduUrl='" + server.Url() + "'", request), expected);
    }
}

} // namespace
} // namespace kivo::voice
