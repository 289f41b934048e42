/*
 * Puts a size in front of outgoing payloads, and splits the received byte stream back into
 * payloads. The cipher runs once over each byte, before it enters the queue. So PeekSize can look
 * at the same header repeatedly without advancing the key stream.
 */
#include "lanternplay/live/link/LinkFraming.h"

#include "engine/common/ByteReader.h"
#include "engine/common/ByteWriter.h"

#include <algorithm>

namespace kivo::lanternplay {

static constexpr size_t kHeaderSize = 4;

void LinkWriter::Add(std::string_view payload) {
    std::vector<uint8_t> frame(kHeaderSize + payload.size());
    // The size includes itself: a payload of 5 bytes gets the size 9.
    common::StoreNumber(frame.data(), uint32_t(frame.size()));
    std::ranges::copy(payload, frame.begin() + kHeaderSize);
    if (cipher_.HasKey()) cipher_.Apply(frame);
    bytes_.Put(frame);
}

void LinkReader::SetKey(std::span<const uint8_t> key) {
    cipher_.SetKey(key);
    std::vector<uint8_t> waiting(bytes_.GetUsed());
    // These bytes arrived before the key was known. Add deciphers them and queues them again in
    // the same order.
    bytes_.Read(waiting);
    Add(waiting);
}

void LinkReader::Add(std::span<uint8_t> bytes) {
    if (cipher_.HasKey()) cipher_.Apply(bytes);
    bytes_.Put(bytes);
}

int LinkReader::PeekSize() {
    for (uint8_t header[kHeaderSize]; bytes_.Peek(header) == kHeaderSize; bytes_.Drop(kHeaderSize)) {
        const size_t length = common::ByteReader(header, kHeaderSize).Read<uint32_t>();
        // The bad header stays in the queue, so later calls return the same result.
        if (length < kHeaderSize || length > kMaxFrameSize) return kMalformed;
        // A size of 4 is an empty frame, which the loop drops. So 0 always means that more data is
        // needed.
        if (length > kHeaderSize) return bytes_.GetUsed() >= length ? int(length - kHeaderSize) : 0;
    }
    return 0;
}

std::string LinkReader::Take() {
    const int size = PeekSize();
    if (size <= 0) return {};
    std::string payload(size_t(size), '\0');
    bytes_.Drop(kHeaderSize);
    bytes_.Read({reinterpret_cast<uint8_t *>(payload.data()), payload.size()});
    return payload;
}

} // namespace kivo::lanternplay
