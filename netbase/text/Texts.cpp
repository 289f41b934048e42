#include "netbase/text/Texts.h"

#include "engine/common/ByteText.h"
#include "netbase/Inside.h"

#include <cstring>

namespace kivo::netbase {

namespace {

using namespace std::literals;

// Characters, and the letters that represent them after a backslash. Only the first four are written in this way.
constexpr std::string_view kEscaped = "\r\n\t\\\"'\0"sv, kLetters = "rnt\\\"'0";

std::string Escape(std::string_view text) {
    std::string result;
    for (const char &byte : text) {
        if (const size_t known = kEscaped.substr(0, 4).find(byte); known != text.npos)
            result += {'\\', kLetters[known]};
        else if (uint8_t(byte) < ' ')
            result += "\\x" + common::EncodeHex({&byte, 1}, common::LetterCase::Upper);
        else
            result.append(byte == '"' ? 2 : 1, byte);
    }
    return result;
}

std::string Unescape(std::string_view text) {
    std::string result;
    for (size_t taken; !text.empty(); text.remove_prefix(taken)) {
        const char letter = text[0] == '\\' && text.size() > 1 ? text[1] : 0;
        if (const size_t known = kLetters.find(letter); known != text.npos) {
            result += kEscaped[known];
            taken = 2;
        } else if (Upper(letter) == 'X' && text.size() >= 4) {
            result +=
                char(std::max(common::HexDigitValue(text[2]), 0) << 4 | std::max(common::HexDigitValue(text[3]), 0));
            taken = 4;
        } else {
            result += text[0];
            taken = text.starts_with("\"\"") ? 2 : 1;
        }
    }
    return result;
}

// The result's data() is null after the last field.
std::string_view NextField(std::string_view line, int &position) {
    if (position < 0) return {};
    const size_t start = std::min(size_t(position), line.size());
    if (start == line.size()) {
        position = -1;
        return line.ends_with(',') ? line.substr(start) : std::string_view();
    }
    size_t end = start;
    for (bool isQuoted = false; end < line.size() && (isQuoted || line[end] != ','); ++end)
        isQuoted ^= line[end] == '"';
    position = int(std::min(end + 1, line.size()));
    return line.substr(start, end - start);
}

} // namespace

const char *netbase_text_find_nocase(const char *text, const char *pattern) {
    if (!text) return nullptr;
    const size_t found = UpperCased(text).find(UpperCased(TextOf(pattern)));
    return found == std::string::npos ? nullptr : text + found;
}

int netbase_text_compare_nocase(const char *a, const char *b, size_t count) {
    for (size_t i = 0; a && b && i < count; ++i)
        if (const int difference = Upper(a[i]) - Upper(b[i])) return difference;
    return 0;
}

char *netbase_text_sep(char **cursor, const char *delimiters) { return cursor ? strsep(cursor, delimiters) : nullptr; }

char *netbase_text_strip(char *text, const char *characters) {
    if (text) WriteText(text, std::string(Strip(text, TextOf(characters))));
    return text;
}

int netbase_text_escape(const char *text, int length, char *output) {
    const std::string_view plain = TextOf(text, length);
    if (output) return WriteText(output, Escape(plain));
    return int(Escape(plain).size() + std::ranges::count(plain, '\'') + 3);
}

int netbase_text_unescape(const char *text, int length, char *output) {
    return output ? WriteText(output, Unescape(TextOf(text, length))) : int(TextOf(text, length).size() + 1);
}

StringList *netbase_csv_split(const char *text, int length) {
    const std::string_view line = StripEnd(TextOf(text, length), "\n");
    StringList *list = netbase_list_create();
    int position = 0;
    for (std::string_view field; list && (field = NextField(line, position)).data();) {
        if (field.size() >= 2 && field.front() == '"' && field.back() == '"') field = field.substr(1, field.size() - 2);
        const std::string plain = Unescape(field);
        if (netbase_list_append_text(list, plain.data(), int(plain.size())) != 0)
            netbase_list_delete(std::exchange(list, nullptr));
    }
    return list;
}

Value *netbase_csv_join(const StringList *list, Value *target) {
    std::string line;
    for (int i = 0; i < list->count; ++i) {
        const std::string_view field = TextOf(list->items[i]);
        const char *quote = field.find_first_of("\0\","sv) == field.npos ? "" : "\"";
        line.append(i ? "," : "").append(quote).append(Escape(field)).append(quote);
    }
    return SetText(target, line);
}

const char *netbase_csv_next_field(const char *text, int *position, int *length) {
    const std::string_view field = NextField(TextOf(text), *position);
    StoreResult(length, field.size());
    return field.data();
}

} // namespace kivo::netbase
