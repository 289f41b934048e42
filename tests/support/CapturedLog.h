#pragma once

#include "engine/common/log/LogBase.h"
#include "engine/common/module/GlobalInterfaces.h"

#include <algorithm>
#include <mutex>
#include <string>
#include <vector>

namespace kivo::tests {

// Collects the log of the code under test, as long as the object exists:
//
//     CapturedLog log;
//     ...
//     EXPECT_TRUE(log.Has("[ERROR] Cannot open"));
class CapturedLog final : public common::LogBase {
public:
    struct Line {
        int channel;
        int level;
        std::string text;
    };

    CapturedLog() : previous_(common::g_interfaces.log) { common::g_interfaces.log = this; }
    ~CapturedLog() { common::g_interfaces.log = previous_; }

    // Returns the lines so far, without the banners.
    std::vector<Line> Lines() const {
        std::lock_guard lock(mutex_);
        return lines_;
    }
    void Clear() {
        std::lock_guard lock(mutex_);
        lines_.clear();
    }
    // True if any line contains `text`.
    bool Has(std::string_view text) const {
        std::lock_guard lock(mutex_);
        return std::any_of(lines_.begin(), lines_.end(),
                           [&](const Line &line) { return line.text.find(text) != std::string::npos; });
    }

    void Write(int channel, int level, std::string_view text) override {
        if (!IsOn(channel, level)) return;
        std::lock_guard lock(mutex_);
        lines_.push_back({channel, level, std::string(text)});
    }
    void WriteRaw(int, int, std::string_view) override {}
    int PushTrace(int, std::string_view) override { return -1; }
    void PopTrace(int, uint32_t) override {}
    void DumpTrace() override {}
    std::string GetTraceText() const override { return {}; }
    common::LogKind GetKind() const override { return common::LogKind::Log; }
    void GetRecentLines(int, LineCallback, void *) const override {}
    void RegisterThread(common::LogThread, uint32_t) override {}
    void AddOutput(common::ILogOutput *) override {}
    void RemoveOutput(common::ILogOutput *) override {}
    common::ILogOutput *GetOutput(common::LogOutputIndex) override { return nullptr; }
    std::string GetLogFilePath() const override { return {}; }
    void FlushOutputs() override {}

private:
    common::ILog *previous_;
    mutable std::mutex mutex_;
    std::vector<Line> lines_;
};

} // namespace kivo::tests
