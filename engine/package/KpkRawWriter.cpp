#include "engine/package/KpkRawWriter.h"

#include "engine/common/RoundUp.h"
#include "engine/common/log/LogPrint.h"
#include "engine/filesystem/archive/FindByName.h"
#include "engine/filesystem/archive/KVKpk.h"
#include "engine/framework/Path.h"

#include <limits>

namespace kivo::package {

using common::LogError;
using filesystem::FindByName;
using filesystem::KpkHeader;
using filesystem::KpkIndexEntry;

namespace {

bool Write(common::WholeFileWriter &file, const common::ByteWriter &bytes) {
    return file.Write(bytes.Bytes().data(), bytes.Size());
}

} // namespace

bool KpkRawWriter::Open(const std::string &path, std::span<const uint8_t> index) {
    if (file_) {
        common::LogWarning("try to open a KpkRawWriter which is already open! path: %s", path.c_str());
        return false;
    }
    auto entries = filesystem::ReadKpkIndex(index);
    if (!entries) {
        LogError("try to open a kpkrawwriter with invalid index len! index len: %d", int(index.size()));
        return false;
    }
    file_.emplace(framework::Path(path).ToString());
    static constexpr uint8_t kNoHeader[KpkHeader::kSize] = {}; // replaced by Flush
    const char *failure = nullptr;
    if (!file_->IsOpen())
        failure = "can not open a kpkrawwriter, os error! path: %s";
    else if (!file_->Write(kNoHeader, sizeof kNoHeader))
        failure = "write header to kpk os error! path: %s";
    if (failure) {
        LogError(failure, path.c_str());
        Close();
        return false;
    }
    index_ = std::move(*entries);
    added_.clear();
    offset_ = KpkHeader::kSize;
    return true;
}

bool KpkRawWriter::Add(const std::string &name, std::span<const uint8_t> data) {
    if (!file_) {
        LogError("try to write to a KpkRawWriter which is not open! file: %s", name.c_str());
        return false;
    }
    KpkIndexEntry *entry = FindByName(index_, name);
    if (!entry) {
        LogError("try to write unknown file to a KpkRawWriter! file: %s", name.c_str());
        return false;
    }
    if (data.size() != entry->packedSize || common::HashBytes(data.data(), data.size()) != entry->checksum) {
        LogError("file does not match index in KpkRawWriter! file: %s", name.c_str());
        return false;
    }
    static constexpr uint8_t kFill[4] = {};
    uint64_t end = common::RoundUp(offset_ + uint64_t(data.size()), 4);
    size_t fill = end - offset_ - data.size();
    bool fits = end <= std::numeric_limits<uint32_t>::max();
    if (!fits || !file_->Write(data.data(), data.size()) || !file_->Write(kFill, fill)) {
        LogError("io error when write file to KpkRawWriter! file: %s", name.c_str());
        Close();
        return false;
    }
    entry->offset = offset_;
    added_.push_back(*entry);
    offset_ = uint32_t(end);
    return true;
}

bool KpkRawWriter::Flush() {
    if (!file_) {
        LogError("try to flush a KpkRawWriter which is not open!");
        return false;
    }
    std::ranges::sort(added_, {}, &KpkIndexEntry::nameHash);
    common::ByteWriter index, header;
    for (const KpkIndexEntry &entry : added_) filesystem::Write(index, entry);
    filesystem::Write(header, KpkHeader{.count = int32_t(added_.size()), .coded = 1, .indexOffset = offset_});

    const char *failure = nullptr;
    if (!Write(*file_, index))
        failure = "flush kpk indices error!";
    else if (!file_->Rewind() || !Write(*file_, header) || !file_->Finish())
        failure = "flush kpk header error!";
    if (failure) LogError("%s", failure);
    Close();
    return !failure;
}

std::optional<KpkRawWriter::Place> KpkRawWriter::GetInfoFromIndex(const std::string &name) const {
    const KpkIndexEntry *entry = FindByName(index_, name);
    if (!entry) return {};
    return Place{entry->offset, entry->packedSize};
}

} // namespace kivo::package
