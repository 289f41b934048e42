#pragma once

#include "engine/utils/profiling/IPerfSystem.h"
#include "engine/utils/profiling/PerfTree.h"

#include <atomic>
#include <deque>
#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

namespace kivo::utils {

// Base class of timers and counters. Any thread may add and read values, but only the main thread ends a frame.
template <class Interface>
class PerfItem : public Interface {
public:
    PerfItem(std::string_view name, IPerfTimer *parent) : name_(name), parent_(parent) {}

    const char *GetName() const final { return name_.c_str(); }
    IPerfTimer *GetParent() const final { return parent_; }
    PerfValue GetValue() const final { return {first_, second_}; }
    PerfValue GetLastValue() const final { return {lastFirst_, lastSecond_}; }

    // Resets the value to 0. If `keep` is set, the old value becomes that of the last frame.
    void Reset(bool keep) {
        const PerfValue value{Take(first_), Take(second_)};
        if (!keep) return;
        lastFirst_ = value.first;
        lastSecond_ = value.second;
    }

protected:
    void AddValue(double first, double second) {
        first_ += first;
        if (second != 0) second_ += second;
    }

private:
    // Most values are 0 in most frames, and reading is cheaper than writing.
    static double Take(std::atomic<double> &value) { return value == 0 ? 0 : value.exchange(0); }

    const std::string name_;
    IPerfTimer *const parent_;
    std::atomic<double> first_ = 0;
    std::atomic<double> second_ = 0;
    std::atomic<double> lastFirst_ = 0;
    std::atomic<double> lastSecond_ = 0;
};

class PerfCounter final : public PerfItem<IPerfCounter> {
public:
    using PerfItem::PerfItem;
    void Add(double first, double second) override { AddValue(first, second); }
};

class PerfTimer final : public PerfItem<IPerfTimer> {
public:
    PerfTimer(std::string_view name, IPerfTimer *parent, PerfTree &tree) : PerfItem(name, parent), tree_(tree) {}
    void Start() override { tree_.Start(*this); }
    void Stop() override { tree_.Stop(*this); }
    void AddTime(double milliseconds) { AddValue(milliseconds, 0); }

private:
    PerfTree &tree_;
};

// Timers or counters by name. Any thread may look them up. Pointers to items stay valid as long as the table exists.
template <class Item>
class PerfTable {
public:
    template <class... Arguments>
    Item *Get(std::string_view name, Arguments &&...arguments) {
        std::lock_guard lock(mutex_);
        if (auto found = byName_.find(name); found != byName_.end()) return found->second;
        Item &item = items_.emplace_back(name, arguments...);
        return byName_[item.GetName()] = &item;
    }
    Item *Find(std::string_view name) const {
        std::lock_guard lock(mutex_);
        auto found = byName_.find(name);
        return found == byName_.end() ? nullptr : found->second;
    }
    // Sorted by name.
    std::vector<Item *> List() const {
        std::lock_guard lock(mutex_);
        std::vector<Item *> items;
        items.reserve(byName_.size());
        for (auto &[name, item] : byName_) items.push_back(item);
        return items;
    }
    void Reset(bool keep) {
        std::lock_guard lock(mutex_);
        for (Item &item : items_) item.Reset(keep);
    }
    // Clears the names. Pointers to items stay valid.
    void Hide() {
        std::lock_guard lock(mutex_);
        byName_.clear();
    }

private:
    mutable std::mutex mutex_;
    std::deque<Item> items_;
    std::map<std::string_view, Item *> byName_; // the keys refer to the items' names
};

} // namespace kivo::utils
