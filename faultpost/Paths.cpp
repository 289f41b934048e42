#include "faultpost/Paths.h"

#include <algorithm>

namespace kivo::faultpost {

std::string PathFileName(const std::string &path) { return path.substr(path.rfind('/') + 1); }
std::string PathDirectory(const std::string &path) { return path.substr(0, path.rfind('/') + 1); }
std::string PathTitle(const std::string &name) { return name.substr(0, name.rfind('.')); }

std::string ParentDirectory(const std::string &directory) {
    return directory.size() > 1 ? PathDirectory(directory.substr(0, directory.size() - 1)) : directory;
}

std::string PathExtension(const std::string &path) {
    const size_t last = path.find_last_of("./\\");
    return last != path.npos && path[last] == '.' ? path.substr(last + 1) : "unknown";
}

std::vector<std::string> SplitString(std::string_view text, char separator) {
    std::vector<std::string> pieces;
    while (!text.empty()) {
        pieces.emplace_back(text.substr(0, text.find(separator)));
        text.remove_prefix(std::min(pieces.back().size() + 1, text.size()));
    }
    return pieces;
}

} // namespace kivo::faultpost
