#pragma once

#include "engine/common/log/LogPrint.h"
#include "engine/game/IResFileSystem.h"
#include "engine/utils/xml/XmlDoc.h"

#include <span>

// The game's resources as readers want them. Any thread.

namespace kivo::game {

inline std::span<const uint8_t> GetBytes(const IFile &file) {
    return {reinterpret_cast<const uint8_t *>(file.GetData()), file.GetSize()};
}

// Null for a missing file, and the log says so in the words of the reader: `kind` is what was wanted.
template <int channel = KIVO_LOG_CHANNEL>
FilePtr OpenOrReport(const char *kind, const char *path) {
    FilePtr file = common::g_interfaces.resFileSystem->Open(path);
    if (file) return file;
    common::DumpTraceLog();
    common::LogError<channel>("%s %s is not found!", kind, path);
    return nullptr;
}

// Text or binary. Both hold nothing when the file is missing or broken; the log hears of a broken one.
inline utils::XmlDoc ParseXmlDocument(const IFile *file, std::string_view path) {
    utils::XmlDoc document;
    const bool isRead = file && document.LoadFromMemory({file->GetData(), file->GetSize()}, path);
    return isRead ? std::move(document) : utils::XmlDoc();
}
inline utils::XmlDoc LoadXmlDocument(std::string_view path) {
    IResFileSystem *files = common::g_interfaces.resFileSystem;
    return files ? ParseXmlDocument(files->Open(path).get(), path) : utils::XmlDoc();
}

// The name under which a resource is kept.
inline std::string NormalizeResourcePath(std::string_view path) {
    std::string normal;
    common::g_interfaces.resFileSystem->NormalizePath(normal, path);
    return normal;
}

} // namespace kivo::game
