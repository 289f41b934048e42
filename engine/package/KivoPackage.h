#pragma once

#include "engine/filesystem/archive/KpkFormat.h"
#include "engine/package/IOProc.h"

#include <memory>
#include <mutex>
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
    KivoPackage() = default;
    ~KivoPackage();
    KivoPackage(const KivoPackage &) = delete;
    KivoPackage &operator=(const KivoPackage &) = delete;

    // Opens `name`.kpk and answers how many members it has; 0 when it fails.
    int32_t Open(const std::string &name);
    // The same with an index that the caller has; false when it fails.
    bool OpenWithIndex(const std::string &name, std::span<const uint8_t> index);

    // False, with the buffer unchanged, when the archive does not hold the name or the member is damaged.
    bool ReadFile(const std::string &name, ByteBuffer &buffer);
    // As it lies in the archive, not unpacked.
    bool ReadRawFile(const std::string &name, ByteBuffer &buffer);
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
    bool OpenFile(const std::string &name, filesystem::KpkHeader &header);
    void Close();
    bool ReadAt(uint64_t offset, std::span<uint8_t> out);
    bool ReadPacked(const filesystem::KpkIndexEntry &entry, ByteBuffer &packed);

    IOProc *io_ = &BaseIOProc::Instance();
    int32_t descriptor_ = -1;
    std::vector<filesystem::KpkIndexEntry> index_;
    std::mutex mutex_; // guards the descriptor's position and the image's pointer
    std::shared_ptr<const ByteBuffer> image_;
};

// Index entries one after another, as they stand in an archive; no value when the bytes are no whole number of them.
std::optional<std::vector<filesystem::KpkIndexEntry>> ReadKpkIndex(std::span<const uint8_t> bytes);

} // namespace kivo::package
