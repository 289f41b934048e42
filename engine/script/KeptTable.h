#pragma once

#include "engine/script/GbkText.h"

#include <list>
#include <span>
#include <vector>

namespace kivo::python::detail {

// Copies a table for the interpreter, which uses it as long as the process runs and expects an empty entry at the end.
// Converts the documentation to GBK.
template <class Entry>
Entry *KeepTable(std::span<const Entry> table) {
    static auto &tables = *new std::list<std::vector<Entry>>;
    std::vector<Entry> &copy = tables.emplace_back(table.begin(), table.end());
    for (Entry &entry : copy) {
        if constexpr (requires { entry.ml_doc; }) entry.ml_doc = ToGbk(entry.ml_doc);
        if constexpr (requires { entry.doc; }) entry.doc = const_cast<char *>(ToGbk(entry.doc));
    }
    copy.emplace_back();
    return copy.data();
}

} // namespace kivo::python::detail
