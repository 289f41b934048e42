#pragma once

#include "uikit/base/Data.h"
#include "uikit/base/Value.h"

#include <atomic>
#include <mutex>
#include <unordered_map>

namespace cocos2d {

// How the kit finds and reads its files. By itself it reads the machine's; the engine installs one that reads the
// game's resources. Folders are separated by '/'.
//
// The main thread installs it; then any thread may use it.
class FileUtils {
public:
    // Makes a plain one when none is installed.
    static FileUtils *getInstance();
    static bool hasInstance();
    static void setDelegate(std::unique_ptr<FileUtils> instance);
    static void destroyInstance() { setDelegate(nullptr); }

    virtual ~FileUtils() = default;
    // Back to one search path, one resolution folder and the node-relative path, all empty: a full path is then the
    // name itself.
    virtual bool init();

    // --- Finding ---

    // An absolute name as it is. Any other is tried in each search path with each resolution folder; then, in lower
    // case and as it is, below the node-relative path and each of its parents. Empty when there is no such file. Hits
    // are remembered.
    std::string fullPathForFilename(const std::string &filename) const;
    // The name of a file in the folder of another.
    static std::string fullPathFromRelativeFile(const std::string &filename, const std::string &relativeFile);
    bool isFileExist(const std::string &filename) const;
    virtual bool isAbsolutePath(const std::string &path) const;
    void purgeCachedEntries();
    // A name with a point is that of a file, and true when it exists. Any other is that of an installed family, in any
    // letter case; then `path` is the machine's. No other font stands in for one that is missing. Answers are kept.
    virtual bool getFontPathByName(const std::string &name, std::string &path);

    // A folder that is there already keeps its place.
    void addSearchPath(const std::string &path, bool front = false);
    // The empty path is added as the last when it is missing.
    void setSearchPaths(const std::vector<std::string> &paths);
    std::vector<std::string> getSearchPaths() const;

    // The same for the folders that come between a file's own folder and its name: "icons/hd/sword.png".
    void addSearchResolutionsOrder(const std::string &folder, bool front = false);
    void setSearchResolutionsOrder(const std::vector<std::string> &folders);
    std::vector<std::string> getSearchResolutionsOrder() const;

    // The folder of the layout that is being built.
    void setNodeRelativePath(const std::string &path);
    std::string getNodeRelativePath() const;

    // Whether fullPathForFilename writes a line for a file that is missing; it does at first.
    void setPopupNotify(bool notify) { _popupNotify = notify; }
    bool isPopupNotify() const { return _popupNotify; }

    // --- Reading: what is missing or broken comes back empty, with a line in the log ---

    Data getDataFromFile(const std::string &filename);
    std::string getStringFromFile(const std::string &filename);
    // Null, with `size` as it was, for a file that is missing. The mode is not used.
    std::unique_ptr<uint8_t[]> getFileData(const std::string &filename, const char *mode, size_t *size);
    // Of an XML property list.
    ValueMap getValueMapFromFile(const std::string &filename);
    ValueVector getValueVectorFromFile(const std::string &filename);

    // Looks no name up, and says nothing of a file that is missing.
    virtual bool readFile(const std::string &fullPath, Data &data);

    // Where the kit saves; with a separator at its end. The current folder until another is set.
    virtual std::string getWritablePath() const;
    void setWritablePath(const std::string &path);

protected:
    virtual void reportMissing(const std::string &message) const;
    virtual bool isFileExistInternal(const std::string &fullPath) const;
    // Both are empty when there is no such file.
    virtual std::string getPathForFilename(const std::string &filename, const std::string &resolutionDirectory,
                                           const std::string &searchPath) const;
    virtual std::string getFullPathForDirectoryAndFilename(const std::string &directory,
                                                           const std::string &filename) const;

private:
    using Folders = std::vector<std::string>;
    struct Places {
        Folders searchPaths{""};
        Folders resolutions{""};
        std::string nodeRelativePath;
    };

    bool load(const std::string &filename, const char *operation, Data &data);
    std::string find(const std::string &filename) const;
    std::string search(const std::string &filename, const Places &places) const;
    std::string searchFromNode(const std::string &filename, const Places &places) const;
    void addFolder(Folders &folders, const std::string &folder, bool front);
    void setFolders(Folders &folders, const Folders &given);
    void forgetHits();

    std::atomic<bool> _popupNotify = true;
    mutable std::mutex _mutex; // guards what follows; no file is touched while it is held
    Places _places;
    std::string _writablePath;
    mutable std::unordered_map<std::string, std::string> _fullPathCache;
    std::unordered_map<std::string, std::string> _fontPaths; // empty: there is no such font
    uint32_t _cacheGeneration = 0; // a search that began before the cache was emptied adds nothing to it
};

} // namespace cocos2d
