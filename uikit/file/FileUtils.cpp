/*
 * Finds files by name and reads them. For a relative name, find() looks in the cache, then
 * combines the search paths with the resolution folders, and last tries the node's folder and its
 * parents. The reading functions go through load(), which resolves the name, reads the file and
 * reports a failure. _mutex guards the folder lists and caches, but is released during disk and
 * font lookups so that other threads can go on.
 */
#include "uikit/file/FileUtils.h"

#include "engine/common/WholeFile.h"
#include "engine/framework/Path.h"
#include "engine/framework/Text.h"
#include "platform/Fonts.h"
#include "uikit/base/Log.h"
#include "uikit/base/StringUtils.h"
#include "uikit/file/PropertyList.h"

#include <algorithm>
#include <filesystem>

namespace cocos2d {

using kivo::framework::FolderOf;

namespace {

FileUtils *g_fileUtils = nullptr; // not destroyed at exit, because other threads may still use it

std::string asFolder(std::string path) {
    std::ranges::replace(path, '\\', '/');
    if (!path.empty() && path.back() != '/') path += '/';
    return path;
}

// Empty if the family is not installed.
std::string findInstalledFont(const std::string &name) {
    if (!platform::HasFontFamily(name)) return {};
    return platform::FindFont(name, false, false).value_or(platform::FontFile{}).path;
}

Value readPropertyList(FileUtils &files, const std::string &filename, Value::Type type) {
    const Value value = parsePropertyList(files.getDataFromFile(filename).asText(), filename);
    if (!value.isNull() && value.getType() != type)
        logWithLevel(kLogError, "cocos2d: Cannot read the property list %s: it does not contain a %s", filename.c_str(),
                     type == Value::Type::MAP ? "dict" : "array");
    return value;
}

} // namespace

FileUtils *FileUtils::getInstance() {
    if (!g_fileUtils) g_fileUtils = new FileUtils;
    return g_fileUtils;
}

bool FileUtils::hasInstance() { return g_fileUtils; }
// Takes ownership and deletes the previous instance, so pointers to that one must no longer be in
// use. After a null argument, the next getInstance() creates a plain FileUtils.
void FileUtils::setDelegate(std::unique_ptr<FileUtils> instance) {
    delete std::exchange(g_fileUtils, instance.release());
}

// Leaves one empty entry in both folder lists, see setFolders(), so relative names are looked up
// from the working directory.
bool FileUtils::init() {
    setSearchPaths({});
    setSearchResolutionsOrder({});
    setNodeRelativePath({});
    return true;
}

// --- Finding

std::string FileUtils::fullPathForFilename(const std::string &filename) const {
    // These are not checked against the disk, so a missing absolute file is noticed when it is
    // read.
    if (filename.empty() || isAbsolutePath(filename)) return filename;
    std::string path = find(filename);
    if (path.empty() && _popupNotify)
        logWithLevel(kLogDetail, "cocos2d: fullPathForFilename: No file found at %s. Possible missing file.",
                     filename.c_str());
    return path;
}

std::string FileUtils::fullPathFromRelativeFile(const std::string &filename, const std::string &relativeFile) {
    return FolderOf(relativeFile) + filename;
}

bool FileUtils::isFileExist(const std::string &filename) const {
    if (filename.empty()) return false;
    return isAbsolutePath(filename) ? isFileExistInternal(filename) : !find(filename).empty();
}

bool FileUtils::isAbsolutePath(const std::string &path) const { return path.starts_with('/'); }

std::string FileUtils::find(const std::string &filename) const {
    std::unique_lock lock(_mutex);
    // A hit is not checked against the disk again. Failed searches are not cached, so a file that
    // appears later is found.
    if (auto hit = _fullPathCache.find(filename); hit != _fullPathCache.end()) return hit->second;
    // Layouts in different folders may use the same name for different files.
    const std::string nodeKey = _places.nodeRelativePath + '\0' + filename;
    if (auto hit = _fullPathCache.find(nodeKey); hit != _fullPathCache.end()) return hit->second;
    // Copies the state for a search without the lock. If clearCache() runs meanwhile, the
    // generation differs, and the result, found with the old folders, is returned but not cached.
    const Places places = _places;
    const uint32_t generation = _cacheGeneration;
    lock.unlock();

    std::string path = search(filename, places);
    const bool byNode = path.empty();
    if (byNode) path = searchFromNode(filename, places);

    lock.lock();
    if (!path.empty() && generation == _cacheGeneration) _fullPathCache.emplace(byNode ? nodeKey : filename, path);
    return path;
}

std::string FileUtils::search(const std::string &filename, const Places &places) const {
    // With paths A/ and B/ and resolutions hd/ and an empty one, x.png is tried as A/hd/x.png,
    // A/x.png, B/hd/x.png and B/x.png.
    for (const std::string &searchPath : places.searchPaths)
        for (const std::string &resolution : places.resolutions)
            if (std::string path = getPathForFilename(filename, resolution, searchPath); !path.empty()) return path;
    return {};
}

std::string FileUtils::searchFromNode(const std::string &filename, const Places &places) const {
    // For the node path UI/Shop and the name Icon.png, this tries ui/shop/icon.png,
    // UI/Shop/Icon.png, ui/icon.png, UI/Icon.png and icon.png. Icon.png itself is skipped, because
    // find() has already searched for it.
    for (std::string prefix = asFolder(places.nodeRelativePath);;) {
        for (const std::string &name : {kivo::sys::ToLowerCopy(prefix + filename), prefix + filename})
            if (name != filename)
                if (std::string path = search(name, places); !path.empty()) return path;
        if (prefix.empty()) return {};
        // Without its closing slash, FolderOf() gives the parent folder. With it, the prefix would
        // stay the same and the loop would not end.
        prefix.pop_back();
        prefix = FolderOf(prefix);
    }
}

std::string FileUtils::getPathForFilename(const std::string &filename, const std::string &resolutionDirectory,
                                          const std::string &searchPath) const {
    // The resolution folder goes between the name's own folder and the file: ui/a.png with hd/
    // becomes ui/hd/a.png below the search path.
    const std::string folder = FolderOf(filename);
    return getFullPathForDirectoryAndFilename(searchPath + folder + resolutionDirectory,
                                              filename.substr(folder.size()));
}

std::string FileUtils::getFullPathForDirectoryAndFilename(const std::string &directory,
                                                          const std::string &filename) const {
    std::string path = asFolder(directory) + filename;
    return isFileExistInternal(path) ? path : std::string();
}

bool FileUtils::isFileExistInternal(const std::string &fullPath) const {
    // With an error code, a failed lookup gives false instead of an exception.
    std::error_code error;
    return std::filesystem::is_regular_file(fullPath, error);
}

bool FileUtils::getFontPathByName(const std::string &name, std::string &path) {
    if (name.find('.') != std::string::npos) return isFileExist(path = name);
    std::unique_lock lock(_mutex);
    // Families that were not found are stored with an empty path, so the system is not asked
    // again. purgeCachedEntries() does not clear this map.
    if (const auto known = _fontPaths.find(name); known != _fontPaths.end()) return !(path = known->second).empty();
    lock.unlock();
    const std::string found = findInstalledFont(name);
    lock.lock();
    _fontPaths[name] = found;
    if (!found.empty()) path = found;
    return !found.empty();
}

// --- Search paths

void FileUtils::purgeCachedEntries() {
    std::lock_guard lock(_mutex);
    clearCache();
}

// The caller must hold _mutex. The new generation keeps searches in progress in find() from
// storing outdated results.
void FileUtils::clearCache() {
    _fullPathCache.clear();
    ++_cacheGeneration;
}

void FileUtils::addFolder(Folders &folders, const std::string &folder, bool front) {
    std::lock_guard lock(_mutex);
    // Compares the normalized form, so res and res/ are the same folder. A folder that is already
    // listed keeps its place, even if front is true.
    if (std::ranges::count(folders, asFolder(folder))) return;
    folders.insert(front ? folders.begin() : folders.end(), asFolder(folder));
    clearCache();
}

void FileUtils::setFolders(Folders &folders, const Folders &given) {
    std::lock_guard lock(_mutex);
    folders.clear();
    std::ranges::transform(given, std::back_inserter(folders), asFolder);
    // Without an empty entry, files outside the given folders would not be found: hd alone becomes
    // hd/ and then the empty entry. If the caller has listed one, its place is kept.
    if (!std::ranges::count(folders, std::string())) folders.emplace_back();
    clearCache();
}

void FileUtils::addSearchPath(const std::string &path, bool front) { addFolder(_places.searchPaths, path, front); }
void FileUtils::setSearchPaths(const std::vector<std::string> &paths) { setFolders(_places.searchPaths, paths); }

std::vector<std::string> FileUtils::getSearchPaths() const {
    std::lock_guard lock(_mutex);
    return _places.searchPaths;
}

void FileUtils::addSearchResolutionsOrder(const std::string &folder, bool front) {
    addFolder(_places.resolutions, folder, front);
}

void FileUtils::setSearchResolutionsOrder(const std::vector<std::string> &folders) {
    setFolders(_places.resolutions, folders);
}

std::vector<std::string> FileUtils::getSearchResolutionsOrder() const {
    std::lock_guard lock(_mutex);
    return _places.resolutions;
}

// The cache can stay, because find() makes this path part of the key for results that depend on
// it.
void FileUtils::setNodeRelativePath(const std::string &path) {
    std::lock_guard lock(_mutex);
    _places.nodeRelativePath = path;
}

std::string FileUtils::getNodeRelativePath() const {
    std::lock_guard lock(_mutex);
    return _places.nodeRelativePath;
}

// --- Reading and writing

bool FileUtils::readFile(const std::string &fullPath, Data &data) {
    std::string bytes;
    if (!kivo::common::ReadWholeFile(fullPath, bytes)) return false;
    data = {bytes.data(), bytes.size()};
    return true;
}

// The message is an argument and not the format, because file names may contain percent signs.
void FileUtils::reportMissing(const std::string &message) const { logWithLevel(kLogError, "%s", message.c_str()); }

bool FileUtils::load(const std::string &filename, const char *operation, Data &data) {
    const std::string path = fullPathForFilename(filename);
    if (!path.empty() && readFile(path, data)) return true;
    reportMissing(
        StringUtils::format("%s File not found: \"%s\",  \"%s\"!", operation, filename.c_str(), path.c_str()));
    return false;
}

Data FileUtils::getDataFromFile(const std::string &filename) {
    Data data;
    load(filename, "getDataFromFile", data);
    return data;
}

std::string FileUtils::getStringFromFile(const std::string &filename) {
    Data data;
    load(filename, "getStringFromFile", data);
    return std::string(data.asText());
}

// Null means failure, and *size is then unchanged. An empty file gives a pointer that is not null
// and the size 0. The size pointer must not be null.
std::unique_ptr<uint8_t[]> FileUtils::getFileData(const std::string &filename, const char *, size_t *size) {
    Data data;
    if (!load(filename, "getFileData", data)) return nullptr;
    auto bytes = std::make_unique<uint8_t[]>(*size = data.getSize());
    std::ranges::copy(data.asSpan(), bytes.get());
    return bytes;
}

ValueMap FileUtils::getValueMapFromFile(const std::string &filename) {
    return readPropertyList(*this, filename, Value::Type::MAP).asValueMap();
}

ValueVector FileUtils::getValueVectorFromFile(const std::string &filename) {
    return readPropertyList(*this, filename, Value::Type::VECTOR).asValueVector();
}

std::string FileUtils::getWritablePath() const {
    std::lock_guard lock(_mutex);
    std::error_code error;
    // If the working directory cannot be determined, the result is an empty string, not an
    // exception.
    return asFolder(_writablePath.empty() ? std::filesystem::current_path(error).string() : _writablePath);
}

void FileUtils::setWritablePath(const std::string &path) {
    std::lock_guard lock(_mutex);
    _writablePath = path;
}

} // namespace cocos2d
