#include "engine/device/ShaderMessages.h"

#include <string_view>

namespace kivo::device {

// Some compilers list fifty candidates for a misspelled function. The important messages come first.
constexpr int kMaxErrors = 10;

std::string NameShaderFile(const std::string &messages, const fx::ShaderSource &source) {
    // fileName is the name in the effect, such as "own.ps". The source may come from another file, such as own_gl.ps in
    // the effect's folder.
    const std::string &file = source.locatedPath.empty() ? source.fileName : source.locatedPath;
    std::string named;
    bool hasPlace = false;
    int errors = 0;
    for (size_t begin = 0, end; begin < messages.size(); begin = end) {
        if (errors == kMaxErrors) {
            named += "...";
            break;
        }
        end = std::min(messages.find('\n', begin), messages.size() - 1) + 1;
        std::string_view line(messages.data() + begin, end - begin);
        errors += line.find("error: ") != line.npos;
        for (const std::string_view kind : {"ERROR: ", "WARNING: "}) {
            if (!line.starts_with(kind)) continue;
            named += kind;
            line.remove_prefix(kind.size());
        }
        if (line.starts_with("0:") || line.starts_with("0(")) {
            hasPlace = true;
            named += file;
            line.remove_prefix(1);
        }
        named += line;
    }
    return hasPlace || file.empty() ? named : file + ": " + named;
}

} // namespace kivo::device
