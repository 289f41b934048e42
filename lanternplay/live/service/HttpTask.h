#pragma once

#include "lanternplay/live/service/LiveService.h"

namespace kivo::lanternplay {

struct HttpTaskCallbackParam final : IAsync_CallbackParam {
    static constexpr int kOk = 200;

    std::string body; // empty after an error
    int status = 0;   // 0 if there was no response
    int result = -1;  // libcurl's result; -1 before the request, -3 if there is no handle
};

// A single GET request of up to 20 seconds and 16 MiB, which is never repeated. It runs on a worker, or on the calling
// thread if that waits for the response.
class HttpTask : public Task {
public:
    using Callback = std::function<void(CallbackId id, const HttpTaskCallbackParam &response)>;

    // If `url` does not start with "http://", it is a path on the live service.
    HttpTask(const LiveService &service, const std::string &url);
    // `callback` gets the response on the main thread, if `owner` is still registered then.
    HttpTask(const LiveService &service, const std::string &url, CallbackId id, CallbackTable::Owner owner,
             Callback callback);

    void Run(std::stop_token stop) override { Perform(url_, stop); }
    void OnDone() override;
    const HttpTaskCallbackParam &GetResponse() const { return answer_; }

protected:
    void Perform(const std::string &url, std::stop_token stop);

    const LiveService &service_;

private:
    const std::string url_;
    CallbackId id_ = 0;
    HttpTaskCallbackParam answer_;
};

// Sends a log message about the video link.
class SendSimpleLogTask final : public HttpTask {
public:
    SendSimpleLogTask(const LiveService &service, std::string text) : HttpTask(service, ""), text_(std::move(text)) {}
    void Run(std::stop_token stop) override;

private:
    const std::string text_;
};

} // namespace kivo::lanternplay
