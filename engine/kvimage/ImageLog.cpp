#include "engine/kvimage/ImageLog.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>

namespace kivo::image {

namespace {

// Never destroyed: images may still be released while the program exits.
std::atomic<std::shared_ptr<KVImageLogInterface>> &InstalledSink() {
    static auto &sink = *new std::atomic<std::shared_ptr<KVImageLogInterface>>;
    return sink;
}

template <class Send>
void Format(const char *format, va_list arguments, Send send) {
    std::shared_ptr<KVImageLogInterface> sink = GetImageLog();
    if (!sink) return;
    char text[1024];
    std::vsnprintf(text, sizeof text, format, arguments);
    send(*sink, text);
}

} // namespace

void SetImageLog(std::shared_ptr<KVImageLogInterface> sink) { InstalledSink() = std::move(sink); }
std::shared_ptr<KVImageLogInterface> GetImageLog() { return InstalledSink(); }

void ImageLogPrint(int level, const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    Format(format, arguments, [level](KVImageLogInterface &sink, const char *text) { sink.Print(level, text); });
    va_end(arguments);
}

void ImageLogError(const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    Format(format, arguments, [](KVImageLogInterface &sink, const char *text) { sink.Error(text); });
    va_end(arguments);
}

void ImageLogWarning(const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    Format(format, arguments, [](KVImageLogInterface &sink, const char *text) { sink.Warning(text); });
    va_end(arguments);
}

} // namespace kivo::image
