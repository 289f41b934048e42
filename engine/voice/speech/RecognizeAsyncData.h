#pragma once

#include "engine/loading/AsyncData.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/voice/speech/SpeechProtocol.h"
#include "platform/Worker.h"

namespace kivo::voice {

// A request to a speech service. The loader assigns its id and starts it, but does not wait for it: the request runs on
// its own thread. Releasing the task cancels the request.
class RecognizeAsyncData final : public common::AsyncData {
public:
    // Call on the main thread, because this copies the credentials. The recognizer must outlive the task.
    RecognizeAsyncData(const IVoiceRecognizer &recognizer, RecognizeRequest request)
        : recognizer_(recognizer), request_(std::move(request)), name_(recognizer.GetUrl()) {
        request_.token = recognizer.GetToken();
        request_.userId = recognizer.GetUserId();
        priority = common::AsyncPriority::Mid;
    }

    int32_t GetProgress() override { return pending_; }
    void StartLoad() override { common::g_interfaces.asyncLoader->Submit(this); }
    void Execute() override {
        if (!worker_.Start([this](std::stop_token stop) { Finish(recognizer_.Recognize(request_, stop)); }))
            Finish(Failure("No thread can be started"));
    }
    bool IsFor(const void *object) const override { return object == this; }
    common::SharedString GetName() const override { return name_; }

    // Only valid when GetProgress returns 0.
    const RecognizeResult &GetResult() const { return result_; }

private:
    void Finish(RecognizeResult result) {
        result_ = std::move(result);
        pending_ = 0;
    }

    const IVoiceRecognizer &recognizer_;
    RecognizeRequest request_;
    const common::SharedString name_;
    RecognizeResult result_;
    std::atomic<int32_t> pending_ = 1;
    platform::Worker worker_; // last member, so that it ends first
};

} // namespace kivo::voice
