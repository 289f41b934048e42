#include "uikit/font/ColdCache.h"

#include "uikit/base/Director.h"
#include "uikit/base/Log.h"

#include <cstdlib>

namespace cocos2d {

namespace {

uint32_t getFrame() {
    const Director *director = Director::findInstance();
    return director ? director->getTotalFrames() : 0;
}

} // namespace

void ColdCache::Allocate(int size) {
    Free();
    if (size == 0) return;
    _data = size > 0 ? static_cast<uint8_t *>(std::malloc(size_t(size))) : nullptr;
    if (!_data) return logWithLevel(kLogError, "ColdCache malloc(%d) failed", size);
    _size = size;
    MakeHot();
}

void ColdCache::Free() {
    std::free(std::exchange(_data, nullptr));
    _size = 0;
    _state = State::Empty;
}

uint8_t *ColdCache::MakeHot() {
    _lastUseFrame = getFrame();
    if (_data) _state = State::Hot;
    return _data;
}

void ColdCache::MakeCold() {
    if (_state == State::Hot) _state = State::Cold;
}

void ColdCache::CheckCold(int frames) {
    if (getFrame() - _lastUseFrame > uint32_t(frames)) MakeCold();
}

} // namespace cocos2d
