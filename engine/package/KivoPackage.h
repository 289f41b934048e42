#pragma once

#include "engine/filesystem/archive/KVKpk.h"
#include "engine/package/IOProc.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

namespace kivo::package {

using ByteBuffer = std::vector<uint8_t>;

// A kpk archive on disk, for scripts that read a single package. Does not use the game's file systems. Files in the
// archive are stored unpacked or compressed with zlib, which is detected from their sizes. Files with another
// compression can only be read raw. Names use '\', as in the game's file system. Thread-safe for reading.
class KivoPackage {
public:
    // Opens `name`.kpk. Returns the number of files in it, or 0 on failure.
    int32_t Open(const std::string &name);
    // The same, with an index that the caller already has. Returns false on failure.
    bool OpenWithIndex(const std::string &name, std::span<const uint8_t> index);

    // If the archive does not contain the file, or the file is damaged, returns false and does not change the buffer.
    bool ReadFile(const std::string &name, ByteBuffer &buffer) const { return ReadMember(name, true, buffer); }
    // Reads the file without unpacking it.
    bool ReadRawFile(const std::string &name, ByteBuffer &buffer) const { return ReadMember(name, false, buffer); }
    bool Exists(const std::string &name) const;

    struct Info {
        uint32_t offset;
        uint32_t size; // when unpacked
        bool stored;   // not compressed
    };
    std::optional<Info> GetInfo(const std::string &name) const;

    // Keeps the whole archive in memory. Returns false if it is larger than 20 MiB or cannot be read.
    bool LoadIntoMemory();
    void ReleaseMemory();

    // Closes the current archive. Null changes nothing.
    void SetIOProc(IOProc *io);
    IOProc *GetIOProc() const { return io_; }

private:
    bool OpenFile(const std::string &name);
    void Close();
    bool ReadMember(const std::string &name, bool unpack, ByteBuffer &buffer) const;

    IOProc *io_ = &BaseIOProc::Instance();
    std::optional<filesystem::ArchiveFile> archive_;
    std::vector<filesystem::KpkIndexEntry> index_;
};

} // namespace kivo::package
