#pragma once

#include "engine/filesystem/archive/KVKpk.h"
#include "engine/package/IOProc.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

namespace kivo::package {

using ByteBuffer = std::vector<uint8_t>;

// One kpk archive of the machine, read outside the game's file systems: by scripts that look into a single package.
// Members are stored or packed with zlib, told apart by their sizes; one that is packed otherwise can only be read raw.
// Members are named as in the file system, with '\'. Several threads may read at once.
class KivoPackage {
public:
    // Opens `name`.kpk and answers how many members it has; 0 when it fails.
    int32_t Open(const std::string &name);
    // The same with an index that the caller has; false when it fails.
    bool OpenWithIndex(const std::string &name, std::span<const uint8_t> index);

    // False, with the buffer unchanged, when the archive does not hold the name or the member is damaged.
    bool ReadFile(const std::string &name, ByteBuffer &buffer) const { return ReadMember(name, true, buffer); }
    // As it lies in the archive, not unpacked.
    bool ReadRawFile(const std::string &name, ByteBuffer &buffer) const { return ReadMember(name, false, buffer); }
    bool Exists(const std::string &name) const;

    struct Info {
        uint32_t offset;
        uint32_t size; // unpacked
        bool stored;   // not packed
    };
    std::optional<Info> GetInfo(const std::string &name) const;

    // Holds the whole archive, up to 20 MiB; false when it is larger or can't be read.
    bool LoadIntoMemory();
    void ReleaseMemory();

    // Closes the archive that is open. Null changes nothing.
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
