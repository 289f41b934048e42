#include "engine/script/Overloads.h"

namespace kivo::python {

namespace {

bool AcceptsCount(const Form &form, size_t count) {
    return count <= form.GetCount() && count + form.optionalCount >= form.GetCount();
}

PyObject *AttemptWithDefaults(const Form &form, void *receiver, std::span<PyObject *const> given, size_t &mismatch) {
    const Ref defaults = form.makeDefaults();
    const size_t firstOptional = form.GetCount() - form.optionalCount;
    PyObject *all[Form::kMaxCount];
    for (size_t i = 0; i < form.GetCount(); ++i)
        all[i] = i < given.size() ? given[i] : PyTuple_GET_ITEM(defaults.Get(), i - firstOptional);
    return form.attempt(receiver, all, mismatch);
}

// Uses the wording of the interpreter's own parser.
[[noreturn]] void RaiseWrongCount(const Form &form, size_t count) {
    const bool isTooMany = count > form.GetCount();
    const size_t wanted = form.GetCount() - (isTooMany ? 0 : form.optionalCount);
    const char *bound = isTooMany ? "at most" : "at least";
    Raise(PyExc_TypeError, "function takes %s %zu argument%s (%zu given)", form.optionalCount ? bound : "exactly",
          wanted, wanted == 1 ? "" : "s", count);
}

std::string DeclareParameters(const Form &form) {
    const Ref defaults = form.makeDefaults ? form.makeDefaults() : Ref();
    const size_t firstOptional = form.GetCount() - form.optionalCount;
    std::string text;
    for (size_t i = 0; i < form.GetCount(); ++i) {
        text += (i ? ", " : "") + form.types[i + 1].ToString() + " ";
        if (i < firstOptional) continue;
        const Ref value = Checked(PyObject_Repr(PyTuple_GET_ITEM(defaults.Get(), i - firstOptional)));
        text += std::string("= ") + PyString_AS_STRING(value.Get()) + " ";
    }
    return text;
}

} // namespace

PyObject *Overloads::Call(const char *prefix, void *receiver, PyObject *arguments) const {
    try {
        if (!receiver && !isStatic) Raise(PyExc_RuntimeError, kDestroyedReceiver, prefix, name);
        const std::span<PyObject *const> given(PySequence_Fast_ITEMS(arguments), size_t(PyTuple_GET_SIZE(arguments)));
        size_t mismatch = 0;
        for (const Form &form : forms) {
            if (!AcceptsCount(form, given.size())) continue;
            mismatch = 0;
            PyObject *result = given.size() == form.GetCount() ? form.attempt(receiver, given.data(), mismatch)
                                                               : AttemptWithDefaults(form, receiver, given, mismatch);
            if (!mismatch) return result;
        }
        if (forms.size() > 1) RaiseNoMatchingForm(prefix, given);
        if (mismatch) RaiseMismatch(mismatch, forms[0].types[mismatch]);
        RaiseWrongCount(forms[0], given.size());
    } catch (...) {
        SetCaughtError();
        return nullptr;
    }
}

void Overloads::RaiseNoMatchingForm(const char *prefix, std::span<PyObject *const> given) const {
    std::string types;
    for (PyObject *value : given) types += (types.empty() ? "" : ", ") + std::string(Py_TYPE(value)->tp_name);
    Raise(PyExc_RuntimeError, "cannot resolve overload function in %s%s: it does not take (%s), but\n%s", prefix, name,
          types.c_str(), Declare().c_str());
}

std::string Overloads::Declare() const {
    std::string text;
    for (const Form &form : forms) {
        if (!text.empty()) text += '\n';
        text += (isStatic ? "static " : "") + form.types[0].ToString() + " " + name;
        text += " ( " + DeclareParameters(form) + ") ;";
    }
    return text;
}

} // namespace kivo::python
