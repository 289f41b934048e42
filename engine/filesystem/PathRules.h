#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The one form in which a path names a file of a file system, in caches and in archives: parts joined with '\',
// none of them empty, "." or "..". The empty text is the top. Letter case counts. Both '/' and '\' separate the parts
// of what comes in; a path that holds a space, a tab, a line end, ' " : < or > or climbs above the top has no such
// form and names no file.
namespace kivo::filesystem {

bool IsInvalidPathChar(char c);

// The parts point into the path; no value for a path without normal form.
std::optional<std::vector<std::string_view>> SplitPath(std::string_view path);
bool IsValidPath(std::string_view path);
std::optional<std::string> NormalizePath(std::string_view path);
std::optional<std::string> JoinPath(std::string_view folder, std::string_view name);
bool IsNormalizedPath(std::string_view path);

// What leads from the folder to the path, with "..\" for each step up.
std::optional<std::string> RelativePath(std::string_view folder, std::string_view path);

// For normalised paths: only '\' separates.
std::string_view ParentPath(std::string_view path);
std::string_view FileName(std::string_view path);
std::string_view FileExtension(std::string_view path); // with its dot
std::string_view FileStem(std::string_view path);

} // namespace kivo::filesystem
