/*
 * Writes values of the last frame as rows of CSV files, either for all counters or for chosen
 * timers and counters. Cells are fetched by name while a row is built, so a column whose item can
 * no longer be found stays in place with an empty cell. The choice is kept in items_: ReadSettings
 * loads it, WriteItems selects from it, and AddNewItems adds unknown names to it and to the
 * settings file.
 */
#include "engine/utils/profiling/PerfReports.h"

#include "engine/common/NumberText.h"
#include "engine/utils/profiling/PerfSystem.h"

#include <algorithm>
#include <cerrno>
#include <fstream>
#include <iterator>

namespace kivo::utils {

static constexpr const char *kSettingsFile = "output_setting.ini";
static constexpr const char *kFrameColumn = "\xD6\xA1\xCA\xFD"; // "frame number" in Chinese, GBK

std::FILE *PerfCsv::Open() {
    if (!fileName_.empty()) return std::fopen(fileName_.c_str(), "ae");
    for (int number = -1;; ++number) {
        std::string name = name_ + (number < 0 ? "" : "_" + std::to_string(number)) + ".csv";
        // The x flag makes creation fail if the file exists, so no existing file is overwritten.
        // Only that error leads to the next number; any other, such as a missing permission, ends
        // the search.
        std::FILE *file = std::fopen(name.c_str(), "wxe");
        if (file) {
            fileName_ = std::move(name);
            std::fputs(kFrameColumn, file);
        }
        if (file || errno != EEXIST) return file;
    }
}

void PerfCsv::Write(int frame, const std::vector<std::string> &columns,
                    const std::function<std::string(const std::string &)> &getCell) {
    // Opened before columns_ changes. If this fails, new columns stay unrecorded and their names
    // are written with a later row.
    std::FILE *file = Open();
    if (!file) return;
    std::string text;
    for (const std::string &column : columns) {
        if (std::find(columns_.begin(), columns_.end(), column) != columns_.end()) continue;
        columns_.push_back(column);
        text += "," + column;
    }
    // If column A has 5 in frame 7, and B joins in frame 8, the file gets "7,5", then ",B" on the
    // same line, then "8,6,2" on the next.
    text += "\n" + std::to_string(frame);
    for (const std::string &column : columns_) text += "," + getCell(column);
    std::fwrite(text.data(), 1, text.size(), file);
    std::fclose(file);
}

static std::string FormatCount(const IPerfCounter *counter) {
    return counter ? std::to_string(int64_t(counter->GetLastValue().first)) : "";
}

static std::string FormatTime(const IPerfTimer *timer) {
    return timer ? common::NumberText(timer->GetLastValue().first, 4).CStr() : "";
}

void PerfReports::WriteCounters() {
    std::vector<std::string> names;
    for (const PerfCounter *counter : system_.GetCounters().List()) names.push_back(counter->GetName());
    counters_.Write(system_.GetFrame(), names,
                    [this](const std::string &name) { return FormatCount(system_.GetCounters().Find(name)); });
}

void PerfReports::WriteItems() {
    std::vector<std::string> names;
    for (const auto &[name, value] : items_)
        if (value > 0) names.push_back(name);
    memory_.Write(system_.GetFrame(), names, [this](const std::string &name) {
        // A counter takes precedence over a timer of the same name.
        const IPerfCounter *counter = system_.GetCounters().Find(name);
        return counter ? FormatCount(counter) : FormatTime(system_.GetTimers().Find(name));
    });
    // New names get the value 0, so they become columns only once the settings file is changed and
    // read again.
    AddNewItems();
}

// Calls take(name, value) for every line below the header.
template <class Take>
static void ReadItems(std::istream &file, Take take) {
    std::string line;
    std::getline(file, line);
    while (std::getline(file, line))
        if (size_t end = line.find('='); end != line.npos)
            take(line.substr(0, end), common::ReadClamped(&line[end + 1]));
}

void PerfReports::ReadSettings() {
    items_.clear();
    std::ifstream file(kSettingsFile);
    ReadItems(file, [this](std::string name, int value) { items_[std::move(name)] = value; });
}

void PerfReports::AddNewItems() {
    std::map<std::string, int> added;
    auto add = [&](const auto &table) {
        for (const auto *item : table.List())
            if (items_.try_emplace(item->GetName(), 0).second) added[item->GetName()] = 0;
    };
    add(system_.GetCounters());
    add(system_.GetTimers());
    if (added.empty()) return;

    // Append mode puts each write at the end, wherever reading has stopped.
    std::fstream file(kSettingsFile, std::ios::in | std::ios::out | std::ios::app);
    if (file.peek() == EOF) {
        // Peeking into an empty file sets the end-of-file state, in which the writes below would
        // fail.
        file.clear();
        file << "[Items]\n";
    } else {
        // The file may list names that items_ lacks, for example after ClearSettings. Removing
        // them here avoids duplicate lines.
        ReadItems(file, [&](const std::string &name, int) { added.erase(name); });
        // The last line may lack its line break if the file was edited.
        file.clear();
        file.seekg(-1, std::ios::end);
        if (file.get() != '\n') file << '\n';
    }
    for (const auto &[name, value] : added) file << name << "=0\n";
}

} // namespace kivo::utils
