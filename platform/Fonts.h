#pragma once

#include <optional>
#include <string>
#include <vector>

// The fonts that are installed for the user. Only those with outlines, which can be drawn in any size.

namespace platform {

struct FontFile {
    std::string path;
    int index = 0; // of the face in the file
};

// Sorted, each family once.
std::vector<std::string> ListFontFamilies();

// The file of the family's face in that style; the nearest font when the system lacks it. Nothing on a system without
// fonts.
std::optional<FontFile> FindFont(const std::string &family, bool bold, bool italic);

} // namespace platform
