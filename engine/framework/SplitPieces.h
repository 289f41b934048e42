#pragma once

#include "engine/framework/Text.h"

namespace kivo::sys {

// What lies between the separators, empty pieces too, but for one behind the last of them.
inline std::vector<std::string> SplitPieces(std::string_view text, std::string_view separator) {
    std::vector<std::string> pieces;
    SplitStringBy(text, separator, pieces);
    if (!pieces.empty() && pieces.back().empty()) pieces.pop_back();
    return pieces;
}

} // namespace kivo::sys
