#pragma once

#include "engine/kvimage/ImageLog.h"
#include "engine/kvimage/SurfaceData.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

namespace kivo::image {

// Collects the library's log as long as the object exists.
class LogCatcher {
public:
    LogCatcher() : sink_(std::make_shared<Sink>()) { SetImageLog(sink_); }
    ~LogCatcher() { SetImageLog(nullptr); }

    const std::vector<std::string> &Lines() const { return sink_->lines; }
    bool Has(const std::string &line) const { return std::ranges::count(sink_->lines, line) > 0; }

private:
    struct Sink : KVImageLogInterface {
        void Error(const char *text) override { lines.push_back(text); }
        void Warning(const char *text) override { lines.push_back(text); }
        void Log(int, const char *text) override { lines.push_back(text); }
        std::vector<std::string> lines;
    };
    std::shared_ptr<Sink> sink_;
};

inline std::string ReadFile(const std::string &path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

inline SharedBytes Share(const std::string &bytes) {
    SharedBytes copy(new uint8_t[bytes.size()]);
    std::copy(bytes.begin(), bytes.end(), copy.get());
    return copy;
}

// Returns the pixels without the padding of their rows.
inline std::string Pixels(const SurfaceData &data) {
    std::string pixels;
    for (size_t y = 0; y < data.GetHeight(); ++y)
        pixels.append(reinterpret_cast<const char *>(data.GetData()) + y * data.GetPitch(),
                      data.GetPixelFormat().GetPitch(data.GetWidth(), 0));
    return pixels;
}

} // namespace kivo::image
