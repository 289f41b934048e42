#include "engine/log/LogFile.h"

#include "engine/common/NumberText.h"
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

// The number of this copy of the program, or -1. The counter is one 32-bit word
// that all copies share: how often any of them has opened its log.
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

// Hands the file a whole line at once, so that lines of several writers don't
// mix; only what is longer than any message goes in parts.
class LineWriter {
public:
    explicit LineWriter(std::FILE *file) : file_(file) {}
    ~LineWriter() { Flush(); }

    // Every line feed becomes a carriage return and a line feed.
    void Append(std::string_view text) {
        for (size_t end; (end = text.find('\n')) != std::string_view::npos; text.remove_prefix(end + 1)) {
            Put(text.substr(0, end));
            Put("\r\n");
        }
        Put(text);
    }

private:
    void Put(std::string_view text) {
        while (!text.empty()) {
            size_t count = text.copy(buffer_ + size_, sizeof buffer_ - size_);
            text.remove_prefix(count);
            size_ += count;
            if (size_ == sizeof buffer_) Flush();
        }
    }
    void Flush() {
        std::fwrite(buffer_, 1, size_, file_);
        size_ = 0;
    }

    std::FILE *file_;
    size_t size_ = 0;
    char buffer_[10000];
};

bool Rename(const std::string &from, const std::string &to) { return std::rename(from.c_str(), to.c_str()) == 0; }

std::string NumberedName(std::string oldName, int number) {
    ReplaceFirst(oldName, kRotateMacro, std::to_string(number));
    return oldName;
}

// Moves the numbered files up as far as the first free number, so that 0 is
// free.
void MakeRoom(const std::string &oldName) {
    int last = 0;
    while (last < kKeptFiles - 1 && sys::FileExists(NumberedName(oldName, last))) ++last;
    for (int number = last; number > 0; --number) {
        Rename(NumberedName(oldName, number - 1), NumberedName(oldName, number));
    }
}

bool PutAside(const std::string &path, const std::string &oldName) {
    platform::FileLock unused(path);
    if (!unused) return false;
    framework::CreateDirectories(Path(oldName).GetParent());
    if (oldName.find(kRotateMacro) != std::string::npos) MakeRoom(oldName);
    return Rename(path, NumberedName(oldName, 0));
}

// Nothing tells another process when a mark goes.
void WaitUntilUnused(const std::string &path, int milliseconds) {
    const double end = sys::GetTimeMs() + milliseconds;
    while (sys::GetTimeMs() < end && sys::FileExists(path) && !platform::FileLock(path)) sys::Sleep(20);
}

} // namespace

void LogFile::SetOption(std::string_view key, std::string_view value) {
    if (value.empty()) return;
    if (key == "FileName") name_ = value;
    if (key == "OldFileName") oldName_ = value;
    if (key == "Patience") ReadNumber(value, patienceMs_);
}

void LogFile::Open() {
    CloseFile();
    int instance = CountInstance(instanceCounter_);
    path_ = ResolveName(name_, instance);
    WaitUntilUnused(path_, patienceMs_);
    if (sys::FileExists(path_)) {
        if (!PutAside(path_, ResolveName(oldName_, instance))) return;
    } else {
        framework::CreateDirectories(Path(path_).GetParent());
    }
    file_ = std::fopen(path_.c_str(), "abe"); // e: started programs do not get it
    if (!file_) return;
    std::setvbuf(file_, nullptr, _IONBF, 0);
    inUse_ = platform::FileLock(path_);
    if (!inUse_) CloseFile(); // another copy of the program was faster
}

void LogFile::CloseFile() {
    if (file_) std::fclose(file_);
    file_ = nullptr;
    inUse_ = {};
    instanceCounter_.Close();
}

void LogFile::Close() {
    const bool isOurs = file_; // else another copy of the program may write it
    CloseFile();
    if (isOurs) std::remove(path_.c_str());
}

void LogFile::Write(int, std::string_view prefix, std::string_view text) {
    if (!file_) return;
    LineWriter line(file_);
    line.Append(prefix);
    line.Append(text);
    if (!text.ends_with('\n')) line.Append("\n");
}

} // namespace kivo::common
