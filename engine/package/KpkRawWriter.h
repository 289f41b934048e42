#pragma once

#include "engine/common/WholeFile.h"
#include "engine/filesystem/archive/KpkFormat.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

namespace kivo::package {

// Puts a kpk archive together from members that are packed already, as a patcher downloads them, and checks each
// against an index that says what belongs in it. The archive appears under its name when Flush has completed it; until
// then the old one stays. One thread uses a writer.
class KpkRawWriter {
public:
    // The index is laid out as in an archive and ordered by name hash; the offsets in it do not matter.
    bool Open(const std::string &path, std::span<const uint8_t> index);
    // Takes a member's bytes in the form that the index describes. A write that fails closes the writer.
    bool Add(const std::string &name, std::span<const uint8_t> data);
    // Completes the archive with the members that were added, and closes the writer in every case.
    bool Flush();
    // Gives up what is not flushed.
    void Close() { file_.reset(); }

    struct Place {
        uint32_t offset; // where Add has put it; before that, what the index said
        uint32_t size;   // packed
    };
    std::optional<Place> GetInfoFromIndex(const std::string &name) const;

private:
    std::optional<common::WholeFileWriter> file_;
    std::vector<filesystem::KpkIndexEntry> index_; // as handed to Open
    std::vector<filesystem::KpkIndexEntry> added_;
    uint32_t offset_ = 0; // in the file, where the next member goes
};

} // namespace kivo::package
