#pragma once

#include "engine/common/ByteReader.h"
#include "engine/common/ByteWriter.h"

#include <optional>

// The data format between client and servers. Both directions consist of packets, one after the other:
//
//     varint   serialize id, 1 to 3 bytes; 0: the packet is not numbered
//     varint   length of the body, 1 to 3 bytes
//     body     through the direction's cipher while encryption is on:
//                  protocol id: one byte, or from 256 on a zero byte and 16 bits
//                  the protocol's fields, with nothing between them
//
// Numbers are big-endian. A varint has 7 bits a byte, the lowest first, and the high bit set in all but the last.
namespace kivo::qel::network {

inline constexpr size_t kHeaderFieldSize = 3; // bytes, at most
inline constexpr uint32_t kMaxHeaderField = (1 << 7 * kHeaderFieldSize) - 1;
inline constexpr size_t kMaxSentBodySize = 131072;
inline constexpr size_t kMaxBytesSize = 0xFFFFF; // largest size of a received field

class WriteBuffer : public common::ByteWriter {
public:
    WriteBuffer() : ByteWriter(common::ByteOrder::Big) {}

    void WriteVarint(uint32_t value) {
        for (; value >= 0x80; value >>= 7) Write<uint8_t>(uint8_t(value | 0x80));
        Write<uint8_t>(uint8_t(value));
    }
    // False for 0.
    bool WriteProtoId(uint16_t id) {
        if (id == 0) return false;
        Write<uint8_t>(id <= 0xFF ? uint8_t(id) : 0);
        if (id > 0xFF) Write<uint16_t>(id);
        return true;
    }
};

class ReadBuffer : public common::ByteReader {
public:
    explicit ReadBuffer(std::span<const uint8_t> bytes) : ByteReader(bytes, common::ByteOrder::Big) {}

    // Empty if the bytes end too early (then Ok() is false), if the number is too long, or if it is 2^31 or more.
    std::optional<uint32_t> ReadVarint(size_t longest = 5) {
        uint64_t value = 0;
        for (size_t i = 0; i < longest; ++i) {
            const auto byte = Read<uint8_t>();
            value |= uint64_t(byte & 0x7F) << 7 * i;
            if (byte < 0x80) return Ok() && value <= INT32_MAX ? std::optional(uint32_t(value)) : std::nullopt;
        }
        return std::nullopt;
    }
    // 0 if the bytes end too early.
    uint16_t ReadProtoId() {
        const auto first = Read<uint8_t>();
        return first ? first : Read<uint16_t>();
    }

    // How many more items without any bytes the arrays of this message may have. Even these items cost memory and time.
    uint32_t emptyItemsLeft = 65536;
};

struct Packet {
    enum class State { Whole, Incomplete, TooLong };

    // Returns the first packet in the received bytes.
    static Packet Extract(std::span<uint8_t> bytes, size_t largestBody) {
        ReadBuffer reader(bytes);
        const auto id = reader.ReadVarint(kHeaderFieldSize);
        const auto length = id ? reader.ReadVarint(kHeaderFieldSize) : std::nullopt;
        if (!reader.Ok()) return {State::Incomplete};
        if (!length || *length > largestBody) return {State::TooLong};
        if (*length > reader.Remaining()) return {State::Incomplete};
        const size_t header = bytes.size() - reader.Remaining();
        return {State::Whole, int32_t(*id), bytes.subspan(header, *length), header + *length};
    }

    State state;
    int32_t serializeId = 0;
    std::span<uint8_t> body{};
    size_t size = 0; // including the header
};

} // namespace kivo::qel::network
