#pragma once

#include "engine/script/Ref.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

namespace kivo::tests {

inline PyObject *Globals() { return PyModule_GetDict(PyImport_AddModule("__main__")); }

// Runs the Python interpreter without a game, to test script modules that need none:
//
//     static const bool usesScripts = UseInterpreter(CreateMath3dModule);
//     ...
//     EXPECT_EQ(Evaluate("math3d.vector(1, 2, 3).length"), "3.7416573");
//
// All source files of a test program share one interpreter.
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
        PyGC_Collect(); // Py_Finalize does not collect garbage after it has cleared the modules
        Py_Finalize();
        python::g_interpreterEnded = true;
    }

    std::vector<void (*)()> modules;
};

inline bool UseInterpreter(void (*createModule)()) {
    static auto *const interpreter = new Interpreter; // gtest deletes it
    static const auto *const added = ::testing::AddGlobalTestEnvironment(interpreter);
    interpreter->modules.push_back(createModule);
    return added;
}

// Clears the pending exception and returns its text, for example "TypeError: a float is required".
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

// Runs statements in __main__. Returns the exception's text if they raise one, otherwise nothing.
inline std::string Execute(const std::string &code) {
    python::Ref result = python::Ref::Take(PyRun_String(code.c_str(), Py_file_input, Globals(), Globals()));
    return result ? "" : TakeError();
}

// Returns what an expression in __main__ prints, or the exception's text.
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
