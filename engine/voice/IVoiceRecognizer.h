#pragma once

#include <cstdint>
#include <stop_token>
#include <string>
#include <vector>

namespace kivo::voice {

struct RecognizeRequest {
    std::string path; // of the machine
    int32_t rate = 8000;
    int32_t option = 1;               // no service uses it
    std::string language = "chinese"; // or "english", "cantonese"
    std::string format = "wav";
    std::string token, userId; // its own copies: the recogniser's may change while it runs
};

struct RecognizeResult {
    int32_t code = 0; // 0 is success, -1 a failure on this side, anything else the service's own
    std::string message;
    std::vector<std::string> results;
};

// Sends a recording to a speech service, and gets text back. It logs nothing. Main thread, but for Recognize.
class IVoiceRecognizer {
public:
    virtual ~IVoiceRecognizer() = default;

    virtual bool Initialize(const char *token, const char *userId) = 0;
    virtual bool IsInit() const = 0; // never
    virtual const char *GetToken() const = 0;
    virtual const char *GetUserId() const = 0;
    virtual void SetUserId(const char *userId) = 0;

    // Blocks for the whole exchange. Any number of threads at once.
    virtual RecognizeResult Recognize(const RecognizeRequest &request, std::stop_token stop) const = 0;
    virtual const char *GetName() const = 0;
    virtual const char *GetUrl() const = 0;
    // The longest recording that the service takes, in ms. Not enforced here.
    virtual int32_t GetTimeLimit() const = 0;
};

} // namespace kivo::voice
