#pragma once

#include <cstdio>
#include <functional>
#include <map>
#include <string>
#include <vector>

namespace kivo::utils {

class PerfSystem;

// A CSV file with one row per frame. The first row creates the file, under the first free name of NAME.csv, NAME_0.csv,
// and so on. Rows do not end with a line break, because the names of columns that are added later follow the last row.
class PerfCsv {
public:
    explicit PerfCsv(std::string name) : name_(std::move(name)) {}

    // Adds a row, and columns that are new. Does nothing if the file cannot be written.
    void Write(int frame, const std::vector<std::string> &columns,
               const std::function<std::string(const std::string &column)> &getCell);

private:
    std::FILE *Open();

    std::string name_;
    std::string fileName_;
    std::vector<std::string> columns_;
};

// The reports of the performance system in the working folder. counter_info.csv contains all counters, memory_info.csv
// the timers and counters that the user has chosen in output_setting.ini:
//
//     [Items]
//     Render=1
//     Update=0
//
// Names that are missing in this file are added to it with the value 0.
class PerfReports {
public:
    explicit PerfReports(const PerfSystem &system) : system_(system) {}

    void ReadSettings();
    void ClearSettings() { items_.clear(); }
    void WriteCounters();
    void WriteItems();

private:
    void AddNewItems();

    const PerfSystem &system_;
    std::map<std::string, int> items_; // above 0 if the item is a column
    PerfCsv counters_{"counter_info"};
    PerfCsv memory_{"memory_info"};
};

} // namespace kivo::utils
