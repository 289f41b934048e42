#include "uikit/file/KeyReader.h"

#include "uikit/base/Log.h"

namespace cocos2d {

void logMisspelling(std::string_view word, std::string_view known, const std::string &file) {
    logOnce(kLogWarning, "cocos2d: %s: unknown key %s, did you mean %s?", file.c_str(), std::string(word).c_str(),
            std::string(known).c_str());
}

} // namespace cocos2d
