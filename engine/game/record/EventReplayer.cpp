#include "engine/game/record/EventReplayer.h"

#include "engine/common/WholeFile.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Path.h"
#include "engine/game/IGame.h"
#include "engine/loading/RecordData.h"

#include <algorithm>
#include <utility>

namespace kivo::game {

using common::ByteReader;
using common::IRecordData;
using common::LogError;
using common::LogLevel;
using common::LogPrint;

namespace {

constexpr char kFolder[] = "./record/";

std::string FindNewest() {
    std::vector<framework::Path> entries;
    framework::ListDirectory(kFolder, entries);
    std::string newest;
    for (const framework::Path &entry : entries) {
        std::string name = entry.GetFileName();
        if (name.starts_with("kivo") && name.ends_with(".rec")) newest = std::max(newest, name);
    }
    return newest.empty() ? "kivo.rec" : kFolder + newest;
}

// Apply stores these records until the game asks for them.
bool IsKeptByApply(uint32_t kind) {
    return kind == common::AsyncReplyRecordData::kKind || (kind >= 0x303 && kind <= 0x307);
}

uint32_t CurrentFrame() {
    IGame *game = common::g_interfaces.game;
    return game ? uint32_t(game->GetLogicFrameCount()) : 0;
}

} // namespace

void EventReplayer::Replies::Release() {
    for (IRecordData *record : std::exchange(records, {})) record->Release();
}

void EventReplayer::Reset() {
    for (auto &[key, replies] : replies_) replies.Release();
    replies_.clear();
    readers_.clear();
    once_.clear();
    perFrame_.clear();
    replacedFiles_.clear();
}

bool EventReplayer::Open(const char *path) {
    config_->GetAttributeBool("client", "RecordCatchUp", isCatchUp_, false);
    if (!content_.empty()) return true;
    const bool isNamed = path && *path;
    if (!common::ReadWholeFile(isNamed ? path : FindNewest(), content_) &&
        !(isNamed && common::ReadWholeFile(kFolder + std::string(path), content_))) {
        LogError("Failed to open record file \"%s\"", path ? path : "");
        return false;
    }
    records_ = ByteReader(content_.data(), content_.size());
    const bool isValid = header_.Read(records_);
    if (IsDumping())
        dump_ << "Record file hearder: signature: " << header_.signature << " version: " << header_.version
              << " client_width: " << header_.clientWidth << " client_height: " << header_.clientHeight
              << " offset: " << header_.tableOffset << " game_version: " << header_.gameVersion << '\n';
    if (!isValid) {
        LogError("Invalid record file");
        Close();
        return false;
    }
    // A recording that was not closed has no table, and its records go on to the end of the file.
    if (header_.tableOffset >= RecordFileHeader::kSize && header_.tableOffset <= content_.size()) {
        ReadFileTable();
        records_ = records_.Part(RecordFileHeader::kSize, header_.tableOffset - RecordFileHeader::kSize);
    }
    ReadConfig();
    return true;
}

void EventReplayer::Close() {
    comparesFiles_ = false;
    records_ = {};
    content_.clear();
    dump_.close();
}

bool EventReplayer::OpenDump(const char *path) {
    dump_.open(path);
    return dump_.is_open();
}

void EventReplayer::ReadFileTable() {
    ByteReader table = records_.Part(header_.tableOffset, content_.size() - header_.tableOffset);
    for (auto count = table.Read<uint32_t>(); count > 0 && table.Ok(); --count) {
        const auto path = table.Read<int32_t>();
        const auto content = table.Read<uint32_t>();
        if (table.Ok()) files_.emplace(path, content);
    }
    comparesFiles_ = !files_.empty(); // older recordings have no hashes of files
}

void EventReplayer::OnResourceOpened(const std::string &path, const IFile *file) {
    if (!comparesFiles_) return;
    const auto recorded = files_.find(GetKey(path));
    if (recorded == files_.end()) {
        LogError("[File Diff]file[%s] didn't exist in recored\n", path.c_str());
        return;
    }
    if (HashContent(file).value_or(recorded->second) == recorded->second) return;
    if (file)
        LogError("[File Diff]file[%s] in play mode is different from in record mode\n", path.c_str());
    else
        LogError("[File Diff]file[%s] miss in record mode\n", path.c_str());
}

void EventReplayer::ReadConfig() {
    if (!config_) return;
    replacedFiles_.clear();
    ReplaceConfigFiles(true);
    utils::XmlDoc recorded;
    for (;;) {
        ByteReader next = records_;
        RecordHeader header;
        if (!header.Read(next) || header.kind != RecordHeader::kConfigKind) break;
        auto nameLength = next.Read<uint32_t>();
        auto textLength = next.Read<uint32_t>();
        std::string name(next.ReadText(nameLength));
        std::string_view text = next.ReadText(textLength);
        if (!next.Ok() || name.empty()) break;
        records_ = next;
        if (name == configName_)
            recorded.LoadFromMemory(text);
        else if (!GetReplacedPath(name.c_str()))
            SetReplacedPath(name.c_str(), GetTemporaryName(name).c_str());
    }
    // For "a.b/c.xml", the temporary name is in the folder "a_temp.b", which the game does not create.
    for (const ReplacedFile &file : replacedFiles_)
        if (const std::string folder = framework::FolderOf(file.replacement);
            !folder.empty() && folder != framework::FolderOf(file.name))
            framework::CreateDirectories(folder);
    recorded->GetAttributeBool("client", "RecordDebug", isRecordDebug_, false);
    if (IsDumping() && recorded) DumpConfig(recorded);
}

void EventReplayer::DumpConfig(utils::XmlDoc &recorded) {
    dump_ << "old kivo.xml:\n" << recorded->GetXmlText() << "\nconfig file:\n";
    for (const ReplacedFile &file : replacedFiles_)
        dump_ << "file name: " << file.name << "\nfile content:\n" << file.replacement << '\n';
}

void EventReplayer::RegisterKind(const RecordKind &kind) {
    readers_[kind.kind] = kind.reader;
    if (kind.once) once_.push_back(kind.once);
    if (kind.perFrame) perFrame_.push_back(kind.perFrame);
}

void EventReplayer::EndFrame() {
    LogPrint(LogLevel::Trace, "EventReplayer::EndFrame");
    for (auto call : perFrame_) call();
    for (auto call : std::exchange(once_, {})) call();
    const bool goesOn = ApplyFrame(CurrentFrame());
    dump_.flush();
    if (goesOn) return;
    records_ = {};
    if (IGame *game = common::g_interfaces.game) game->Exit();
}

void EventReplayer::ApplyStartUp() {
    for (auto call : std::exchange(once_, {})) call();
    for (uint32_t frame; ByteReader(records_).Read<uint32_t>(frame) && frame == 0;)
        if (!ApplyRecord()) records_ = {}; // the game ends with this frame
}

bool EventReplayer::ApplyFrame(uint32_t frame) {
    while (records_.Remaining()) {
        ByteReader peek = records_;
        auto next = peek.Read<uint32_t>();
        if (!peek.Ok()) return false;
        if (next && next <= frame) {
            LogError("Invalid frame sequence (current frame: %d, next frame: %d)!", int(frame), int(next));
            return false;
        }
        if (next > frame + 1) return true;
        if (!ApplyRecord()) return false;
    }
    return false;
}

bool EventReplayer::ApplyRecord() {
    RecordHeader header;
    if (!header.Read(records_)) return false;
    LogPrint(LogLevel::Trace, "header: frame_no:%d type:%d length:%d ", int(header.frame), int(header.kind),
             int(header.length));
    if (IsDumping())
        dump_ << "header: frame_no:" << int(header.frame) << " type:" << header.kind << " length:" << header.length
              << '\n';
    auto reader = readers_.find(header.kind);
    if (reader == readers_.end()) {
        LogError("Handler #%x not found!", header.kind);
        return false;
    }
    record_ = ByteReader(records_.ReadBytes(header.length));
    IRecordData *record = records_.Ok() ? reader->second(*this) : nullptr;
    if (!record) {
        LogError("Invalid record data for #%x", header.kind);
        return false;
    }
    if (record_.Remaining()) {
        LogError("Invalid record size for #%x", header.kind);
        record->Release();
        return false;
    }
    if (IsDumping()) dump_ << record->ToString() << '\n';
    record->Apply(nullptr);
    if (!IsKeptByApply(header.kind)) record->Release();
    return true;
}

bool EventReplayer::Read(void *data, size_t length) {
    LogPrint(LogLevel::Trace, "EventReplayer::Read read_id:%d\n", ++reads_);
    std::span<const uint8_t> bytes = record_.ReadBytes(length);
    std::copy(bytes.begin(), bytes.end(), static_cast<uint8_t *>(data));
    return record_.Ok();
}

void EventReplayer::GetClientSize(int &width, int &height) const {
    width = int(header_.clientWidth);
    height = int(header_.clientHeight);
}

void EventReplayer::SetGameVersion(int version) {
    constexpr int level = 30;
    LogPrint(level, "cur game version:%d\n", version);
    if (uint32_t(version) != header_.gameVersion)
        LogError("cur game version doesn't match with the record one, continued replay would behave unexpected.\n");
}

void EventReplayer::StoreReply(uint32_t dataType, uint32_t key, IRecordData *record) {
    Replies &replies = replies_[{dataType, key}];
    // Replies of an earlier frame are not needed anymore.
    if (uint32_t frame = CurrentFrame(); frame > replies.frame) {
        replies.frame = frame;
        replies.Release();
    }
    replies.records.push_back(record);
}

IRecordData *EventReplayer::TakeReply(uint32_t dataType, uint32_t key) {
    auto found = replies_.find({dataType, key});
    if (found == replies_.end() || found->second.records.empty()) return nullptr;
    IRecordData *record = found->second.records.front();
    found->second.records.pop_front();
    return record;
}

} // namespace kivo::game
