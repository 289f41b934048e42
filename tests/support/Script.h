#pragma once

#include "engine/script/Ref.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

namespace kivo::tests {

inline PyObject *Globals() { return PyModule_GetDict(PyImport_AddModule("__main__")); }

// The interpreter by itself, for tests of script modules that need no game:
//
//     static const bool usesScripts = UseInterpreter(CreateMath3dModule);
//     ...
//     EXPECT_EQ(Evaluate("math3d.vector(1, 2, 3).length"), "3.7416573");
//
// All files of a test program share one interpreter.
class Interpreter final : public ::testing::Environment {
public:
    void SetUp() override {
        Py_NoSiteFlag = 1;
        Py_InitializeEx(0);
        for (auto create : modules) create();
    }
    void TearDown() override {
        _PyModule_Clear(PyImport_AddModule("__main__"));
        char lastTraceback[] = "last_traceback";
        PySys_SetObject(lastTraceback, Py_None);
        PyGC_Collect(); // the interpreter itself would not, once the names are gone
        Py_Finalize();
        python::g_interpreterEnded = true;
    }

    std::vector<void (*)()> modules;
};

inline bool UseInterpreter(void (*createModule)()) {
    static auto *const interpreter = new Interpreter; // gtest's from here on
    static const auto *const added = ::testing::AddGlobalTestEnvironment(interpreter);
    interpreter->modules.push_back(createModule);
    return added;
}

// "TypeError: a float is required" for the pending exception, which is taken away.
inline std::string TakeError() {
    PyObject *type, *value, *traceback;
    PyErr_Fetch(&type, &value, &traceback);
    if (!type) return {};
    PyErr_NormalizeException(&type, &value, &traceback);
    python::Ref owned[] = {python::Ref::Take(type), python::Ref::Take(value), python::Ref::Take(traceback)};
    python::Ref text = python::Ref::Take(PyObject_Str(value));
    return std::string(PyExceptionClass_Name(type)).substr(sizeof "exceptions." - 1) + ": " +
           (text ? PyString_AsString(text.Get()) : "?");
}

// Runs statements in __main__; the exception's text when they raise.
inline std::string Execute(const std::string &code) {
    python::Ref result = python::Ref::Take(PyRun_String(code.c_str(), Py_file_input, Globals(), Globals()));
    return result ? "" : TakeError();
}

// What an expression in __main__ prints, or the exception's text.
inline std::string Evaluate(const std::string &expression) {
    python::Ref result = python::Ref::Take(PyRun_String(expression.c_str(), Py_eval_input, Globals(), Globals()));
    python::Ref text = result ? python::Ref::Take(PyObject_Repr(result.Get())) : python::Ref();
    return text ? PyString_AsString(text.Get()) : TakeError();
}

struct ScriptCase {
    const char *expression;
    const char *result;
};

template <size_t count>
void ExpectResults(const ScriptCase (&cases)[count]) {
    for (const ScriptCase &c : cases) EXPECT_EQ(Evaluate(c.expression), c.result) << c.expression;
}

} // namespace kivo::tests
