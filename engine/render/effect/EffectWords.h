#pragma once

#include <set>
#include <string>
#include <string_view>

namespace kivo::render {

// The words of an effect's source and of all that it includes. A compiled effect has only what its macros have left;
// this tells a name of another variant from one that is misspelt.
class EffectWords {
public:
    // An empty source is read from the file.
    EffectWords(const std::string &file, std::string_view source);

    // Also true when something could not be read.
    bool Has(std::string_view word) const { return !isComplete_ || words_.contains(word); }

private:
    void Add(const std::string &file, std::string_view source);
    void Include(const std::string &file, const std::string &name);

    std::set<std::string, std::less<>> words_, files_;
    bool isComplete_ = true;
};

} // namespace kivo::render
