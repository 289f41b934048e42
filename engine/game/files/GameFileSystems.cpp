#include "engine/game/files/GameFileSystems.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/filesystem/KVFileLoader.h"
#include "engine/filesystem/KVRealFileOpener.h"
#include "engine/framework/Path.h"
#include "engine/framework/Text.h"
#include "engine/utils/xml/XmlDoc.h"
#include "platform/Files.h"

namespace kivo::game {
namespace {

using filesystem::LoaderEntry;

// What a root may name in place of a folder.
struct Macro {
    const char *name;
    std::string folder;
};

std::vector<Macro> MakeMacros() {
    framework::Path workDir = framework::GetCurrentDir();
    framework::Path documents = framework::JoinPath(workDir, "Documents");
    framework::CreateDirectories(documents);
    return {{"%WORK_DIR%", workDir.ToString()},
            {"%DOC_DIR%", documents.ToString()},
            {"%APP_DIR%", framework::GetExecutableDir().ToString()}};
}

LoaderEntry ReadEntry(const utils::XmlDoc &element, const std::vector<Macro> &macros) {
    LoaderEntry entry;
    element->GetAttributeString("", "name", entry.loader, "discrete");
    element->GetAttributeString("", "opener", entry.opener, "os");
    element->GetAttributeInt("", "depth", entry.depth, 0);
    element->GetAttributeString("", "root", entry.root, "%WORK_DIR%");
    for (const Macro &macro : macros) sys::ReplaceAll(entry.root, macro.name, macro.folder);
    return entry;
}

void Configure(FileSystemMgr &mgr, const utils::XmlDoc &config) {
    std::vector<Macro> macros = MakeMacros();
    for (int i = 0; i < config->GetChildCount("filesystems"); ++i) {
        utils::XmlDoc fileSystem = config->GetChild("filesystems", i);
        std::string name;
        fileSystem->GetAttributeString("", "name", name, "");
        std::vector<LoaderEntry> entries;
        for (int k = 0; k < fileSystem->GetChildCount(); ++k)
            entries.push_back(ReadEntry(fileSystem->GetChild("", k), macros));
        mgr.Get(name).GetFiles().Init(entries);
    }
}

// The folder of the first loader that holds the scripts' entry as a loose file.
std::string FindScriptRoot(const filesystem::KVFileSystem &scripts) {
    for (size_t i = 0; i < scripts.GetLoaderCount(); ++i) {
        auto loader = scripts.GetLoader(i);
        if (!loader->GetOpener()->IsFile(loader->GetRoot() + "\\init.py")) continue;
        return platform::FindPathNoCase(framework::Path(loader->GetRoot()).ToString());
    }
    return "script";
}

} // namespace

std::string GameFileSystems::Start(IInterfaceMgr &directory, const utils::XmlDoc &config, uint32_t gameThreadId) {
    FileSystem &resources = mgr_.Get("res");
    FileSystem &scripts = mgr_.Get("script");
    directory.Register("IFileSystemMgr", static_cast<IFileSystemMgr *>(&mgr_));
    directory.Register("IFileSystem_1.8", static_cast<IFileSystem *>(&resources));
    directory.Register("IScriptFileSystem_1.3", static_cast<IFileSystem *>(&scripts));

    Configure(mgr_, config);
    std::string scriptRoot = "script";
    if (!resources.GetFiles().IsInitialised()) common::LogError("Res FileSystem is not initialized!");
    if (scripts.GetFiles().IsInitialised())
        scriptRoot = FindScriptRoot(scripts.GetFiles());
    else
        common::LogError("Script FileSystem is not initialized!");

    resources_.SetMainThreadId(gameThreadId);
    directory.Register("IResFileSystem_1.3", static_cast<IResFileSystem *>(&resources_));
    toolkit::ResourceOpener::current = &resources_;
    return scriptRoot;
}

} // namespace kivo::game
