#pragma once

#include "uikit/base/Ref.h"

namespace cocos2d {

// A buffer that knows in which of the director's frames it was last used. Going cold changes only its state: the bytes
// stay where they are. Main thread only.
class ColdCache : public Ref {
public:
    enum class State { Empty, Hot, Cold };

    explicit ColdCache(int size) { Allocate(size); }
    ~ColdCache() override { Free(); }

    // In place of what it held; the bytes have no value yet. Empty for 0, and, with a line in the log, without memory.
    void Allocate(int size);
    void Free();

    // The bytes; null when it is empty.
    uint8_t *MakeHot();
    void MakeCold();
    // Goes cold when its last use lies more than so many frames back.
    void CheckCold(int frames);

    State GetState() const { return _state; }

private:
    uint8_t *_data = nullptr;
    int _size = 0;
    State _state = State::Empty;
    uint32_t _lastUseFrame = 0;
};

} // namespace cocos2d
