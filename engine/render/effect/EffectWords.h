#pragma once

#include <set>
#include <string>
#include <string_view>

namespace kivo::render {

// The words in an effect's source and in all files that it includes. A compiled effect contains only the names that its
// macros leave over. With this list, names of other variants can be distinguished from misspelled ones.
class EffectWords {
public:
    // If `source` is empty, it is read from the file.
    EffectWords(const std::string &file, std::string_view source);

    // Also true if some file could not be read.
    bool Has(std::string_view word) const { return !isComplete_ || words_.contains(word); }

private:
    void Add(const std::string &file, std::string_view source);
    void Include(const std::string &file, const std::string &name);

    std::set<std::string, std::less<>> words_, files_;
    bool isComplete_ = true;
};

} // namespace kivo::render
