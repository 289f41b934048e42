#pragma once

#include "uikit/file/FileUtils.h"

namespace cocos2d {

// While this object exists, files are also searched in the folder of a layout, and in the folders above.
class NodeRelativePath {
public:
    explicit NodeRelativePath(const std::string &folder) { FileUtils::getInstance()->setNodeRelativePath(folder); }
    ~NodeRelativePath() { FileUtils::getInstance()->setNodeRelativePath(_outer); }
    NodeRelativePath(const NodeRelativePath &) = delete;
    NodeRelativePath &operator=(const NodeRelativePath &) = delete;

private:
    const std::string _outer = FileUtils::getInstance()->getNodeRelativePath();
};

} // namespace cocos2d
