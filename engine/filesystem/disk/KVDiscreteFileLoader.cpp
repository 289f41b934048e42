/*
 * Serves files from one folder by appending the requested path to the root and passing the result
 * to the opener. DoInit and Reload decide whether the folder is usable, and the lookups give up at
 * once if it is not. Opened files are either streamed or read into memory completely.
 */
#include "engine/filesystem/disk/KVDiscreteFileLoader.h"

#include "engine/filesystem/FileSystemLog.h"
#include "engine/filesystem/KVMemoryFile.h"
#include "engine/filesystem/KVRealFile.h"
#include "engine/filesystem/KVRealFileOpener.h"
#include "engine/filesystem/KVStreamFile.h"

namespace kivo::filesystem {

bool KVDiscreteFileLoader::DoInit(const std::shared_ptr<KVRealFileOpener> &opener, std::string &root, int32_t) {
    // Kept for the log message, because root becomes empty if the path is invalid.
    std::string configured = root;
    root = opener->GetAbsolutePath(configured);
    available_ = !root.empty() && (opener->IsDirectory(root) || opener->CreateDirectories(root));
    if (!available_) {
        FsLog(0, "KVDiscreteFileLoader opener %s, root %s is not existence or directory.", opener->GetTag().c_str(),
              (root.empty() ? configured : root).c_str());
    }
    // A missing folder is no failure: the loader stays registered as initialized, and a later
    // Reload can make it available.
    return true;
}

std::shared_ptr<KVFile> KVDiscreteFileLoader::Open(const std::string &path, bool stream) {
    if (!available_ || path.empty()) return {};
    std::shared_ptr<KVRealFile> real = GetOpener()->Open(GetRoot() + '\\' + path);
    if (!real) return {};
    std::shared_ptr<KVFile> file;
    if (stream) {
        file = std::make_shared<KVStreamFile>(std::move(real));
    } else {
        auto memory = KVMemoryFile::Create(real->GetSize());
        // If the buffer cannot be created, the caller gets the same null as for a missing file.
        if (!memory) return {};
        // The file may have become shorter after it was opened.
        memory->Shorten(real->ReadAt(0, memory->GetWritableBuffer(), real->GetSize()));
        file = std::move(memory);
    }
    file->SetName(path);
    return file;
}

bool KVDiscreteFileLoader::Exists(const std::string &path) {
    return available_ && GetOpener()->IsFile(GetRoot() + '\\' + path);
}

int64_t KVDiscreteFileLoader::GetLastWriteTime(const std::string &path) {
    return available_ ? GetOpener()->GetLastWriteTime(GetRoot() + '\\' + path) : -1;
}

// Only checks the folder again. Unlike DoInit, this does not create it.
void KVDiscreteFileLoader::Reload() { available_ = !GetRoot().empty() && GetOpener()->IsDirectory(GetRoot()); }

} // namespace kivo::filesystem
