/*
 * Collects the runs of letters, digits and underscores in a source, even those in comments, then
 * follows its quoted includes depth first. After the first file that can't be found or opened, no
 * more includes are read, because Has then accepts any word.
 */
#include "engine/render/effect/EffectWords.h"

#include "engine/render/effect/IncludeReader.h"

#include <algorithm>

namespace kivo::render {
namespace {

constexpr std::string_view kInclude = "#include";

bool IsIdentifierCharacter(char c) {
    return c == '_' || (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

} // namespace

EffectWords::EffectWords(const std::string &file, std::string_view source) {
    std::string text(source);
    if (text.empty()) isComplete_ = IncludeReader().Open(file, text);
    Add(file, text);
}

void EffectWords::Add(const std::string &file, std::string_view source) {
    for (auto word = source.begin(); word != source.end();) {
        const auto end = std::find_if_not(word, source.end(), IsIdentifierCharacter);
        // Empty only in the first round, if the source starts with another character.
        if (end != word) words_.emplace(word, end);
        word = std::find_if(end, source.end(), IsIdentifierCharacter);
    }
    for (size_t at = 0; (at = source.find(kInclude, at)) != source.npos; at += kInclude.size()) {
        const std::string_view line = source.substr(at, source.find('\n', at) - at);
        // Without quotes both are npos, and with one quote both are its position, so the line is
        // skipped.
        const size_t open = line.find('"'), close = line.rfind('"');
        if (open < close) Include(file, std::string(line.substr(open + 1, close - open - 1)));
    }
}

void EffectWords::Include(const std::string &file, const std::string &name) {
    IncludeReader reader;
    std::string included, text;
    if (!reader.Locate(file, name, included)) isComplete_ = false;
    // Inserting before the recursive Add ends the recursion when files include each other.
    if (!isComplete_ || !files_.insert(included).second) return;
    isComplete_ = reader.Open(included, text);
    Add(included, text);
}

} // namespace kivo::render
