#pragma once

#include "engine/common/log/LogPrint.h"
#include "engine/game/IResFileSystem.h"
#include "engine/utils/xml/XmlDoc.h"

#include <span>

// Helper functions for reading the game's resources. Any thread.

namespace kivo::game {

inline std::span<const uint8_t> GetBytes(const IFile &file) {
    return {reinterpret_cast<const uint8_t *>(file.GetData()), file.GetSize()};
}

// If the file does not exist, logs an error and returns null. `kind` is the kind of file, for the message.
template <int channel = KIVO_LOG_CHANNEL>
FilePtr OpenOrReport(const char *kind, const char *path) {
    FilePtr file = common::g_interfaces.resFileSystem->Open(path);
    if (file) return file;
    common::DumpTraceLog();
    common::LogError<channel>("%s %s is not found!", kind, path);
    return nullptr;
}

// Read text or binary XML. Return an empty document if the file is missing or damaged. Damaged files are logged.
inline utils::XmlDoc ParseXmlDocument(const IFile *file, std::string_view path) {
    utils::XmlDoc document;
    const bool isRead = file && document.LoadFromMemory({file->GetData(), file->GetSize()}, path);
    return isRead ? std::move(document) : utils::XmlDoc();
}
inline utils::XmlDoc LoadXmlDocument(std::string_view path) {
    IResFileSystem *files = common::g_interfaces.resFileSystem;
    return files ? ParseXmlDocument(files->Open(path).get(), path) : utils::XmlDoc();
}

// Returns the name under which a resource is cached.
inline std::string NormalizeResourcePath(std::string_view path) {
    std::string normal;
    common::g_interfaces.resFileSystem->NormalizePath(normal, path);
    return normal;
}

} // namespace kivo::game
