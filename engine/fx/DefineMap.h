#pragma once

#include <string>
#include <unordered_map>

namespace kivo::fx {

// Named integers for preprocessing and compiling shader sources. A new map contains TRUE = 1 and FALSE = 0.
class DefineMap {
public:
    using Values = std::unordered_map<std::string, int>;

    DefineMap() : values_{{"TRUE", 1}, {"FALSE", 0}} {}

    // Returns true if the value was stored. An existing value is only replaced if `overwrite` is set.
    bool Set(const std::string &name, int value, bool overwrite);
    // If the name does not exist, returns false and does not change `value`.
    bool Get(const std::string &name, int *value) const;
    void Erase(const std::string &name) { values_.erase(name); }
    void Merge(const DefineMap &other, bool overwrite);
    // Removes all defines, including TRUE and FALSE.
    void Clear() { values_.clear(); }

    size_t Size() const { return values_.size(); }
    Values::const_iterator begin() const { return values_.begin(); }
    Values::const_iterator end() const { return values_.end(); }

private:
    Values values_;
};

} // namespace kivo::fx
