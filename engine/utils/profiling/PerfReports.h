#pragma once

#include <cstdio>
#include <functional>
#include <map>
#include <string>
#include <vector>

namespace kivo::utils {

class PerfSystem;

// A table of numbers by frame. Its first row makes the file, under a name that is still free: NAME.csv, NAME_0.csv and
// so on. A row has no line end of its own, so that a column that turns up later is named behind the last row.
class PerfCsv {
public:
    explicit PerfCsv(std::string name) : name_(std::move(name)) {}

    // Adds a row, and the columns that are not there yet. Does nothing when the file can't be written.
    void Write(int frame, const std::vector<std::string> &columns,
               const std::function<std::string(const std::string &column)> &getCell);

private:
    std::FILE *Open();

    std::string name_;
    std::string fileName_;
    std::vector<std::string> columns_;
};

// What the performance system writes to the working folder: counter_info.csv has every counter, memory_info.csv the
// timers and counters that the user has chosen in output_setting.ini:
//
//     [Items]
//     Render=1
//     Update=0
//
// Names that the file lacks are added to it with a 0.
class PerfReports {
public:
    explicit PerfReports(const PerfSystem &system) : system_(system) {}

    void ReadSettings();
    void ForgetSettings() { items_.clear(); }
    void WriteCounters();
    void WriteItems();

private:
    void AddNewItems();

    const PerfSystem &system_;
    std::map<std::string, int> items_; // above 0: a column
    PerfCsv counters_{"counter_info"};
    PerfCsv memory_{"memory_info"};
};

} // namespace kivo::utils
