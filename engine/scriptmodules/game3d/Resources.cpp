#include "engine/framework/Path.h"
#include "engine/framework/Text.h"
#include "engine/game/IFileSystem.h"
#include "engine/game/IFileSystemMgr.h"
#include "engine/game/IGame.h"
#include "engine/game/IResFileSystem.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/loading/IEventRecorder.h"
#include "engine/python/IScriptFactory.h"
#include "engine/script/Services.h"
#include "engine/scriptmodules/game3d/Functions.h"
#include "engine/utils/xml/XmlDoc.h"

namespace kivo::python::game3d {

namespace {

using game::IGame;
using game::IResFileSystem;

IResFileSystem &Resources() { return Service<IResFileSystem>::Get(); }

std::string GetResourceRoot(Opt<int> index) {
    const char *root = Resources().GetResourceRoot(index);
    if (!root) RaisePending();
    return framework::ToMachinePath(root);
}
void SetResourceRoot(const char *path) { Resources().SetResourceRoot(path); }

std::string MakeRelativePath(const char *path) {
    std::string relative;
    Resources().MakeRelativePath(relative, path);
    return relative;
}

void RearrangeCache(Opt<int> minutes, Opt<int> megabytes) {
    Service<game::IFileSystem>::Get().RearrangeCache(float(minutes), megabytes);
}

void LoadPackage(const char *path) { Service<game::IFileSystemMgr>::Get().ReloadPackage(path); }
void UnloadPackage(const char *path) { Service<game::IFileSystemMgr>::Get().UnloadPackage(path); }

void AddSymbolLink(const char *link, const char *package) {
    if (!Resources().AddSymbolLink(link, package)) Raise(PyExc_ValueError, "add_symbol_link failed");
}
void RemoveSymbolLink(const char *link) {
    if (!Resources().RemoveSymbolLink(link)) Raise(PyExc_ValueError, "remove_symbol_link failed");
}

void LoadPlugin(const char *name) {
    if (!ScriptFactory->LoadPlugin(name)) RaisePending();
}

// The parameter is ignored.
const char *GetScriptPath(Opt<bool>) { return Service<IGame>::Get().GetScriptRoot(); }

std::string documentSuffix;
std::string GetDocDir() {
    return sys::ReplaceAllCopy(Service<IGame>::Get().GetCurrentDir() + documentSuffix, "\\", "/");
}

// kivo.xml; null once the game has started.
const utils::XmlDoc *GetConfig() {
    const IGame *game = common::g_interfaces.game;
    return game ? game->GetConfig() : nullptr;
}

std::string GetConfigAttribute(const char *path, const char *name) {
    const utils::XmlDoc *config = GetConfig();
    if (!config) Raise(PyExc_RuntimeError, "Config is released!");
    std::string value;
    (*config)->GetAttributeString(path, name, value, "");
    return value;
}

constexpr PyMethodDef kFunctions[] = {
    Function<GetResourceRoot>("get_resource_root",
                              "get_resource_root(index = 0) -> str\n"
                              "Returns the folder of the game's files. The index counts the loaders in kivo.xml."),
    Function<SetResourceRoot>("set_resource_root", "set_resource_root(path)\n"
                                                   "Sets the folder below which the engine writes files."),
    Function<MakeRelativePath>("make_relative_path", "make_relative_path(path) -> str\n"
                                                     "Returns the path relative to the folder of resources that "
                                                     "contains it, with backslashes. Returns other paths unchanged."),
    Function<&IResFileSystem::SetResourceCache>(
        "set_resource_cache", "set_resource_cache(enable)\n"
                              "Switches the cache on or off that keeps the contents of files in memory."),
    Function<&IResFileSystem::ClearResourceCache>("clear_resource_cache",
                                                  "clear_resource_cache()\n"
                                                  "Removes the files from the cache that nothing uses anymore."),
    Function<RearrangeCache>("rearrange_cache",
                             "rearrange_cache(minutes = 0, megabytes = 0)\n"
                             "Makes the cache of set_resource_cache smaller. First removes the files that were not "
                             "used for this number of minutes, and then the oldest ones until this number of megabytes "
                             "is left. With two zeros, removes what was not used for five minutes."),
    Function<&game::IAsyncLoader::SetResObjectCache>(
        "set_res_object_cache",
        "set_res_object_cache(enable)\n"
        "If False, the engine loads a model or texture again for every use, instead of sharing it."),
    Function<&IResFileSystem::SetIoWarningThreshold>(
        "set_io_warning_threshold",
        "set_io_warning_threshold(milliseconds)\n"
        "Logs a line if opening a file takes longer than this on the main thread. It is 5 at first."),
    Function<LoadPackage>("load_package", "load_package(path)\n"
                                          "Loads an archive that was added while the game runs, or loads it again."),
    Function<UnloadPackage>("unload_package", "unload_package(path)\n"
                                              "Releases an archive, so that its files are no longer found."),
    Function<AddSymbolLink>("add_symbol_link", "add_symbol_link(symbol_path, package_path)\n"
                                               "Always raises ValueError: there are no symbolic links here."),
    Function<RemoveSymbolLink>("remove_symbol_link", "remove_symbol_link(symbol_path)\n"
                                                     "Always raises ValueError: there are no symbolic links here."),
    Function<LoadPlugin>("load_plugin", "load_plugin(plugin_dll)\n"
                                        "Loads a plug-in of the engine, for example \"world.dll\". Its modules can be "
                                        "imported after that. Raises ValueError if there is no such plug-in."),
    Function<GetScriptPath>("get_script_path", "get_script_path(full = True) -> str\n"
                                               "Returns the folder of the scripts. The argument has no effect."),
    Function<&IGame::GetExePath>("get_exe_path", "get_exe_path() -> str\n"
                                                 "Returns the folder of the client."),
    Function<&IGame::GetCurrentDir>("get_root_dir", "get_root_dir() -> str\n"
                                                    "Returns the folder in which the game was started."),
    Function<GetDocDir>(
        "get_doc_dir",
        "get_doc_dir() -> str\n"
        "Returns the folder in which the game was started, followed by the setting client/KpkRelativePath."),
    Function<GetConfigAttribute>("get_config_attribute",
                                 "get_config_attribute(path, name) -> str\n"
                                 "Returns an attribute of an element of kivo.xml, or an empty string. Works only while "
                                 "init.init runs, and raises RuntimeError later."),
    Function<&game::IEventRecorder::SetReplacedPath>("set_record_config_file",
                                                     "set_record_config_file(filename, tmp_filename)\n"
                                                     "Lets a replay read the second file instead of the first one."),
};

} // namespace

void ReadDocumentSuffix() {
    if (const utils::XmlDoc *config = GetConfig())
        (*config)->GetAttributeString("client", "KpkRelativePath", documentSuffix, "\\Documents");
}

FunctionTable ResourceFunctions() { return kFunctions; }

} // namespace kivo::python::game3d
