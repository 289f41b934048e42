#pragma once

#include "uikit/file/FileUtils.h"

namespace cocos2d {

// While it lives, names are also looked for beside a layout, and in the folders above.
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
