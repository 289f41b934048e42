#include "engine/fx/SourceCode.h"

#include <algorithm>

namespace kivo::fx {
namespace {

// Returns the end of the comment or string at the start of the text, or 0 if there is none.
size_t FindEnd(std::string_view text) {
    if (text.starts_with("/*")) {
        const size_t end = text.find("*/", 2);
        return end == text.npos ? text.size() : end + 2;
    }
    const bool isRemark = text.starts_with("//");
    const char quote = text.starts_with('"') || text.starts_with('\'') ? text[0] : 0;
    if (!isRemark && !quote) return 0;
    size_t end = isRemark ? 2 : 1;
    for (; end < text.size() && text[end] != '\n'; ++end) { // both end with the line
        if (text[end] == '\\')
            end += text.substr(end + 1).starts_with("\r\n") ? 2 : 1; // can also escape the end of a line
        else if (quote && text[end] == quote)
            return end + 1;
    }
    return std::min(end, text.size());
}

} // namespace

std::string BlankCommentsAndStrings(std::string_view text) {
    std::string code(text);
    for (size_t begin = 0; (begin = text.find_first_of("/\"'", begin)) != text.npos;) {
        const size_t length = FindEnd(text.substr(begin));
        std::replace_if(
            &code[begin], &code[begin] + length, [](char c) { return c != '\n'; }, ' ');
        begin += std::max<size_t>(length, 1);
    }
    return code;
}

int CountNestedParentheses(std::string_view code) {
    int depth = 0, deepest = 0;
    for (char character : code) {
        if (character == '(') deepest = std::max(deepest, ++depth);
        if (character == ')' && depth > 0) --depth;
    }
    return deepest;
}

bool HasPragmaOnce(std::string_view code) {
    auto take = [&code](std::string_view word) {
        code.remove_prefix(std::min(code.find_first_not_of(" \t"), code.size()));
        bool isNext = code.starts_with(word);
        if (isNext) code.remove_prefix(word.size());
        return isNext;
    };
    for (size_t lineEnd = 0; lineEnd != code.npos; lineEnd = code.find('\n')) {
        code.remove_prefix(lineEnd);
        take("\n");
        if (take("#") && take("pragma") && take("once")) return true;
    }
    return false;
}

} // namespace kivo::fx
