#include "engine/zidaruz/script/KitModules.h"

#include "engine/framework/Text.h"
#include "engine/script/Module.h"
#include "engine/zidaruz/script/bindings/Bindings.h"

namespace kivo::zidaruz {

namespace {

struct Contents {
    std::vector<std::pair<std::string_view, PyTypeObject *>> types; // with their modules
    std::vector<PyMethodDef> functions;
    std::vector<Enumerator> constants;
};
Contents &g_contents = *new Contents;

void Require(bool isDone) {
    if (!isDone) python::RaisePending();
}

// Cuts "C" off "A::B::C".
std::string_view TakeLastName(std::string_view &path) {
    const size_t scopeEnd = path.rfind("::");
    const std::string_view last = scopeEnd == path.npos ? path : path.substr(scopeEnd + 2);
    path = path.substr(0, scopeEnd == path.npos ? 0 : scopeEnd);
    return last;
}

// A value without a name is written as a cast. Such values are skipped.
void ReadEnumerators(std::string_view valueNames, std::vector<Enumerator> &enumerators) {
    valueNames.remove_prefix(valueNames.find("= ") + 3);
    for (long value = detail::kLowestEnumerator;; ++value) {
        const size_t end = valueNames.find_first_of(",}>");
        std::string_view path = valueNames.substr(0, end);
        if (path.find(')') == path.npos) enumerators.emplace_back(std::string(TakeLastName(path)), value);
        if (valueNames[end] != ',') return;
        valueNames.remove_prefix(end + 2);
    }
}

} // namespace

void AddToModule(const Package &package, PyTypeObject &type) { g_contents.types.emplace_back(package.module, &type); }
void AddToModule(const PyMethodDef &function) { g_contents.functions.push_back(function); }
void BindConstant(std::string name, long value) { g_contents.constants.emplace_back(std::move(name), value); }

std::vector<long> detail::AddEnum(const python::TypeName &type, std::string_view valueNames,
                                  std::vector<Enumerator> all) {
    ReadEnumerators(valueNames, all);
    const std::string typeName = type.ToString();
    std::string_view path = typeName;
    const std::string_view own = TakeLastName(path), scope = TakeLastName(path);
    const bool isInClass = !scope.empty() && std::isupper(static_cast<unsigned char>(scope[0])); // not for namespaces
    std::vector<long> values;
    for (const Enumerator &enumerator : all) {
        const std::string name = sys::ToUpperCopy(own) + "_" + sys::ToUpperCopy(enumerator.name);
        BindConstant(name, enumerator.value);
        if (isInClass) BindConstant(sys::ToUpperCopy(scope) + "_" + name, enumerator.value);
        values.push_back(enumerator.value);
    }
    return values;
}

void CreateKitModules(PyObject *parent) {
    if (g_contents.types.empty()) BindAll();
    for (const Package &package : {kCore, kExtensions, kWidgets, kStudio}) {
        const std::string doc = std::string("Cocos2dx UI System: ") + package.module;
        PyObject *module = python::CreateModule({.name = package.module, .doc = doc.c_str()});
        Require(module && PyObject_SetAttrString(parent, package.module, module) == 0);
        for (auto [moduleName, type] : g_contents.types)
            if (moduleName == package.module) Require(python::AddType(module, type));
    }
    PyObject *core = PyImport_AddModule(kCore.module);
    Require(python::AddFunctions(core, g_contents.functions));
    for (const Enumerator &constant : g_contents.constants)
        python::Checked(PyModule_AddIntConstant(core, constant.name.c_str(), constant.value));
}

} // namespace kivo::zidaruz
