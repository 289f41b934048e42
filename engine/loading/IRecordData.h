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
    // True when all bytes were there.
    virtual bool Read(void *data, size_t length) = 0;

protected:
    ~IRecordUnserializer() = default;
};

// One item of a recording: an input event, a frame's time, the answer to a load request.
class IRecordData {
public:
    virtual ~IRecordData() = default;
    virtual void Release() = 0;
    virtual bool Write(IRecordSerializer &out) = 0;
    // Makes the record take effect. `out` receives the result of a request while recording; null in a replay.
    virtual void Apply(void *out) = 0;
    virtual std::string ToString() const = 0;
};

// Reads exactly one record's payload; null when it is not whole.
using RecordReader = IRecordData *(*)(IRecordUnserializer &in);

} // namespace kivo::common
