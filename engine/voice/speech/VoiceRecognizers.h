#pragma once

#include "engine/voice/IVoiceRecognizer.h"

namespace kivo::voice {

// Base class of recognizers. Stores the credentials and checks requests. On its own it is the kind "unknown", which
// does not use any service.
class BaseVoiceRecognizer : public IVoiceRecognizer {
public:
    bool Initialize(const char *token, const char *userId) override;
    bool IsInit() const override { return false; }
    const char *GetToken() const override { return token_.c_str(); }
    const char *GetUserId() const override { return userId_.c_str(); }
    void SetUserId(const char *userId) override { userId_ = userId; }

    RecognizeResult Recognize(const RecognizeRequest &request, std::stop_token stop) const override;
    const char *GetName() const override { return "unknown"; }
    const char *GetUrl() const override { return ""; }
    int32_t GetTimeLimit() const override { return 0; }

protected:
    virtual RecognizeResult DoRecognize(const RecognizeRequest &, std::stop_token) const { return {}; }

private:
    std::string token_, userId_;
};

// Posts the file to a service. The services differ in their paths and headers.
class HttpVoiceRecognizer : public BaseVoiceRecognizer {
public:
    const char *GetUrl() const override { return url_.c_str(); }
    int32_t GetTimeLimit() const override { return 6000; }

protected:
    // `host` is the value of the setting: scheme, host and port. It is empty if there is no such setting.
    HttpVoiceRecognizer(const char *setting, std::string_view host, const char *path);
    virtual std::string GetContentType(const RecognizeRequest &request) const = 0;

private:
    RecognizeResult DoRecognize(const RecognizeRequest &request, std::stop_token stop) const override;

    const char *const setting_;
    std::string url_; // empty without a host
};

class BaiduVoiceRecognizer final : public HttpVoiceRecognizer {
public:
    static constexpr const char *kSetting = "BaiduUrl";

    explicit BaiduVoiceRecognizer(std::string_view host) : HttpVoiceRecognizer(kSetting, host, "/server_api") {}
    const char *GetName() const override { return "baidu"; }

private:
    std::string GetContentType(const RecognizeRequest &request) const override {
        return "audio/" + request.format + "; rate=" + std::to_string(request.rate);
    }
};

class OstrelVoiceRecognizer final : public HttpVoiceRecognizer {
public:
    static constexpr const char *kSetting = "OstrelUrl";

    explicit OstrelVoiceRecognizer(std::string_view host) : HttpVoiceRecognizer(kSetting, host, "/OstrelASR/Offline") {}
    const char *GetName() const override { return "ostrel"; }

private:
    std::string GetContentType(const RecognizeRequest &) const override { return "audio"; }
};

} // namespace kivo::voice
