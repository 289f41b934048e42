#pragma once

#include "engine/common/WholeFile.h"
#include "engine/filesystem/archive/KpkFormat.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

namespace kivo::package {

// Creates a kpk archive from files that are already packed, for example by a patcher that downloads them. Checks each
// file against an index of the expected files. Until Flush has completed the archive, an existing one is not changed.
// Not thread-safe.
class KpkRawWriter {
public:
    // The index has the same format as in an archive, and is sorted by name hash. Its offsets are ignored.
    bool Open(const std::string &path, std::span<const uint8_t> index);
    // Adds a file in the packed form that the index describes. If writing fails, the writer is closed.
    bool Add(const std::string &name, std::span<const uint8_t> data);
    // Completes the archive with the files that were added. Always closes the writer.
    bool Flush();
    // Closes the writer and discards the archive, unless Flush has completed it.
    void Close() { file_.reset(); }

    struct Place {
        uint32_t offset; // offset in the new archive; before Add, the offset in the index
        uint32_t size;   // when packed
    };
    std::optional<Place> GetInfoFromIndex(const std::string &name) const;

private:
    std::optional<common::WholeFileWriter> file_;
    std::vector<filesystem::KpkIndexEntry> index_; // as passed to Open
    std::vector<filesystem::KpkIndexEntry> added_;
    uint32_t offset_ = 0; // where the next file is written
};

} // namespace kivo::package
