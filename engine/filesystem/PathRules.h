#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// File systems, caches, and archives use normalized paths. The parts are joined with '\', and none of them is empty,
// "." or "..". The empty text is the root. Paths are case-sensitive. Input paths may use both '/' and '\'. A path
// cannot be normalized, and does not match any file, if it goes above the root, or contains a space, a tab, a line
// break, or one of these characters: ' " : < >
namespace kivo::filesystem {

bool IsInvalidPathChar(char c);

// The parts refer to `path`. Returns nothing if the path cannot be normalized.
std::optional<std::vector<std::string_view>> SplitPath(std::string_view path);
bool IsValidPath(std::string_view path);
std::optional<std::string> NormalizePath(std::string_view path);
std::optional<std::string> JoinPath(std::string_view folder, std::string_view name);
bool IsNormalizedPath(std::string_view path);

// Returns the path relative to `folder`, with "..\" for each level up.
std::optional<std::string> RelativePath(std::string_view folder, std::string_view path);

// These require normalized paths, in which only '\' is a separator.
std::string_view ParentPath(std::string_view path);
std::string_view FileName(std::string_view path);
std::string_view FileExtension(std::string_view path); // including the dot
std::string_view FileStem(std::string_view path);

} // namespace kivo::filesystem
