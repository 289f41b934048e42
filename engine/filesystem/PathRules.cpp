/*
 * Checks paths, brings them into normalized form, and takes them apart. SplitPath does the main
 * work for NormalizePath and RelativePath, and JoinPath ends in NormalizePath. IsNormalizedPath is
 * a separate scan that needs no allocation. Returned views point into the caller's text, which
 * must outlive them.
 */
#include "engine/filesystem/PathRules.h"

#include "engine/framework/Path.h"

#include <algorithm>
#include <array>

namespace kivo::filesystem {
namespace {

constexpr std::string_view kSeparators = "/\\";
constexpr auto kInvalid = [] {
    std::array<bool, 256> table{};
    for (char c : {'\t', '\n', '\r', ' ', '"', '\'', ':', '<', '>'}) table[uint8_t(c)] = true;
    return table;
}();

} // namespace

// The cast matters because char can be signed, and a negative value would index outside the table.
bool IsInvalidPathChar(char c) { return kInvalid[uint8_t(c)]; }

std::optional<std::vector<std::string_view>> SplitPath(std::string_view path) {
    if (std::any_of(path.begin(), path.end(), IsInvalidPathChar)) return {};
    std::vector<std::string_view> parts;
    if (!framework::WalkPath(path, parts)) return {};
    // Keep a "." at the end. Such a path never matches a file.
    const size_t last = path.find_last_of(kSeparators) + 1;
    // Without a separator, npos + 1 is 0, so the whole path is compared and a lone "." is kept
    // too.
    if (path.substr(last) == ".") parts.push_back(path.substr(last));
    return parts;
}

bool IsValidPath(std::string_view path) { return SplitPath(path).has_value(); }

std::optional<std::string> NormalizePath(std::string_view path) {
    if (IsNormalizedPath(path)) return std::string(path); // true for nearly all paths
    auto parts = SplitPath(path);
    if (!parts) return {};
    std::string normal;
    normal.reserve(path.size());
    for (std::string_view part : *parts) {
        if (!normal.empty()) normal += '\\';
        normal += part;
    }
    return normal;
}

std::optional<std::string> JoinPath(std::string_view folder, std::string_view name) {
    std::string joined;
    joined.reserve(folder.size() + 1 + name.size());
    joined.append(folder).append("\\").append(name);
    return NormalizePath(joined);
}

bool IsNormalizedPath(std::string_view path) {
    // The root has no parts. The loop would reject it as one empty part.
    if (path.empty()) return true;
    size_t begin = 0; // start of the current part
    // Goes one step past the last character, so that the last part is checked like the others.
    // "a\" fails because its last part is empty.
    for (size_t i = 0; i <= path.size(); ++i) {
        if (i < path.size() && path[i] != '\\') {
            if (path[i] == '/' || IsInvalidPathChar(path[i])) return false;
            continue;
        }
        std::string_view part = path.substr(begin, i - begin);
        if (part.empty() || part == "." || part == "..") return false;
        begin = i + 1;
    }
    return true;
}

std::optional<std::string> RelativePath(std::string_view folder, std::string_view path) {
    auto from = SplitPath(folder);
    auto to = SplitPath(path);
    if (!from || !to) return {};
    // Compares whole parts, so "ab" and "abc" have nothing in common. From "a\b\c" to "a\d" only
    // "a" matches; two steps up and the rest give "..\..\d". From "a\b" to "a" the result is
    // "..\", with the separator at the end.
    auto [step, part] = std::mismatch(from->begin(), from->end(), to->begin(), to->end());
    std::string relative;
    for (; step != from->end(); ++step) relative += "..\\";
    for (; part != to->end(); ++part) {
        relative += *part;
        if (part + 1 != to->end()) relative += '\\';
    }
    return relative;
}

std::string_view ParentPath(std::string_view path) {
    size_t separator = path.rfind('\\');
    return separator == std::string_view::npos ? std::string_view() : path.substr(0, separator);
}

// Without a separator, npos + 1 is 0 and the whole path is the name.
std::string_view FileName(std::string_view path) { return path.substr(path.rfind('\\') + 1); }

std::string_view FileExtension(std::string_view path) {
    std::string_view name = FileName(path);
    size_t dot = name.rfind('.');
    return dot == std::string_view::npos ? std::string_view() : name.substr(dot);
}

// Only the last dot counts: "a.tar.gz" has the stem "a.tar" and the extension ".gz". Without a
// dot, the length is npos and the whole name is returned.
std::string_view FileStem(std::string_view path) {
    std::string_view name = FileName(path);
    return name.substr(0, name.rfind('.'));
}

} // namespace kivo::filesystem
