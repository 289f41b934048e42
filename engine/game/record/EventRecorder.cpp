#include "engine/game/record/EventRecorder.h"

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Clock.h"
#include "engine/framework/Path.h"
#include "engine/game/IGame.h"
#include "platform/Files.h"

namespace kivo::game {

using common::ByteWriter;
using common::LogError;

static std::string MakeFileName() {
    sys::LocalTime now;
    sys::GetLocalTime(now);
    char name[64];
    std::snprintf(name, sizeof name, "./record/kivo[%04d-%02d-%02d][%02d-%02d-%02d.%03d].rec", now.year, now.month,
                  now.day, now.hour, now.minute, now.second, now.millisecond);
    return name;
}

std::vector<EventRecorder::Pending> EventRecorder::TakePending() {
    sys::MutexLock lock(lock_);
    return std::exchange(pending_, {});
}

void EventRecorder::Reset() {
    for (const Pending &pending : TakePending()) pending.record->Release();
    replacedFiles_.clear();
}

bool EventRecorder::Open(const char *path) {
    if (file_) return true;
    std::string name = path ? path : "";
    if (name.empty()) {
        framework::CreateDirectories("./record");
        name = MakeFileName();
    }
    file_.reset(std::fopen(platform::FindPathToWrite(name).c_str(), "wbe")); // e: child processes do not inherit it
    header_.tableOffset = 0;
    if (!file_ || !WriteHeader()) {
        LogError("Failed to open record file \"%s\"", path ? path : "");
        file_.reset();
        return false;
    }
    WriteConfig();
    sys::MutexLock lock(lock_);
    files_.clear();
    isOpen_ = true;
    return true;
}

void EventRecorder::Close() {
    if (!file_) return;
    {
        sys::MutexLock lock(lock_);
        isOpen_ = false;
    }
    long end = std::ftell(file_.get());
    if (end > 0 && end <= long(UINT32_MAX) && WriteFile(MakeFileTable())) {
        header_.tableOffset = uint32_t(end);
        WriteHeader();
    }
    const bool hasFailed = std::ferror(file_.get());
    if (std::fclose(file_.release()) != 0 || hasFailed) LogError("Failed to write the record file to its end!");
}

void EventRecorder::OnResourceOpened(const std::string &path, const IFile *file) {
    const int32_t key = GetKey(path);
    {
        sys::MutexLock lock(lock_);
        const auto known = files_.find(key);
        if (!isOpen_ || (known != files_.end() && known->second)) return;
    }
    const ContentHash content = HashContent(file);
    sys::MutexLock lock(lock_);
    ContentHash &known = files_[key]; // a mesh is streamed first, and later read as a whole
    if (!known) known = content;
}

ByteWriter EventRecorder::MakeFileTable() {
    ByteWriter table;
    sys::MutexLock lock(lock_);
    table.Write<uint32_t>(uint32_t(files_.size()));
    for (const auto &[path, content] : files_) {
        table.Write<int32_t>(path);
        table.Write<uint32_t>(content.value_or(0));
    }
    return table;
}

void EventRecorder::WriteConfig() {
    if (!config_) return;
    std::string text = config_->GetXmlText();
    ByteWriter data;
    data.Write<uint32_t>(uint32_t(configName_.size()));
    data.Write<uint32_t>(uint32_t(text.size()));
    data.WriteText(configName_);
    data.WriteText(text);
    if (!WriteRecord(RecordHeader::kConfigFrame, RecordHeader::kConfigKind, data.Bytes()))
        LogError("Failed to serialize data!");
    ReplaceConfigFiles(false);
    std::fflush(file_.get());
}

void EventRecorder::RegisterKind(const RecordKind &kind) {
    if (kind.once) kind.once();
}

void EventRecorder::Record(uint32_t kind, common::IRecordData *record, void *out) {
    record->Apply(out);
    {
        sys::MutexLock lock(lock_);
        if (isOpen_) {
            pending_.push_back({kind, record});
            return;
        }
    }
    LogError("Event recorder is not initialized!");
    record->Release();
}

void EventRecorder::EndFrame() {
    IGame *game = common::g_interfaces.game;
    uint32_t frame = game ? uint32_t(game->GetLogicFrameCount()) : 0;
    const std::vector<Pending> records = TakePending();
    for (const Pending &pending : records) {
        data_.Clear();
        if (!pending.record->Write(*this) || !WriteRecord(frame, pending.kind, data_.Bytes()))
            LogError("Failed to serialize data!");
        pending.record->Release();
    }
    // Flush after each frame, because the recording is needed most if the game crashes.
    if (!records.empty() && file_ && std::fflush(file_.get()) != 0) LogError("Failed to serialize data!");
}

bool EventRecorder::Write(const void *data, size_t length) {
    if (!file_) return false;
    common::LogPrint(common::LogLevel::Trace, "EventRecorder::Write write_id:%d\n", ++writes_);
    data_.WriteBytes(data, length);
    return true;
}

// If a record cannot be written completely, the next one overwrites it.
bool EventRecorder::WriteRecord(uint32_t frame, uint32_t kind, const std::string &data) {
    record_.Clear();
    RecordHeader{.frame = frame, .kind = kind, .length = uint32_t(data.size())}.Write(record_);
    record_.WriteText(data);
    // Does not call ftell beforehand, because that would be a system call for each record.
    const size_t written = std::fwrite(record_.Bytes().data(), 1, record_.Size(), file_.get());
    if (written == record_.Size()) return true;
    std::fseek(file_.get(), -long(written), SEEK_CUR);
    return false;
}

bool EventRecorder::WriteFile(const ByteWriter &bytes) {
    return file_ && std::fwrite(bytes.Bytes().data(), 1, bytes.Size(), file_.get()) == bytes.Size();
}

bool EventRecorder::WriteHeader() {
    ByteWriter bytes;
    header_.Write(bytes);
    return std::fseek(file_.get(), 0, SEEK_SET) == 0 && WriteFile(bytes) && std::fseek(file_.get(), 0, SEEK_END) == 0 &&
           std::fflush(file_.get()) == 0;
}

void EventRecorder::SetClientSize(int width, int height) {
    header_.clientWidth = uint32_t(width);
    header_.clientHeight = uint32_t(height);
    if (file_) WriteHeader();
}

} // namespace kivo::game
