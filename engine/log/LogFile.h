#pragma once

#include "engine/common/log/ILog.h"
#include "engine/common/memory/SharedMemory.h"
#include "platform/Files.h"

#include <cstdio>

namespace kivo::common {

// Writes every line to a text file, and keeps the files of earlier runs under other names.
//
// Options: "FileName" and "OldFileName", used at the next Open. Both may hold, once each:
//   %INST%              number of this copy of the program: 0 for the first that runs, -1 when it can't be told
//   %APPDIR% %WORKDIR%  folder of the program, current folder
//   %DATE% %TIME%       local time of the opening, as 20240131 and 235959
//   %ROTATE%            in the old name: 0 for the newest earlier run to 7 for the oldest
class LogFile final : public ILogOutput {
public:
    ~LogFile() { CloseFile(); }

    // On disk when this returns. Every line feed becomes a carriage return and a line feed. Works in a crash handler.
    void Write(int channel, std::string_view prefix, std::string_view text) override;
    void SetOption(std::string_view key, std::string_view value) override;
    // When the earlier file cannot be put aside, because another copy of the program still writes it, this run has no
    // log file, and the terminal says so.
    void Open() override;
    // Deletes the file, too.
    void Close() override;
    void Flush() override {}

    // For a log that stays open to the very end: the system would keep the counter of copies for ever.
    void ReleaseCounter() { instanceCounter_.Close(); }

    // Of the file last opened; empty before that, and when there is none.
    const std::string &GetPath() const { return path_; }

private:
    // Reaches the file at once, so that lines of several writers don't mix; only what is longer than any message goes
    // in parts.
    struct Line {
        size_t size = 0;
        bool isCut = false; // a part has not found room, so that no later one may follow
        char buffer[10000];
    };
    void Append(Line &line, std::string_view text); // every line feed becomes a carriage return and a line feed
    void Flush(Line &line);
    // False when another copy of the program has it.
    bool TakeFile(const std::string &oldName);
    void CloseFile();

    std::string name_ = "%WORKDIR%/log.txt";
    std::string oldName_ = "%WORKDIR%/log_old_%ROTATE%.txt";
    std::string path_;
    std::FILE *file_ = nullptr;
    bool isOwn_ = false;      // an ordinary file, which this program alone writes
    bool isLineOpen_ = false; // what was written last does not end with a line feed
    platform::FileLock inUse_;
    SharedMemory instanceCounter_; // held while the file is open, so that the count lasts as long as any copy runs
};

} // namespace kivo::common
