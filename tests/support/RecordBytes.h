/*
 * Write appends at the end and Read goes on from `position`, so values must be read in the order
 * they were written.
 */
#pragma once

#include "engine/loading/IRecordData.h"

#include <cstring>
#include <string>

namespace kivo::tests {

// Keeps what records write in memory, to read it again.
struct RecordBytes final : common::IRecordSerializer, common::IRecordUnserializer {
    bool Write(const void *data, size_t length) override {
        written.append(static_cast<const char *>(data), length);
        return true;
    }
    bool Read(void *data, size_t length) override {
        // A read that is too long fails as a whole and leaves `data` and `position` unchanged.
        if (written.size() - position < length) return false;
        std::memcpy(data, written.data() + position, length);
        position += length;
        return true;
    }

    std::string written;
    size_t position = 0;
};

} // namespace kivo::tests
