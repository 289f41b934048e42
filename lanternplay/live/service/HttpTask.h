#pragma once

#include "lanternplay/live/service/LiveService.h"

namespace kivo::lanternplay {

struct HttpTaskCallbackParam final : IAsync_CallbackParam {
    static constexpr int kOk = 200;

    std::string body; // empty after a failure
    int status = 0;   // 0 when no answer has begun
    int result = -1;  // libcurl's; -1 before the request, -3 without a handle
};

// One GET of at most 20 seconds and 16 MiB, never repeated. A worker runs it, or whoever wants to wait.
class HttpTask : public Task {
public:
    using Callback = std::function<void(CallbackId id, const HttpTaskCallbackParam &answer)>;

    // What does not begin with "http://" is a path at the live service.
    HttpTask(const LiveService &service, const std::string &url);
    // The callback gets the answer on the main thread, if its owner is still registered.
    HttpTask(const LiveService &service, const std::string &url, CallbackId id, CallbackTable::Owner owner,
             Callback callback);

    void Run(std::stop_token stop) override { Perform(url_, stop); }
    void OnDone() override;
    const HttpTaskCallbackParam &GetAnswer() const { return answer_; }

protected:
    void Perform(const std::string &url, std::stop_token stop);

    const LiveService &service_;

private:
    const std::string url_;
    CallbackId id_ = 0;
    HttpTaskCallbackParam answer_;
};

// One report of the video link's.
class SendSimpleLogTask final : public HttpTask {
public:
    SendSimpleLogTask(const LiveService &service, std::string text) : HttpTask(service, ""), text_(std::move(text)) {}
    void Run(std::stop_token stop) override;

private:
    const std::string text_;
};

} // namespace kivo::lanternplay
