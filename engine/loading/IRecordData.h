#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

namespace kivo::common {

class IRecordSerializer {
public:
    virtual bool Write(const void *data, size_t length) = 0;

protected:
    ~IRecordSerializer() = default;
};

class IRecordUnserializer {
public:
    // Returns true if all bytes could be read.
    virtual bool Read(void *data, size_t length) = 0;

protected:
    ~IRecordUnserializer() = default;
};

// An entry of a recording, such as an input event, the duration of a frame, or the result of a load request.
class IRecordData {
public:
    virtual ~IRecordData() = default;
    virtual void Release() = 0;
    virtual bool Write(IRecordSerializer &out) = 0;
    // Applies the record. While recording, `out` receives the result of a request. In a replay it is null.
    virtual void Apply(void *out) = 0;
    virtual std::string ToString() const = 0;
};

// Reads exactly one record. Returns null if it is incomplete.
using RecordReader = IRecordData *(*)(IRecordUnserializer &in);

} // namespace kivo::common
