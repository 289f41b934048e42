#include "engine/log/LogFile.h"

#include "engine/common/log/DebugPrintf.h"
#include "engine/framework/Clock.h"
#include "engine/framework/Path.h"

#include <atomic>
#include <cerrno>

namespace kivo::common {

namespace {

using framework::Path;

constexpr std::string_view kRotateMacro = "%ROTATE%";
constexpr int kKeptFiles = 8;

void ReplaceFirst(std::string &text, std::string_view macro, std::string_view value) {
    size_t at = text.find(macro);
    if (at != std::string::npos) text.replace(at, macro.size(), value);
}

// Returns the number of this running copy of the program, or -1. The counter is a 32-bit number that all copies share.
// It counts how often any of them has opened its log.
int CountInstance(SharedMemory &counter) {
    std::string name = "Local\\KivoLogInstanceCounter_" + framework::GetExecutablePath().GetFileName();
    if (!counter.Create(name.c_str(), false, sizeof(uint32_t))) {
        DebugPrintf("Could not create file mapping object (%d).", errno);
        return -1;
    }
    void *word = counter.MapView(0, sizeof(uint32_t));
    if (!word) {
        DebugPrintf("Could not map view of file (%d).", errno);
        counter.Close();
        return -1;
    }
    int instance = int(std::atomic_ref(*static_cast<uint32_t *>(word)).fetch_add(1));
    counter.UnmapView(word);
    return instance;
}

std::string ResolveName(std::string name, int instance) {
    sys::LocalTime now;
    sys::GetLocalTime(now);
    char date[16], time[16];
    std::snprintf(date, sizeof date, "%04d%02d%02d", now.year, now.month, now.day);
    std::snprintf(time, sizeof time, "%02d%02d%02d", now.hour, now.minute, now.second);
    ReplaceFirst(name, "%INST%", std::to_string(instance));
    ReplaceFirst(name, "%APPDIR%", framework::GetExecutableDir().ToString());
    ReplaceFirst(name, "%WORKDIR%", framework::GetCurrentDir().ToString());
    ReplaceFirst(name, "%DATE%", date);
    ReplaceFirst(name, "%TIME%", time);
    return Path(std::move(name)).ToString();
}

bool Rename(const std::string &from, const std::string &to) { return std::rename(from.c_str(), to.c_str()) == 0; }

std::string NumberedName(std::string oldName, int number) {
    ReplaceFirst(oldName, kRotateMacro, std::to_string(number));
    return oldName;
}

// Increases the numbers of the old files, up to the first unused number, so that 0 becomes free.
void ShiftOldFiles(const std::string &oldName) {
    int last = 0;
    while (last < kKeptFiles - 1 && sys::FileExists(NumberedName(oldName, last))) ++last;
    for (int number = last; number > 0; --number) {
        Rename(NumberedName(oldName, number - 1), NumberedName(oldName, number));
    }
}

bool RotateFile(const std::string &path, const std::string &oldName) {
    platform::FileLock unused(path);
    if (!unused) return false;
    framework::CreateDirectories(Path(oldName).GetParent());
    if (oldName.find(kRotateMacro) != std::string::npos) ShiftOldFiles(oldName);
    return Rename(path, NumberedName(oldName, 0));
}

} // namespace

void LogFile::SetOption(std::string_view key, std::string_view value) {
    if (value.empty()) return;
    if (key == "FileName") name_ = value;
    if (key == "OldFileName") oldName_ = value;
}

void LogFile::Open() {
    CloseFile();
    int instance = CountInstance(instanceCounter_);
    path_ = ResolveName(name_, instance);
    if (TakeFile(ResolveName(oldName_, instance))) return;
    if (errno == EWOULDBLOCK)
        DebugPrintf("Another copy of the game writes to the log %s. To give each copy its own log, use %%INST%% in the "
                    "name: <log FileName=\"%%WORKDIR%%/log%%INST%%.txt\"/>.",
                    path_.c_str());
    else
        DebugPrintf("Cannot write to the log %s (%d).", path_.c_str(), errno);
    path_.clear();
}

bool LogFile::TakeFile(const std::string &oldName) {
    // Pipes, devices, and links to other places are not renamed, and several programs can write to them.
    const bool isOwn = !sys::FileExists(path_) || platform::IsPlainFile(path_);
    if (!sys::FileExists(path_))
        framework::CreateDirectories(Path(path_).GetParent());
    else if (isOwn && !RotateFile(path_, oldName))
        return false;
    file_ = platform::OpenToAppend(path_);
    if (!file_) return false;
    std::setvbuf(file_, nullptr, _IONBF, 0);
    isLineOpen_ = false;
    isOwn_ = isOwn;
    if (isOwn) inUse_ = platform::FileLock(path_);
    if (isOwn && !inUse_) CloseFile(); // another copy of the program was faster
    return file_;
}

void LogFile::CloseFile() {
    if (file_) std::fclose(file_);
    file_ = nullptr;
    inUse_ = {};
    instanceCounter_.Close();
}

void LogFile::Close() {
    const bool isOurs = file_ && isOwn_; // otherwise another copy of the program may write to it
    CloseFile();
    if (isOurs) std::remove(path_.c_str());
}

void LogFile::Write(int, std::string_view prefix, std::string_view text) {
    if (!file_) return;
    Line line;
    if (isLineOpen_) Append(line, "\n"); // the last line is incomplete, because the disk was full
    Append(line, prefix);
    Append(line, text);
    if (!text.ends_with('\n')) Append(line, "\n");
    Flush(line);
}

void LogFile::Append(Line &line, std::string_view text) {
    auto put = [&](std::string_view part) {
        while (!part.empty()) {
            const size_t count = part.copy(line.buffer + line.size, sizeof line.buffer - line.size);
            part.remove_prefix(count);
            line.size += count;
            if (line.size == sizeof line.buffer) Flush(line);
        }
    };
    for (size_t end; (end = text.find('\n')) != std::string_view::npos; text.remove_prefix(end + 1)) {
        put(text.substr(0, end));
        put("\r\n");
    }
    put(text);
}

void LogFile::Flush(Line &line) {
    const size_t written = line.isCut ? 0 : std::fwrite(line.buffer, 1, line.size, file_);
    if (written > 0) isLineOpen_ = line.buffer[written - 1] != '\n';
    line.isCut |= written < line.size;
    line.size = 0;
}

} // namespace kivo::common
