#pragma once

#include "engine/common/log/ILog.h"
#include "engine/common/memory/SharedMemory.h"
#include "platform/Files.h"

#include <cstdio>

namespace kivo::common {

// Writes all lines to a text file, and keeps the files of earlier runs with other names.
//
// The options "FileName" and "OldFileName" are used at the next Open. Both can contain each of these names once:
//   %INST%              number of this running copy of the program: 0 for the first one, -1 if unknown
//   %APPDIR% %WORKDIR%  folder of the executable, current folder
//   %DATE% %TIME%       local time when the file is opened, as 20240131 and 235959
//   %ROTATE%            only in OldFileName: 0 for the newest earlier run to 7 for the oldest
class LogFile final : public ILogOutput {
public:
    ~LogFile() { CloseFile(); }

    // The line is in the file when this returns. Line feeds become CR LF. Safe to use in a crash handler.
    void Write(int channel, std::string_view prefix, std::string_view text) override;
    void SetOption(std::string_view key, std::string_view value) override;
    // If the earlier file cannot be renamed, because another copy of the program still writes to it, this run has no
    // log file. In that case, a message is written to the terminal.
    void Open() override;
    // Also deletes the file.
    void Close() override;
    void Flush() override {}

    // For a log that is open until the very end. Otherwise the system would keep the counter of running copies forever.
    void ReleaseCounter() { instanceCounter_.Close(); }

    // The path of the last file that was opened. Empty if there is none.
    const std::string &GetPath() const { return path_; }

private:
    // A line is written at once, so that the lines of several programs do not mix. Only lines that are longer than any
    // message are written in parts.
    struct Line {
        size_t size = 0;
        bool isCut = false; // writing a part has failed, so skip all later parts
        char buffer[10000];
    };
    void Append(Line &line, std::string_view text); // line feeds become CR LF
    void Flush(Line &line);
    // Returns false if another copy of the program uses the file.
    bool TakeFile(const std::string &oldName);
    void CloseFile();

    std::string name_ = "%WORKDIR%/log.txt";
    std::string oldName_ = "%WORKDIR%/log_old_%ROTATE%.txt";
    std::string path_;
    std::FILE *file_ = nullptr;
    bool isOwn_ = false;      // a regular file that only this program writes
    bool isLineOpen_ = false; // the last text does not end with a line feed
    platform::FileLock inUse_;
    // Open as long as the file, so that the counter exists as long as any copy of the program runs.
    SharedMemory instanceCounter_;
};

} // namespace kivo::common
