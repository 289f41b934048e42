#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/python/IPython.h"
#include "engine/script/Exact.h"
#include "engine/script/ScriptCall.h"

#include <functional>
#include <list>
#include <optional>

// Converts script callables to the std::function objects that the kit expects. They lock the interpreter themselves,
// and print exceptions instead of passing them on. Main thread only.
namespace kivo::zidaruz {

// Holds the interpreter's lock, if there is a script host.
class [[nodiscard]] InterpreterLock {
public:
    InterpreterLock() {
        if (common::g_interfaces.python && !python::g_interpreterEnded) lock_.emplace(*common::g_interfaces.python);
    }

private:
    std::optional<python::ScopedGIL> lock_;
};

// The callable that all copies of one std::function share. All instances are in a list, so that none keeps its callable
// after the interpreter has ended.
class HeldCallable {
public:
    explicit HeldCallable(PyObject *callable);
    ~HeldCallable();
    HeldCallable(const HeldCallable &) = delete;
    HeldCallable &operator=(const HeldCallable &) = delete;

    // Releases all callables. The functions then do nothing. Call under the interpreter's lock.
    static void ReleaseAll();

    // The script may destroy this object during the call. If the script raises, returns an empty result. Hot path.
    template <class Result, class... A>
    Result Call(const A &...arguments) const {
        if (!callable_) return Result();
        const InterpreterLock lock;
        try {
            const python::Ref tuple = python::MakeTuple(arguments...);
            const python::Ref callable = callable_;
            if (const python::Ref result = python::CallScript(callable, tuple.Get()))
                return ConvertResult<Result>(result.Get(), callable.Get());
        } catch (...) {
            python::SetCaughtError();
        }
        PrintError();
        return Result();
    }

private:
    template <class Result>
    static Result ConvertResult(PyObject *result, PyObject *callable) {
        if constexpr (!std::is_void_v<Result>) {
            python::Exact<Result> argument;
            if (argument.Take(result)) return argument.Get();
            ReportWrongResult(callable, python::kTypeName<Result>);
            if constexpr (std::is_same_v<Result, bool>) return IsTrue(result);
        }
        return Result();
    }
    static void PrintError();
    static void ReportWrongResult(PyObject *callable, const python::TypeName &wanted);
    static bool IsTrue(PyObject *result);

    python::Ref callable_;
    std::list<HeldCallable *>::iterator iterator_;
};

} // namespace kivo::zidaruz

namespace kivo::python {

template <class Result, class... A>
struct Exact<std::function<Result(A...)>> {
    bool Take(PyObject *object) { return PyCallable_Check(callable = object); }
    std::function<Result(A...)> Get() const {
        return [held = std::make_shared<zidaruz::HeldCallable>(callable)](A... arguments) {
            return held->template Call<Result>(arguments...);
        };
    }

    PyObject *callable = nullptr;
};

} // namespace kivo::python
