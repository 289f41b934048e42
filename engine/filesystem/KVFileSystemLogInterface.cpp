/*
 * Formats the file system's messages and hands them to one global sink, which is read without a
 * lock. Each logging function leaves early if no sink is set, formats into a Line on the stack,
 * and passes on its text.
 */
#include "engine/filesystem/KVFileSystemLogInterface.h"

#include <cstdarg>
#include <cstdio>

namespace kivo::filesystem {
namespace {

std::shared_ptr<KVFileSystemLogInterface> g_sink;

// Fits one line of the log.
struct Line {
    char text[1024];
    Line(const char *format, va_list arguments) { std::vsnprintf(text, sizeof(text), format, arguments); }
};

} // namespace

void SetLogInterface(std::shared_ptr<KVFileSystemLogInterface> sink) { g_sink = std::move(sink); }

std::shared_ptr<KVFileSystemLogInterface> GetLogInterface() { return g_sink; }

void FsLogError(const char *format, ...) {
    if (!g_sink) return;
    va_list arguments;
    va_start(arguments, format);
    // The temporary Line is destroyed at the end of this statement, so a sink must copy text that
    // it wants to keep.
    g_sink->Error(Line(format, arguments).text);
    va_end(arguments);
}

void FsLogWarning(const char *format, ...) {
    if (!g_sink) return;
    va_list arguments;
    va_start(arguments, format);
    g_sink->Warning(Line(format, arguments).text);
    va_end(arguments);
}

void FsLog(int32_t level, const char *format, ...) {
    if (!g_sink) return;
    va_list arguments;
    va_start(arguments, format);
    g_sink->Log(level, Line(format, arguments).text);
    va_end(arguments);
}

} // namespace kivo::filesystem
