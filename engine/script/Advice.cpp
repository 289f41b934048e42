#include "engine/script/Advice.h"

#include "engine/framework/Path.h"
#include "engine/script/Host.h"
#include "engine/script/Ref.h"

#include <cstring>
#include <filesystem>
#include <frameobject.h>
#include <fstream>

using namespace std::literals;

namespace kivo::python {

namespace {

// The plug-in that provides each module, as listed in docs/reference/README.md.
constexpr std::pair<std::string_view, std::string_view> kPlugins[] = {
    {"_timer", "qel"},          {"cc", "zidaruz"},          {"ccext", "zidaruz"},       {"ccs", "zidaruz"},
    {"ccui", "zidaruz"},        {"collision", "collision"}, {"detour", "detour"},       {"kvapp", "kvapp"},
    {"media", "kvmedia"},       {"network", "qel"},         {"physics2d", "physics2d"}, {"render_step", "zidaruz"},
    {"ruvolive", "kvruvolive"}, {"ruvomini", "ruvomini"},   {"social", "social"},       {"terrain", "terrain"},
    {"voice", "voice"},         {"world", "world"},         {"world2d", "world2d"},     {"zidaruz", "zidaruz"},
};

std::string FindScript(const std::string &module) {
    for (const char *ending : {".py", "/__init__.py"})
        if (sys::FileExists(module + ending)) return module + ending;
    return {};
}

// Explains why a module cannot be imported.
std::string AdviseOnMissing(std::string_view name) {
    for (const auto &[module, plugin] : kPlugins)
        if (module == name)
            return "call game3d.load_plugin(\""s.append(plugin) + ".dll\") first, then import it inside a function";
    const std::string folder = g_hostHooks.scriptRoot + '/', package = folder + std::string(name);
    if (sys::IsDirectory(package) && FindScript(package).empty())
        return "create the file " + package + "/__init__.py, which can be empty";
    std::error_code none;
    const bool isLost = std::filesystem::is_symlink(folder + "lib", none) && !sys::FileExists(folder + "lib");
    return isLost ? folder + "lib is a broken link: it must lead to Python's standard library" : "";
}

// Explains why a module that this code uses has no member `word`: a script of the game has the name of Python's module.
std::string AdviseOnHidden(const char *word, const PyCodeObject &code) {
    for (Py_ssize_t i = 0; i < PyTuple_GET_SIZE(code.co_names); ++i) {
        const std::string module = PyString_AS_STRING(PyTuple_GET_ITEM(code.co_names, i));
        const std::string own = FindScript(g_hostHooks.scriptRoot + '/' + module);
        std::ifstream library(own.empty() ? own : FindScript(g_hostHooks.scriptRoot + "/lib/" + module));
        if (std::string(std::istreambuf_iterator(library), {}).find(word) != std::string::npos)
            return "rename " + own + ": it hides Python's own module of that name";
    }
    return {};
}

} // namespace

std::string Advise(PyObject *type, PyObject *value, PyObject *traceback) {
    const Ref text = Ref::Take(PyObject_Str(value));
    PyErr_Clear();
    const char *message = text ? PyString_AS_STRING(text.Get()) : "";
    char word[100];
    if (std::sscanf(message, "No module named %99[^.]", word) == 1) return AdviseOnMissing(word);
    const bool isHidden = std::sscanf(message, "cannot import name %99s", word) == 1 ||
                          std::sscanf(message, "'module' object has no attribute '%99[^']", word) == 1;
    auto *call = reinterpret_cast<const PyTracebackObject *>(traceback);
    if (isHidden && PyTraceBack_Check(call)) {
        while (call->tb_next) call = call->tb_next;
        return AdviseOnHidden(word, *call->tb_frame->f_code);
    }
    if (type != PyExc_SyntaxError) return {};
    const Ref line = Ref::Take(PyObject_GetAttrString(value, "text"));
    for (const char *later : {"f\"", "f'", "end=", "->", ": int", ": float", ": str", "nonlocal", "async ", ":="})
        if (line && PyString_Check(line.Get()) && std::strstr(PyString_AS_STRING(line.Get()), later))
            return "Scripts are Python 2.7";
    return {};
}

} // namespace kivo::python
