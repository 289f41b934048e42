#pragma once

#include <cstdint>
#include <stop_token>
#include <string>
#include <vector>

namespace kivo::voice {

struct RecognizeRequest {
    std::string path; // on disk
    int32_t rate = 8000;
    int32_t option = 1;               // not used by any service
    std::string language = "chinese"; // or "english", "cantonese"
    std::string format = "wav";
    std::string token, userId; // copies, because those of the recognizer may change during the request
};

struct RecognizeResult {
    int32_t code = 0; // 0: success; -1: failure on this side; others: codes of the service
    std::string message;
    std::vector<std::string> results;
};

// Sends a recording to a speech service, which returns text. Does not write to the log. Main thread only, except for
// Recognize.
class IVoiceRecognizer {
public:
    virtual ~IVoiceRecognizer() = default;

    virtual bool Initialize(const char *token, const char *userId) = 0;
    virtual bool IsInit() const = 0; // always false
    virtual const char *GetToken() const = 0;
    virtual const char *GetUserId() const = 0;
    virtual void SetUserId(const char *userId) = 0;

    // Blocks until the service has replied. Several threads may call this at the same time.
    virtual RecognizeResult Recognize(const RecognizeRequest &request, std::stop_token stop) const = 0;
    virtual const char *GetName() const = 0;
    virtual const char *GetUrl() const = 0;
    // The longest recording that the service takes, in ms. Not enforced here.
    virtual int32_t GetTimeLimit() const = 0;
};

} // namespace kivo::voice
