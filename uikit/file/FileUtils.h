#pragma once

#include "uikit/base/Data.h"
#include "uikit/base/Value.h"

#include <atomic>
#include <mutex>
#include <unordered_map>

namespace cocos2d {

// Finds and reads the UI's files. This class reads files of the machine. The engine installs a subclass that reads the
// game's resources. Folders are separated by '/'.
//
// The main thread must install the instance first. After that, any thread may use it.
class FileUtils {
public:
    // Creates a plain instance if none is installed.
    static FileUtils *getInstance();
    static bool hasInstance();
    static void setDelegate(std::unique_ptr<FileUtils> instance);
    static void destroyInstance() { setDelegate(nullptr); }

    virtual ~FileUtils() = default;
    // Resets the search paths, the resolution folders and the node-relative path. All are then empty, and the full path
    // of a file is its name.
    virtual bool init();

    // --- Finding ---

    // Returns an absolute name as it is. Other names are searched in each search path with each resolution folder, then
    // below the node-relative path and each of its parents, there first in lower case. Returns an empty string if there
    // is no such file. Found paths are cached.
    std::string fullPathForFilename(const std::string &filename) const;
    // Path of a file in the folder of another file.
    static std::string fullPathFromRelativeFile(const std::string &filename, const std::string &relativeFile);
    bool isFileExist(const std::string &filename) const;
    virtual bool isAbsolutePath(const std::string &path) const;
    void purgeCachedEntries();
    // A name with a dot is a file name, and the result is true if the file exists. Any other name is an installed font
    // family, in any letter case, and `path` is set to its file on the machine. Other fonts are not used as a
    // substitute. Results are cached.
    virtual bool getFontPathByName(const std::string &name, std::string &path);

    // A folder that is already in the list keeps its position.
    void addSearchPath(const std::string &path, bool front = false);
    // Adds the empty path at the end if it is missing.
    void setSearchPaths(const std::vector<std::string> &paths);
    std::vector<std::string> getSearchPaths() const;

    // The same for resolution folders, which are inserted between a file's folder and its name: "icons/hd/sword.png".
    void addSearchResolutionsOrder(const std::string &folder, bool front = false);
    void setSearchResolutionsOrder(const std::vector<std::string> &folders);
    std::vector<std::string> getSearchResolutionsOrder() const;

    // The folder of the layout that is being loaded.
    void setNodeRelativePath(const std::string &path);
    std::string getNodeRelativePath() const;

    // If true, fullPathForFilename() logs missing files. On by default.
    void setPopupNotify(bool notify) { _popupNotify = notify; }
    bool isPopupNotify() const { return _popupNotify; }

    // --- Reading. If a file is missing or broken, these log an error and return an empty result ---

    Data getDataFromFile(const std::string &filename);
    std::string getStringFromFile(const std::string &filename);
    // Returns null and does not change `size` if the file is missing. `mode` is ignored.
    std::unique_ptr<uint8_t[]> getFileData(const std::string &filename, const char *mode, size_t *size);
    // These read XML property lists.
    ValueMap getValueMapFromFile(const std::string &filename);
    ValueVector getValueVectorFromFile(const std::string &filename);

    // Does not search for the file, and logs nothing if it is missing.
    virtual bool readFile(const std::string &fullPath, Data &data);

    // The folder where the UI saves files, with a separator at its end. The default is the current folder.
    virtual std::string getWritablePath() const;
    void setWritablePath(const std::string &path);

protected:
    virtual void reportMissing(const std::string &message) const;
    virtual bool isFileExistInternal(const std::string &fullPath) const;
    // Both return an empty string if there is no such file.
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
    void clearCache();

    std::atomic<bool> _popupNotify = true;
    mutable std::mutex _mutex; // guards the members below; not held during file access
    Places _places;
    std::string _writablePath;
    mutable std::unordered_map<std::string, std::string> _fullPathCache;
    std::unordered_map<std::string, std::string> _fontPaths; // empty if there is no such font
    uint32_t _cacheGeneration = 0; // changes when the cache is cleared, so that older searches do not add to it
};

} // namespace cocos2d
