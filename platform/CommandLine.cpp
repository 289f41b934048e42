#include "platform/CommandLine.h"

#include <algorithm>

namespace platform {

static std::string TakeWord(std::string_view &line) {
    std::string word;
    bool isGrouped = false;
    while (!line.empty() && (isGrouped || (line[0] != ' ' && line[0] != '\t'))) {
        const size_t backslashes = std::min(line.find_first_not_of('\\'), line.size());
        if (!line.substr(backslashes).starts_with('"')) {
            const size_t plain = std::max<size_t>(backslashes, 1);
            word += line.substr(0, plain);
            line.remove_prefix(plain);
            continue;
        }
        word.append(backslashes / 2, '\\');
        line.remove_prefix(backslashes + 1);
        const bool isEscaped = backslashes % 2, isDoubled = !isEscaped && isGrouped && line.starts_with('"');
        if (isDoubled) line.remove_prefix(1);
        if (isEscaped || isDoubled)
            word += '"';
        else
            isGrouped = !isGrouped;
    }
    return word;
}

std::vector<std::string> SplitCommandLine(std::string_view line) {
    std::vector<std::string> words;
    for (size_t start; (start = line.find_first_not_of(" \t")) != line.npos;) {
        line.remove_prefix(start);
        words.push_back(TakeWord(line));
    }
    return words;
}

} // namespace platform
