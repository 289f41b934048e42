/*
 * Checks a recognition request, uploads its voice file and turns the reply into a result.
 * `Recognize` tests what is the same for each service and then calls the virtual `DoRecognize`,
 * which for HTTP services posts the whole file in one transfer. This can run on a worker thread,
 * so it takes the credentials from the request and not from the members, which the main thread may
 * change. Problems are returned as failures with a message.
 */
#include "engine/voice/speech/VoiceRecognizers.h"

#include "engine/http/Transfer.h"
#include "engine/voice/VoiceFile.h"
#include "engine/voice/speech/SpeechProtocol.h"
#include "platform/Files.h"

namespace kivo::voice {

static constexpr size_t kMaxResponseSize = 1 << 20;

// Neither argument may be null, because a `std::string` cannot be assigned from a null pointer.
bool BaseVoiceRecognizer::Initialize(const char *token, const char *userId) {
    token_ = token;
    userId_ = userId;
    return true;
}

RecognizeResult BaseVoiceRecognizer::Recognize(const RecognizeRequest &request, std::stop_token stop) const {
    if (request.token.empty()) return Failure("Recognize token is empty");
    if (platform::FindPathNoCase(request.path).empty()) return Failure(request.path + "not exist");
    return DoRecognize(request, stop);
}

HttpVoiceRecognizer::HttpVoiceRecognizer(const char *setting, std::string_view host, const char *path)
    : setting_(setting) {
    // The paths start with a slash, so one at the end of the host is removed: a host ending in
    // ":80/" and "/server_api" give ":80/server_api".
    if (host.ends_with('/')) host.remove_suffix(1);
    if (!host.empty()) url_ = std::string(host) + path;
}

RecognizeResult HttpVoiceRecognizer::DoRecognize(const RecognizeRequest &request, std::stop_token stop) const {
    // The file is read before the address is checked, so if both are missing, the message is about
    // the file.
    std::optional<std::string> file = ReadVoiceFile(request.path);
    if (!file) return Failure("Failed to open file " + request.path);
    if (url_.empty()) return Failure(std::string("The setting voice/") + setting_ + " is empty");

    const http::Response response = http::Transfer({.url = MakeRequestUrl(url_, request),
                                                    .headers = {"Content-Type: " + GetContentType(request)},
                                                    .body = std::move(file),
                                                    .sizeLimit = kMaxResponseSize},
                                                   stop);
    if (!response.error.empty()) return Failure(response.error);
    // A code from the service is kept whatever the status is. Status 500 with code 7 returns the
    // service's own code and message, but status 500 with code 0 and no texts becomes a failure
    // below.
    RecognizeResult result = ParseResponse(response.body);
    // An error page that happens to be JSON is not a success.
    if (response.status >= 300 && result.code == 0 && result.results.empty())
        return Failure("The service answered with status " + std::to_string(response.status));
    return result;
}

} // namespace kivo::voice
