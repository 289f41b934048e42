/*
 * Translates between `RecognizeRequest` and `RecognizeResult` and what the speech services send
 * and receive. `MakeRequestUrl` puts the user, the token and the language into the query, while
 * the audio itself travels in the body. `ParseResponse` accepts the field names of both services
 * in one pass, so the caller need not know which of them answered.
 */
#include "engine/voice/speech/SpeechProtocol.h"

#include "engine/common/ByteText.h"
#include "engine/common/Json.h"

namespace kivo::voice {

// Limits the encoded text to 1023 characters and silently drops the rest. The length is checked
// for whole pieces, so an escape is never cut: after 1022 characters a plain letter still fits,
// but a three-character escape would make 1025 and ends the loop.
static std::string UrlEncode(std::string_view text) {
    constexpr size_t kLongest = 1023;
    std::string encoded;
    for (const char c : text) {
        const std::string piece = c == ' ' ? "+" : common::EncodePercent({&c, 1});
        if (encoded.size() + piece.size() > kLongest) break;
        encoded += piece;
    }
    return encoded;
}

std::string MakeRequestUrl(std::string_view url, const RecognizeRequest &request) {
    // The comparison is exact, so any other language, even an empty one or "English", is sent as
    // "zh".
    const char *language = request.language == "english" ? "en" : request.language == "cantonese" ? "ct" : "zh";
    // `url` is used as it is and must not have a query yet, because the "?" is added here.
    return std::string(url) + "?cuid=" + UrlEncode(request.userId) + "&token=" + UrlEncode(request.token) +
           "&lan=" + language;
}

RecognizeResult ParseResponse(std::string_view json) {
    const common::Json root = common::JsonParse(std::string(json));
    if (!cJSON_IsObject(root.get())) return Failure("The answer is no JSON object");
    RecognizeResult result;
    for (const cJSON *member = root->child; member; member = member->next) {
        const std::string_view key = member->string;
        if (key == "err_no" || key == "ret_code") result.code = member->valueint;
        if ((key == "err_msg" || key == "ret_msg") && cJSON_IsString(member)) result.message = member->valuestring;
        if (key != "result" || !cJSON_IsArray(member)) continue;
        for (const cJSON *text = member->child; text; text = text->next)
            if (cJSON_IsString(text)) result.results.push_back(text->valuestring);
    }
    // Recognized texts count more than the code. A reply with code 7 and one text becomes a
    // success with code 0, while an array without strings leaves the code at 7.
    if (!result.results.empty()) result.code = 0;
    return result;
}

} // namespace kivo::voice
