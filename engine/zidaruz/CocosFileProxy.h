#pragma once

#include "uikit/file/FileUtils.h"

namespace kivo::zidaruz {

// Lets the UI kit read its files from the game's resources. An image "x.png" is read from "x.cbk" if that exists.
// Thread-safe.
class CocosFileProxy final : public cocos2d::FileUtils {
public:
    // Does nothing if the kit already has file utilities.
    static void install();

    bool isAbsolutePath(const std::string &path) const override;
    bool readFile(const std::string &fullPath, cocos2d::Data &data) override;

protected:
    void reportMissing(const std::string &message) const override;
    bool isFileExistInternal(const std::string &fullPath) const override;
    std::string getPathForFilename(const std::string &filename, const std::string &resolutionDirectory,
                                   const std::string &searchPath) const override;
    std::string getFullPathForDirectoryAndFilename(const std::string &directory,
                                                   const std::string &filename) const override;
};

} // namespace kivo::zidaruz
