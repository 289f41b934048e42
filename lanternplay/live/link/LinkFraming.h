#pragma once

#include "engine/common/Rc4.h"
#include "lanternplay/live/link/CRingBuf.h"

#include <string>

// The video link's bytes, without a socket. A frame is
//
//     0  its whole length, these four bytes included
//     4  the payload
//
// and from its key on, all bytes of a direction go through one RC4 stream, the lengths too.
namespace kivo::lanternplay {

class LinkWriter {
public:
    void SetKey(std::span<const uint8_t> key) { cipher_.SetKey(key); } // an empty one is none
    void Add(std::string_view payload);
    CRingBuf &GetBytes() { return bytes_; } // for the wire

private:
    common::Rc4 cipher_;
    CRingBuf bytes_;
};

class LinkReader {
public:
    static constexpr size_t kLargestFrame = 1 << 20;
    static constexpr int kMalformed = -1;

    // It holds from the end of the last frame that was taken: also for what has come in behind that.
    void SetKey(std::span<const uint8_t> key);
    // From the wire. They are deciphered in place.
    void Add(std::span<uint8_t> bytes);
    // More need not come for the next frame to be whole.
    bool IsFull() const { return bytes_.GetUsed() >= kLargestFrame; }

    // The size of the next payload; 0 until it is whole. Empty frames are dropped on the way.
    int PeekSize();
    // That payload; empty without one.
    std::string Take();

private:
    common::Rc4 cipher_;
    CRingBuf bytes_;
};

} // namespace kivo::lanternplay
