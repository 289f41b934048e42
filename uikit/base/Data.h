#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

namespace cocos2d {

// A byte buffer, such as the content of a file. Copying it copies the bytes.
class Data {
public:
    Data() = default;
    explicit Data(std::vector<uint8_t> bytes) : _bytes(std::move(bytes)) {}
    Data(const void *bytes, size_t size)
        : _bytes(static_cast<const uint8_t *>(bytes), static_cast<const uint8_t *>(bytes) + size) {}

    bool isNull() const { return _bytes.empty(); }
    size_t getSize() const { return _bytes.size(); }
    uint8_t *getBytes() { return _bytes.data(); }
    const uint8_t *getBytes() const { return _bytes.data(); }
    std::span<const uint8_t> asSpan() const { return _bytes; }
    std::string_view asText() const { return {reinterpret_cast<const char *>(_bytes.data()), _bytes.size()}; }

    bool operator==(const Data &) const = default;

private:
    std::vector<uint8_t> _bytes;
};

} // namespace cocos2d
