/*
 * Turns a shader file name written in an effect into text. ReadShaderFile asks an opener for the
 * path first and for the contents second, and leaves both in the ShaderSource. The default opener
 * works on disk paths.
 */
#include "engine/fx/IncludeOpener.h"

#include "engine/common/WholeFile.h"
#include "engine/framework/Path.h"
#include "engine/fx/EffectLog.h"
#include "engine/fx/ShaderSource.h"

namespace kivo::fx {

void RemoveByteOrderMark(std::string &text) {
    constexpr std::string_view mark = "\xEF\xBB\xBF";
    // Removes one mark, at the very start only. A text shorter than three bytes does not match and
    // stays as it is.
    if (text.starts_with(mark)) text.erase(0, mark.size());
}

bool ReadShaderFile(IncludeOpener &opener, const std::string &effect, ShaderSource &source) {
    if (!opener.Locate(effect, source.fileName, source.locatedPath)) {
        LogError("Failed to locate shader file %s", source.fileName.c_str());
        return false;
    }
    if (!opener.Open(source.locatedPath, source.text)) {
        LogError("Failed to open shader file %s", source.locatedPath.c_str());
        return false;
    }
    RemoveByteOrderMark(source.text);
    return true;
}

std::shared_ptr<DefaultIncludeOpener> DefaultIncludeOpener::Instance() {
    static const auto instance = std::make_shared<DefaultIncludeOpener>();
    return instance;
}

bool DefaultIncludeOpener::Locate(const std::string &current, const std::string &name, std::string &path) {
    // For example, `name` "b.h" in the file "fx/a.kfx" is looked up in the folder "fx".
    path = framework::JoinFolder(framework::Path(current).GetParent(), name).ToString();
    return true;
}

bool DefaultIncludeOpener::Open(const std::string &path, std::string &text) {
    return common::ReadWholeFile(framework::Path(path).ToString(), text);
}

} // namespace kivo::fx
