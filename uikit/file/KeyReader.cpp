#include "uikit/file/KeyReader.h"

#include "engine/framework/Text.h"
#include "uikit/base/Log.h"

namespace cocos2d {

bool isMisspelt(std::string_view word, std::string_view known) {
    if (kivo::sys::EqualsNoCase(word, known)) return true;
    const auto same = size_t(std::ranges::mismatch(word, known).in1 - word.begin());
    word.remove_prefix(same), known.remove_prefix(same);
    while (!word.empty() && !known.empty() && word.back() == known.back())
        word.remove_suffix(1), known.remove_suffix(1);
    const bool areSwapped = word.size() == 2 && known.size() == 2 && word[0] == known[1] && word[1] == known[0];
    return areSwapped || std::max(word.size(), known.size()) == 1;
}

void tellMisspelt(std::string_view word, std::string_view known, const std::string &file) {
    logOnce(kLogWarning, "cocos2d: %s: %s means nothing here, %s does", file.c_str(), std::string(word).c_str(),
            std::string(known).c_str());
}

} // namespace cocos2d
