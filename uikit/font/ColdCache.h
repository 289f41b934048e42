#pragma once

#include "uikit/base/Ref.h"

namespace cocos2d {

// A buffer that remembers the director's frame in which it was last used. Going cold changes only its state: the bytes
// stay in memory. Main thread only.
class ColdCache : public Ref {
public:
    enum class State { Empty, Hot, Cold };

    explicit ColdCache(int size) { Allocate(size); }
    ~ColdCache() override { Free(); }

    // Replaces the content with `size` uninitialized bytes. The buffer is empty if `size` is 0, or if there is not
    // enough memory, which is logged.
    void Allocate(int size);
    void Free();

    // Marks the buffer as used and returns its bytes. Null if it is empty.
    uint8_t *MakeHot();
    void MakeCold();
    // Makes the buffer cold if its last use was more than `frames` frames ago.
    void CheckCold(int frames);

    State GetState() const { return _state; }

private:
    uint8_t *_data = nullptr;
    int _size = 0;
    State _state = State::Empty;
    uint32_t _lastUseFrame = 0;
};

} // namespace cocos2d
