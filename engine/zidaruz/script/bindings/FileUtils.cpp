/*
 * Lets scripts find and read files through the FileUtils singleton: search paths, resolution
 * orders, whole files as data, text or value containers, and the writable path. Scripts take the
 * object from getInstance, and BindFileUtils registers it with BindSingle, which, unlike
 * BindClass, is given no base class.
 */
#include "uikit/file/FileUtils.h"
#include "engine/zidaruz/script/Class.h"

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

// Turns the C++ form, a bool with an output parameter, into a single return value for scripts. If
// the search fails, the result is an empty string, whatever the call may have written to path.
std::string GetFontPathByName(FileUtils &self, const std::string &name) {
    std::string path;
    return self.getFontPathByName(name, path) ? path : "";
}

// The two rows with Defaults pass false as the last argument if a script leaves it out, so
// addSearchPath(path) means addSearchPath(path, false). The text in parentheses after a row is its
// help text.
constexpr Methods<FileUtils> kFileUtils = {
    Static<"getInstance", &FileUtils::getInstance>,
    Static<"fullPathFromRelativeFile", &FileUtils::fullPathFromRelativeFile>,
    Method<"fullPathForFilename", &FileUtils::fullPathForFilename>,
    Method<"isFileExist", &FileUtils::isFileExist>,
    Method<"isAbsolutePath", &FileUtils::isAbsolutePath>,
    Method<"purgeCachedEntries", &FileUtils::purgeCachedEntries>,
    Method<"addSearchPath", Defaults<&FileUtils::addSearchPath, false>>,
    Method<"setSearchPaths", &FileUtils::setSearchPaths>,
    Method<"getSearchPaths", &FileUtils::getSearchPaths>,
    Method<"addSearchResolutionsOrder", Defaults<&FileUtils::addSearchResolutionsOrder, false>>,
    Method<"setSearchResolutionsOrder", &FileUtils::setSearchResolutionsOrder>,
    Method<"getSearchResolutionsOrder", &FileUtils::getSearchResolutionsOrder>,
    Method<"setNodeRelativePath", &FileUtils::setNodeRelativePath>,
    Method<"getNodeRelativePath", &FileUtils::getNodeRelativePath>,
    Method<"setPopupNotify", &FileUtils::setPopupNotify>,
    Method<"isPopupNotify", &FileUtils::isPopupNotify>,
    Method<"getFontPathByName", GetFontPathByName>(
        "Returns the file of an installed font family. A name with a dot is returned if there is such a resource file. "
        "Returns an empty string if there is no such font."),
    Method<"getDataFromFile", &FileUtils::getDataFromFile>,
    Method<"getStringFromFile", &FileUtils::getStringFromFile>,
    Method<"getValueMapFromFile", &FileUtils::getValueMapFromFile>,
    Method<"getValueVectorFromFile", &FileUtils::getValueVectorFromFile>,
    Method<"getWritablePath", &FileUtils::getWritablePath>,
    Method<"setWritablePath", &FileUtils::setWritablePath>,
};

} // namespace

// Takes no base, so it does not depend on BindRef.
void BindFileUtils() { BindSingle<FileUtils>(kCore, "FileUtils", kFileUtils); }

} // namespace kivo::zidaruz
