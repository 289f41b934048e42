#pragma once

#include <list>
#include <span>
#include <vector>

namespace kivo::python::detail {

// The interpreter keeps tables for good and wants an empty entry at their end.
template <class Entry>
Entry *KeepTable(std::span<const Entry> table) {
    static auto &tables = *new std::list<std::vector<Entry>>;
    std::vector<Entry> &copy = tables.emplace_back(table.begin(), table.end());
    copy.emplace_back();
    return copy.data();
}

} // namespace kivo::python::detail
