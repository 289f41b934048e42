#pragma once

#include <string>
#include <unordered_map>

namespace kivo::fx {

// Named integers with which shader sources are preprocessed and compiled. A new map holds TRUE = 1 and FALSE = 0.
class DefineMap {
public:
    using Values = std::unordered_map<std::string, int>;

    DefineMap() : values_{{"TRUE", 1}, {"FALSE", 0}} {}

    // True when the value was stored: the name was absent, or may be overwritten.
    bool Set(const std::string &name, int value, bool overwrite);
    // False, with `value` unwritten, when the name is absent.
    bool Get(const std::string &name, int *value) const;
    void Erase(const std::string &name) { values_.erase(name); }
    void Merge(const DefineMap &other, bool overwrite);
    // Removes every define, TRUE and FALSE too.
    void Clear() { values_.clear(); }

    size_t Size() const { return values_.size(); }
    Values::const_iterator begin() const { return values_.begin(); }
    Values::const_iterator end() const { return values_.end(); }

private:
    Values values_;
};

} // namespace kivo::fx
