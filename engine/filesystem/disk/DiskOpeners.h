#pragma once

#include "engine/filesystem/disk/KVRealFileOpenerOS.h"

// The three openers for files on disk. They differ in how they handle the position, and in where the content is. "mmap"
// maps a whole file into memory and shares it between all users, which is useful for archives. It cannot open empty
// files.
namespace kivo::filesystem {

// IsEOF returns true only after a read has reached the end.
class KVRealFileOpenerCFile final : public KVRealFileOpenerOS {
public:
    std::shared_ptr<KVRealFile> Open(const std::string &path) const override;
    std::string GetTag() const override { return "cfile"; }
};

// IsEOF returns true as soon as the position is at the end.
class KVRealFileOpenerSys final : public KVRealFileOpenerOS {
public:
    std::shared_ptr<KVRealFile> Open(const std::string &path) const override;
    std::string GetTag() const override { return "sys"; }
};

// Like "sys", but positions after the end are invalid.
class KVRealFileOpenerMMap final : public KVRealFileOpenerOS {
public:
    std::shared_ptr<KVRealFile> Open(const std::string &path) const override;
    std::string GetTag() const override { return "mmap"; }
};

} // namespace kivo::filesystem
