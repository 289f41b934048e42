#include "engine/zidaruz/script/KitObject.h"

#include "engine/zidaruz/script/PythonEngine.h"
#include "uikit/event/Event.h"

namespace kivo::zidaruz {

namespace {

auto &g_typesByClass = *new std::unordered_map<const std::type_info *, PyTypeObject *>;

// Scripts may run while a wrapper without references is being freed. They must not get that wrapper, so it is detached.
PyObject *FindWrapper(const cocos2d::Ref &object) {
    auto *wrapper = static_cast<PyObject *>(object._scriptWrapper);
    if (!wrapper || Py_REFCNT(wrapper) > 0) return wrapper;
    KitObject::Of(wrapper).Detach();
    return nullptr;
}

} // namespace

void KitObject::Register(const std::type_info &kitClass, PyTypeObject *type) { g_typesByClass[&kitClass] = type; }

python::Ref KitObject::Wrap(const cocos2d::Ref *object, PyTypeObject *declared) {
    if (!object || object->isDying()) return python::Ref::Share(Py_None);
    if (PyObject *known = FindWrapper(*object)) return python::Ref::Share(known);

    const auto own = g_typesByClass.find(&typeid(*object));
    PyTypeObject *type = own != g_typesByClass.end() ? own->second : declared ? declared : g_class<cocos2d::Ref>.type;
    // Creating the wrapper may start a garbage collection, whose scripts may release the object, or create a wrapper
    // for it.
    const cocos2d::RefPtr held(const_cast<cocos2d::Ref *>(object));
    python::Ref wrapper = python::Checked(type->tp_new(type, nullptr, nullptr));
    if (PyObject *known = FindWrapper(*object)) return python::Ref::Share(known);
    Of(wrapper.Get()).object_ = held;
    held->_scriptWrapper = wrapper.Get();
    return wrapper;
}

cocos2d::Ref *KitObject::Unwrap(PyObject *wrapper, PyTypeObject *type) {
    return type && PyObject_TypeCheck(wrapper, type) ? Of(wrapper).object_ : nullptr;
}

void TransferToScript(cocos2d::Ref *object) {
    if (object) PythonEngine::Instance().TransferToScripts(*object);
}

} // namespace kivo::zidaruz

bool kivo::python::Exact<cocos2d::Ref *>::Take(PyObject *object) {
    value = zidaruz::KitObject::Unwrap<cocos2d::Ref>(object);
    return value && !dynamic_cast<cocos2d::Event *>(value.get());
}
