#include "engine/zidaruz/CocosFileProxy.h"

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Path.h"
#include "engine/game/IResFileSystem.h"
#include "uikit/base/Log.h"

#include <algorithm>

namespace kivo::zidaruz {

namespace {

constexpr std::string_view kPictureExtensions[] = {".tga", ".png", ".dds", ".jpg", ".jpeg"};

game::IResFileSystem &Resources() { return *common::g_interfaces.resFileSystem; }

// Returns the cold-buffer file that replaces an image. Empty if there is none.
std::string FindCompressedImage(const std::string &path) {
    if (!std::ranges::count(kPictureExtensions, framework::ExtensionOf(path))) return {};
    std::string compressed = framework::WithExtension(path, ".cbk");
    return Resources().Exists(compressed) ? compressed : std::string();
}

} // namespace

void CocosFileProxy::install() {
    if (hasInstance()) return;
    auto proxy = std::make_unique<CocosFileProxy>();
    if (!proxy->init()) return cocos2d::logWithLevel(cocos2d::kLogDetail, "ERROR: Could not init CCFileUtils");
    setDelegate(std::move(proxy));
}

bool CocosFileProxy::isAbsolutePath(const std::string &path) const { return !Resources().IsRelativePath(path); }

bool CocosFileProxy::readFile(const std::string &fullPath, cocos2d::Data &data) {
    const std::string compressed = FindCompressedImage(fullPath);
    game::FilePtr file = compressed.empty() ? nullptr : Resources().Open(compressed);
    if (!file) file = Resources().Open(fullPath);
    if (file) data = {file->GetData(), file->GetSize()};
    return file != nullptr;
}

void CocosFileProxy::reportMissing(const std::string &message) const { common::LogError("%s", message.c_str()); }

bool CocosFileProxy::isFileExistInternal(const std::string &fullPath) const {
    return !FindCompressedImage(fullPath).empty() || Resources().Exists(fullPath);
}

std::string CocosFileProxy::getPathForFilename(const std::string &filename, const std::string &resolutionDirectory,
                                               const std::string &searchPath) const {
    return FileUtils::getPathForFilename(framework::ToMachinePath(filename),
                                         framework::ToMachinePath(resolutionDirectory),
                                         framework::ToMachinePath(searchPath));
}

std::string CocosFileProxy::getFullPathForDirectoryAndFilename(const std::string &directory,
                                                               const std::string &filename) const {
    return FileUtils::getFullPathForDirectoryAndFilename(framework::ToMachinePath(directory),
                                                         framework::ToMachinePath(filename));
}

} // namespace kivo::zidaruz
