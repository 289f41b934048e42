// Checks the table in docs/bindings.md: how each way of reading a number treats the values that scripts pass.

#include "engine/script/Exact.h"
#include "engine/script/Module.h"
#include "tests/support/Script.h"

using namespace kivo::python;
using namespace kivo::tests;

namespace {

// Takes T as a parameter, so the value has already been converted by the binding when the function
// starts. The functions below take the raw object, except AsLoose, and convert it themselves.
template <class T>
T AsArgument(T value) {
    return value;
}
template <class T>
T AsAttribute(PyObject *value) {
    return ReadValue<T>(value);
}
// The second argument of Convert is the description for error messages. It does not matter here
// because the script discards the message.
template <class T>
T AsMember(PyObject *value) {
    return Value<T>::Convert(value, "");
}
// The loose conversion happens while the argument is read. The return then turns the wrapper into
// a plain T.
template <class T>
T AsLoose(Loose<T> value) {
    return value;
}
template <class T>
T Exactly(PyObject *value) {
    return TakeExactly<T>(value);
}

// A template, so that each number type gets its own table with the same five names. A script can
// then switch the type and the way of reading independently.
template <class T>
constexpr PyMethodDef kConversions[] = {
    Function<AsArgument<T>>("argument", ""), Function<AsAttribute<T>>("attribute", ""),
    Function<AsLoose<T>>("loose", ""),       Function<AsMember<T>>("member", ""),
    Function<Exactly<T>>("exact", ""),
};

template <class T>
void AddConversions(PyObject *module, const char *name) {
    PyObject *conversions = CreateModule({.name = name, .functions = kConversions<T>});
    // PyModule_AddObject takes over the reference that it is given, so Share makes an extra one
    // for it to keep.
    PyModule_AddObject(module, name, Ref::Share(conversions).Release());
}

void CreateNumbersModule() {
    PyObject *module = CreateModule({.name = "numbers"});
    AddConversions<int32_t>(module, "int32");
    AddConversions<uint32_t>(module, "uint32");
    AddConversions<float>(module, "float32");
    AddConversions<bool>(module, "boolean");
}
const bool usesScripts = UseInterpreter(CreateNumbersModule);

} // namespace

TEST(Numbers, AreConvertedAsDocumented) {
    // The helper tries six values in a fixed order and writes "-" for a value that is refused. The
    // six entries of a result therefore belong to True, -1, 7L, 7.5, 1 << 33 and the Whole object,
    // in this order.
    ASSERT_EQ(Execute("import numbers\n"
                      "class Whole(object):\n"
                      "    def __int__(self): return 5\n"
                      "    def __float__(self): return 5.0\n"
                      "def read(way):\n"
                      "    answers = []\n"
                      "    for value in True, -1, 7L, 7.5, 1 << 33, Whole():\n"
                      "        try: answers.append(repr(way(value)))\n"
                      "        except Exception: answers.append('-')\n"
                      "    return ' '.join(answers)"),
              "");
    // In the first row, an int32 argument takes the long and the object with __int__, but refuses
    // 7.5 and the number that is too large. Where 1 << 33 gives 0, its lower 32 bits were kept,
    // and these are all zero. For uint32, -1 wraps to 4294967295 except in the exact way, which
    // refuses it.
    ExpectResults({
        {"read(numbers.int32.argument)", "'1 -1 7 - - 5'"},
        {"read(numbers.int32.attribute)", "'1 -1 - - - -'"},
        {"read(numbers.int32.loose)", "'1 -1 7 7 0 5'"},
        {"read(numbers.int32.member)", "'1 -1 7 7 - -'"},
        {"read(numbers.int32.exact)", "'1 -1 7 - - -'"},
        {"read(numbers.uint32.argument)", "'1 4294967295L 7 - 0 5'"},
        {"read(numbers.uint32.attribute)", "'1 4294967295L 7 - - -'"},
        {"read(numbers.uint32.loose)", "'1 4294967295L 7 7 0 5'"},
        {"read(numbers.uint32.member)", "'1 4294967295L 7 7 - -'"},
        {"read(numbers.uint32.exact)", "'1 - 7 - - -'"},
        {"read(numbers.float32.argument)", "'1.0 -1.0 7.0 7.5 8589934592.0 5.0'"},
        {"read(numbers.float32.attribute)", "'1.0 -1.0 - 7.5 8589934592.0 -'"},
        {"read(numbers.float32.loose)", "'1.0 -1.0 7.0 7.5 8589934592.0 5.0'"},
        {"read(numbers.float32.member)", "'1.0 -1.0 7.0 7.5 - -'"},
        {"read(numbers.float32.exact)", "'1.0 -1.0 7.0 7.5 8589934592.0 -'"},
        {"read(numbers.boolean.argument)", "'True - True - - True'"},
        {"read(numbers.boolean.attribute)", "'True - - - - -'"},
        {"read(numbers.boolean.loose)", "'True True True True True True'"},
        {"read(numbers.boolean.member)", "'True True - - True -'"},
        {"read(numbers.boolean.exact)", "'True - - - - -'"},
    });
}
