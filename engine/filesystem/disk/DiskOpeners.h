#pragma once

#include "engine/filesystem/disk/KVRealFileOpenerOS.h"

// The three ways to read the machine's files. They differ for whoever reads with a position, and in where the bytes
// lie: "mmap" maps a whole file once for all who have it open, which suits archives; it can't open empty files.
namespace kivo::filesystem {

// Says "end of file" only after a read has met it.
class KVRealFileOpenerCFile final : public KVRealFileOpenerOS {
public:
    std::shared_ptr<KVRealFile> Open(const std::string &path) const override;
    std::string GetTag() const override { return "cfile"; }
};

// Says "end of file" as soon as the position reaches it.
class KVRealFileOpenerSys final : public KVRealFileOpenerOS {
public:
    std::shared_ptr<KVRealFile> Open(const std::string &path) const override;
    std::string GetTag() const override { return "sys"; }
};

// Like "sys", but refuses to seek past the end.
class KVRealFileOpenerMMap final : public KVRealFileOpenerOS {
public:
    std::shared_ptr<KVRealFile> Open(const std::string &path) const override;
    std::string GetTag() const override { return "mmap"; }
};

} // namespace kivo::filesystem
