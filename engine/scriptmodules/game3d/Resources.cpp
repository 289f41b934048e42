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
    Function<GetResourceRoot>("get_resource_root", "get_resource_root(index = 0) -> str"),
    Function<SetResourceRoot>("set_resource_root", "set_resource_root(path)"),
    Function<MakeRelativePath>("make_relative_path",
                               "make_relative_path(path) -> str; as the resource root leads to it"),
    Function<&IResFileSystem::SetResourceCache>("set_resource_cache", "set_resource_cache(enable)"),
    Function<&IResFileSystem::ClearResourceCache>("clear_resource_cache", "clear_resource_cache()"),
    Function<RearrangeCache>("rearrange_cache", "rearrange_cache(minutes = 0, megabytes = 0)"),
    Function<&game::IAsyncLoader::SetResObjectCache>("set_res_object_cache", "set_res_object_cache(enable)"),
    Function<&IResFileSystem::SetIoWarningThreshold>("set_io_warning_threshold",
                                                     "set_io_warning_threshold(milliseconds)"),
    Function<LoadPackage>("load_package", "load_package(path)"),
    Function<UnloadPackage>("unload_package", "unload_package(path)"),
    Function<AddSymbolLink>("add_symbol_link", "add_symbol_link(symbol_path, package_path)"),
    Function<RemoveSymbolLink>("remove_symbol_link", "remove_symbol_link(symbol_path)"),
    Function<LoadPlugin>("load_plugin", "load_plugin(plugin_dll)"),
    Function<GetScriptPath>("get_script_path", "get_script_path(full = True) -> str"),
    Function<&IGame::GetExePath>("get_exe_path", "get_exe_path() -> str; the folder of the client"),
    Function<&IGame::GetCurrentDir>("get_root_dir", "get_root_dir() -> str"),
    Function<GetDocDir>("get_doc_dir", "get_doc_dir() -> str"),
    Function<GetConfigAttribute>("get_config_attribute",
                                 "get_config_attribute(path, name) -> str; only while init.init runs"),
    Function<&game::IEventRecorder::SetReplacedPath>("set_record_config_file",
                                                     "set_record_config_file(filename, tmp_filename)"),
};

} // namespace

void ReadDocumentSuffix() {
    if (const utils::XmlDoc *config = GetConfig())
        (*config)->GetAttributeString("client", "KpkRelativePath", documentSuffix, "\\Documents");
}

FunctionTable ResourceFunctions() { return kFunctions; }

} // namespace kivo::python::game3d
