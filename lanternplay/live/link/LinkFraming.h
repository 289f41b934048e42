#pragma once

#include "engine/common/Rc4.h"
#include "lanternplay/live/link/CRingBuf.h"

#include <string>

// The encoding of the video link, without the socket. A frame consists of
//
//     0  its total size (32 bits), including these four bytes
//     4  the payload
//
// After a key was set, all bytes of this direction are encrypted as one RC4 stream, including the sizes.
namespace kivo::lanternplay {

class LinkWriter {
public:
    void SetKey(std::span<const uint8_t> key) { cipher_.SetKey(key); } // empty: no encryption
    void Add(std::string_view payload);
    CRingBuf &GetBytes() { return bytes_; } // the bytes to send

private:
    common::Rc4 cipher_;
    CRingBuf bytes_;
};

class LinkReader {
public:
    static constexpr size_t kMaxFrameSize = 1 << 20;
    static constexpr int kMalformed = -1;

    // The key applies to everything after the last frame that was read, including data that has already been received.
    void SetKey(std::span<const uint8_t> key);
    // Adds received bytes, and decrypts them in place.
    void Add(std::span<uint8_t> bytes);
    // Returns true if there is enough data for a complete frame of any size.
    bool IsFull() const { return bytes_.GetUsed() >= kMaxFrameSize; }

    // Returns the size of the next payload, or 0 if it is not complete yet. Removes empty frames.
    int PeekSize();
    // Returns the next payload; empty if there is none.
    std::string Take();

private:
    common::Rc4 cipher_;
    CRingBuf bytes_;
};

} // namespace kivo::lanternplay
