#include "engine/script/Call.h"

namespace kivo::python::detail {

namespace {

// Unicode arguments are rare, and every call runs this test.
bool HasUnicode(PyObject *tuple) {
    for (Py_ssize_t i = 0; i < PyTuple_GET_SIZE(tuple); ++i)
        if (PyUnicode_Check(PyTuple_GET_ITEM(tuple, i))) return true;
    return false;
}

// Always passes the same number of outputs. The parser uses only as many as the format has letters for.
template <size_t... i>
bool Parse(PyObject *arguments, const Keywords *keywords, const char *format, void *const *outputs, Ref &texts,
           std::index_sequence<i...>) {
    const Ref encoded = HasUnicode(arguments) ? EncodeTexts(arguments, format, texts) : Ref();
    PyObject *positional = encoded ? encoded.Get() : arguments;
    if (!keywords) return PyArg_ParseTuple(positional, format, outputs[i]...);
    const Ref named = keywords->given ? EncodeTexts(keywords->given, keywords->names, format, texts) : Ref();
    return PyArg_ParseTupleAndKeywords(positional, named.Get(), format, const_cast<char **>(keywords->names),
                                       outputs[i]...);
}

} // namespace

uint32_t ParseArguments(PyObject *arguments, const Keywords *keywords, const char *format, void *const *outputs,
                        size_t count, Ref &texts) {
    constexpr size_t few = 4; // enough for most calls; so few are passed in registers
    const bool isParsed =
        count <= few ? Parse(arguments, keywords, format, outputs, texts, std::make_index_sequence<few>())
                     : Parse(arguments, keywords, format, outputs, texts, std::make_index_sequence<kMaxOutputs>());
    if (!isParsed) RaisePending();
    uint32_t given = (1u << PyTuple_GET_SIZE(arguments)) - 1;
    if (keywords && keywords->given)
        for (size_t i = 0; keywords->names[i]; ++i)
            if (PyDict_GetItemString(keywords->given, keywords->names[i])) given |= 1u << i;
    return given;
}

} // namespace kivo::python::detail
