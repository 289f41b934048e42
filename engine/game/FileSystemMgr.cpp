#include "engine/game/FileSystemMgr.h"

#include "engine/common/Log.h"
#include "engine/filesystem/Log.h"

namespace kivo::game {
namespace {

class FileSystemLogger final : public common::LogInterface {
public:
    void Error(const char *text) override { common::LogError("%s", text); }
    void Warning(const char *text) override { common::LogWarning("%s", text); }
    void Log(int32_t level, const char *text) override { common::LogPrint(level, "%s", text); }
};

} // namespace

FileSystemMgr::FileSystemMgr() { filesystem::g_log.Install(std::make_shared<FileSystemLogger>()); }

bool FileSystemMgr::Exists(std::string_view name, std::string_view path) {
    auto found = fileSystems_.find(name);
    return found != fileSystems_.end() && found->second.Exists(path);
}

FilePtr FileSystemMgr::Open(std::string_view name, std::string_view path, bool stream) {
    auto found = fileSystems_.find(name);
    return found == fileSystems_.end() ? nullptr : found->second.Open(path, stream);
}

bool FileSystemMgr::ReloadPackage(std::string_view path) {
    bool found = false;
    for (auto &[name, files] : fileSystems_) found |= files.ReloadPackage(path);
    return found;
}

bool FileSystemMgr::UnloadPackage(std::string_view path) {
    bool found = false;
    for (auto &[name, files] : fileSystems_) found |= files.UnloadPackage(path);
    return found;
}

} // namespace kivo::game
