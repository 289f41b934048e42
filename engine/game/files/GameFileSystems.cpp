#include "engine/game/files/GameFileSystems.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/filesystem/KVFileLoader.h"
#include "engine/filesystem/KVRealFileOpener.h"
#include "engine/framework/FolderMacros.h"
#include "engine/framework/Path.h"
#include "engine/utils/xml/XmlDoc.h"
#include "platform/Files.h"

namespace kivo::game {
namespace {

using filesystem::LoaderEntry;

LoaderEntry ReadEntry(const utils::XmlDoc &element) {
    LoaderEntry entry;
    element->GetAttributeString("", "name", entry.loader, "discrete");
    element->GetAttributeString("", "opener", entry.opener, "os");
    element->GetAttributeInt("", "depth", entry.depth, 0);
    element->GetAttributeString("", "root", entry.root, "%WORK_DIR%");
    entry.root = framework::ExpandFolderMacros(entry.root);
    return entry;
}

void Configure(FileSystemMgr &mgr, const utils::XmlDoc &config) {
    framework::CreateDirectories(framework::ExpandFolderMacros("%DOC_DIR%")); // even if no root uses it
    for (int i = 0; i < config->GetChildCount("filesystems"); ++i) {
        utils::XmlDoc fileSystem = config->GetChild("filesystems", i);
        std::string name;
        fileSystem->GetAttributeString("", "name", name, "");
        std::vector<LoaderEntry> entries;
        for (int k = 0; k < fileSystem->GetChildCount(); ++k) entries.push_back(ReadEntry(fileSystem->GetChild("", k)));
        mgr.Get(name).GetFiles().Init(entries);
    }
}

// Returns the folder of the first loader that has the scripts' init.py as a loose file.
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
    if (!resources.GetFiles().IsInitialised())
        common::LogError("Res FileSystem is not initialized! kivo.xml has no \"res\" that can be opened");
    if (scripts.GetFiles().IsInitialised())
        scriptRoot = FindScriptRoot(scripts.GetFiles());
    else
        common::LogError("Script FileSystem is not initialized! kivo.xml has no \"script\" that can be opened");

    resources_.SetMainThreadId(gameThreadId);
    directory.Register("IResFileSystem_1.3", static_cast<IResFileSystem *>(&resources_));
    toolkit::ResourceOpener::current = &resources_;
    return scriptRoot;
}

} // namespace kivo::game
