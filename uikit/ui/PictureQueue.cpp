#include "uikit/ui/PictureQueue.h"

#include "uikit/action/Scheduler.h"
#include "uikit/ui/Widget.h"

#include <chrono>

namespace cocos2d::ui {

namespace {

constexpr float kStepInterval = 1 / 60.f;
const std::string kStepKey = "loadDeferredTextures";

} // namespace

PictureQueue &PictureQueue::getInstance() {
    static auto &queue = *new PictureQueue;
    return queue;
}

void PictureQueue::add(Widget *widget) {
    if (!widget->supportsDeferredTexture() || std::exchange(widget->_waitsForPictures, true)) return;
    _waiting.emplace_back(widget);
    Scheduler &scheduler = *Scheduler::getInstance();
    if (!scheduler.isScheduled(kStepKey, this))
        scheduler.schedule([this](float) { step(); }, this, kStepInterval, kStepKey);
}

// A widget leaves the queue before it is loaded, because its callback may request another picture, or clear the queue.
void PictureQueue::step() {
    using Clock = std::chrono::steady_clock;
    const Clock::time_point start = Clock::now();
    float elapsed = 0;
    for (int loaded = 0; !_waiting.empty() && elapsed < _limitSeconds && loaded < _limitCount;) {
        const RefPtr widget = std::move(_waiting.front());
        _waiting.pop_front();
        widget->_waitsForPictures = false;
        if (widget->getReferenceCount() == 1) continue;
        widget->loadDeferredTexture();
        ++loaded;
        elapsed = std::chrono::duration<float>(Clock::now() - start).count();
    }
    if (_waiting.empty()) Scheduler::getInstance()->unschedule(kStepKey, this);
}

void PictureQueue::clear() {
    Scheduler::getInstance()->unschedule(kStepKey, this);
    const auto waiting = std::exchange(_waiting, {});
    for (Widget *widget : waiting) widget->_waitsForPictures = false;
}

} // namespace cocos2d::ui
