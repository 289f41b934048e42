#pragma once

#include <memory>

namespace kivo::image {

// Where the image library's messages go. The renderer installs a sink that forwards to the engine's log;
// it is called on every thread that reads images. The texts are finished and no formats.
class KVImageLogInterface {
public:
    virtual ~KVImageLogInterface() = default;
    virtual void Error(const char *text) = 0;
    virtual void Warning(const char *text) = 0;
    virtual void Print(int level, const char *text) = 0;
};

// Replaces the sink; an empty one drops all messages, as at the start.
void SetImageLog(std::shared_ptr<KVImageLogInterface> sink);
std::shared_ptr<KVImageLogInterface> GetImageLog();

// As for printf; texts are cut at 1023 bytes. Without a sink the arguments are not looked at.
[[gnu::format(printf, 2, 3)]] void ImageLogPrint(int level, const char *format, ...);
[[gnu::format(printf, 1, 2)]] void ImageLogError(const char *format, ...);
[[gnu::format(printf, 1, 2)]] void ImageLogWarning(const char *format, ...);

} // namespace kivo::image
