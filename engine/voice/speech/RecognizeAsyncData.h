#pragma once

#include "engine/loading/AsyncData.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/voice/speech/SpeechProtocol.h"
#include "platform/Worker.h"

namespace kivo::voice {

// One request to a speech service. The loader gives it its id and its turn, and is free again at once: the exchange
// runs on a thread of its own, which the task's release breaks off.
class RecognizeAsyncData final : public common::AsyncData {
public:
    // On the main thread, where the credentials are copied. The recogniser outlives the task.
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

    // Once the progress is 0.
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
    platform::Worker worker_; // ends first
};

} // namespace kivo::voice
