#include "engine/script/Call.h"

namespace kivo::python::detail {

namespace {

// Nearly no call has any, and this test stands in the way of each.
bool HasUnicode(PyObject *tuple) {
    for (Py_ssize_t i = 0; i < PyTuple_GET_SIZE(tuple); ++i)
        if (PyUnicode_Check(PyTuple_GET_ITEM(tuple, i))) return true;
    return false;
}

// The parser takes as many outputs as the format has letters for.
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
    constexpr size_t few = 4; // most calls; these travel in registers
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
