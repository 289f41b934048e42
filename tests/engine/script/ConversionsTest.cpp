/*
 * Checks conversions that follow the C convention: a reader stores its result through a reference
 * and returns 0, or returns another value and leaves a Python error. Test rows hold a Python
 * expression, which is evaluated, passed to a reader and compared as printed text, so values and
 * errors fit in the same table. The opposite direction, from C++ values to Python objects, is
 * compared through the printed form of the new object. TakeError turns the pending error into
 * text.
 */
#include "engine/script/Conversions.h"
#include "tests/support/Script.h"

#include <sstream>

using namespace kivo::python;
using namespace kivo::tests;

namespace {

// Evaluates one expression and owns the new reference that PyRun_String returns. If the expression
// itself fails, the test is marked as failed but goes on with an empty Ref.
Ref Make(const char *expression) {
    Ref value = Ref::Take(PyRun_String(expression, Py_eval_input, Globals(), Globals()));
    EXPECT_TRUE(value) << expression << ": " << TakeError();
    return value;
}

// An empty Ref means that creating the value failed, so the error is printed in its place.
std::string Print(const Ref &value) { return value ? PyString_AsString(PyObject_Repr(value.Get())) : TakeError(); }

// The last parameter describes the value and becomes the start of the error message, as in "()
// argument 1 must be set to an int".
template <class T>
using Reader = int (*)(PyObject *, T &, const char *);

// Returns the value that a reader stores, or its error.
template <class T>
std::string Read(Reader<T> read, const char *expression) {
    T out{};
    std::ostringstream text;
    if (read(Make(expression).Get(), out, "() argument 1") != 0) return TakeError();
    // A reader that succeeds must not leave an error behind, since Python would report it at some
    // later, unrelated call.
    EXPECT_FALSE(PyErr_Occurred());
    // The stream prints doubles with six digits, which is why 4294967295 is expected as
    // 4.29497e+09, and boolalpha prints a bool as a word.
    text << std::boolalpha << out;
    return text.str();
}

template <class T>
void ExpectReads(Reader<T> read, std::initializer_list<ScriptCase> cases) {
    for (const ScriptCase &c : cases) EXPECT_EQ(Read<T>(read, c.expression), c.result) << c.expression;
}

} // namespace

TEST(Conversions, NumbersOf32Bits) {
    constexpr char notInt[] = "TypeError: () argument 1 must be set to an int";
    constexpr char notUInt[] = "TypeError: () argument 1 must be set to an uint";
    constexpr char notFloat[] = "TypeError: () argument 1 must be set to a float";
    // Fractions are cut towards zero. Values from -2**31 up to 2**32 - 1 are accepted, and the
    // upper half keeps its bits: 4294967295 becomes -1. One step below that range is already an
    // error.
    ExpectReads<int32_t>(ToInt, {{"3.9", "3"},
                                 {"-3.9", "-3"},
                                 {"True", "1"},
                                 {"4294967295L", "-1"},
                                 {"4294967295", "-1"}, // an int of 64 bits
                                 {"2**40", notInt},
                                 {"-2**31 - 1", notInt},
                                 {"10**30", notInt},
                                 {"'1'", notInt}});
    // -3.9 is first cut to -3 and then wraps around: 4294967296 - 3 = 4294967293.
    ExpectReads<uint32_t>(ToUInt,
                          {{"-1L", "4294967295"}, {"-1", "4294967295"}, {"-3.9", "4294967293"}, {"2L**32", notUInt}});
    // Int and long differ here: -1 is read as a number, but -1L is refused.
    ExpectReads<double>(ToDouble,
                        {{"-1L", notFloat}, {"-1", "-1"}, {"4294967295L", "4.29497e+09"}, {"2**40", notFloat}});
    ExpectReads<float>(ToFloat, {{"1.5", "1.5"}, {"None", notFloat}});
    ExpectReads<bool>(ToBool, {{"2", "true"},
                               {"False", "false"},
                               {"2.0", "TypeError: () argument 1 must be set to a bool"},
                               {"1L", "TypeError: () argument 1 must be set to a bool"}});
}

TEST(Conversions, Strings) {
    // An object whose conversion to text raises an error. The readers must replace its ValueError
    // with their own TypeError.
    ASSERT_EQ(Execute("class Mute(object):\n    def __str__(self): raise ValueError('mute')"), "");
    ExpectReads<std::string>(ToString, {{"12", "12"},
                                        {"[1, 'a']", "[1, 'a']"},
                                        {"u'\\u4e2d'", "\u4e2d"},
                                        {"Mute()", "TypeError: () argument 1 must be set to a string."}});
    std::string bytes;
    EXPECT_EQ(ToString(Make("'a\\0b'").Get(), bytes, ""), 0);
    // The length is given because the constructor would otherwise stop at the null in the middle.
    EXPECT_EQ(bytes, std::string("a\0b", 3));
    // One zeroed character, so the buffer starts as an empty string and the failed read can be
    // seen to leave it alone.
    auto text = std::make_unique<char[]>(1);
    EXPECT_EQ(ToCString(Make("Mute()").Get(), text, ""), -1);
    EXPECT_EQ(TakeError(), "TypeError:  must be set to a string.");
    EXPECT_STREQ(text.get(), ""); // unchanged
    EXPECT_EQ(ToCString(Make("5").Get(), text, ""), 0);
    EXPECT_STREQ(text.get(), "5");

    std::u16string wide;
    EXPECT_EQ(ToWString(Make("u'x' * 300").Get(), wide, ""), 0);
    // Unlike the u16string conversion of bound functions, this reader keeps no more than 255
    // units, and below it stops at the first null.
    EXPECT_EQ(wide.size(), 255u);
    EXPECT_EQ(ToWString(Make("u'a\\U0001f600\\0b'").Get(), wide, ""), 0);
    EXPECT_EQ(wide, u"a\U0001f600");
    EXPECT_EQ(Print(Ref::Take(FromWString(wide))), "u'a\\U0001f600'");
    EXPECT_EQ(ToWString(Make("'\\xc3\\xb6'").Get(), wide, ""), 0);
    EXPECT_EQ(wide, u"\u00f6");
    // The byte FF cannot occur in UTF-8, so this text has no wide form.
    EXPECT_EQ(ToWString(Make("'\\xff'").Get(), wide, "name"), -1);
    EXPECT_EQ(TakeError(), "TypeError: name must be set to a wide string.");
}

TEST(Conversions, Objects) {
    Ref held = Ref::Take(PyList_New(0));
    Ref list = held;
    // None is stored as an empty Ref. The old list must be released when it is overwritten, so
    // that list is the one remaining owner and the count is 1. In the other direction null becomes
    // None.
    EXPECT_EQ(ToObject(Py_None, held), 0);
    EXPECT_FALSE(held);
    EXPECT_EQ(Py_REFCNT(list.Get()), 1);
    EXPECT_EQ(Ref::Take(FromObject(nullptr)).Get(), Py_None);
}

TEST(Conversions, IntsAndLongs) {
    EXPECT_EQ(Print(Ref::Take(FromUInt(5))), "5");
    // 2147483648 is 2**31, one more than a signed int of 32 bits can hold, so it becomes a long.
    // FromLong gives a long even for 5.
    EXPECT_EQ(Print(Ref::Take(FromUInt(2147483648u))), "2147483648L");
    EXPECT_EQ(Print(Ref::Take(FromLong(5))), "5L");
}

TEST(Conversions, ArgumentErrors) {
    struct Case {
        const char *name;
        int minCount;
        std::vector<const char *> types;
        const char *error;
    };
    // The largest count is the number of types, and a range is named when the smallest count is
    // lower. Type names are shortened for the message: SmartPointer<X> becomes X, NodePtr becomes
    // Node and a star is dropped, which leaves the space in "char ".
    const Case cases[] = {
        {"ToString", 0, {"char *"}, "ToString() expects between 0 and 1 arguments of types char "},
        {"CreateNode",
         2,
         {"std::string", "IAnimationNode *"},
         "CreateNode() expects 2 arguments of types std::string, IAnimationNode "},
        {"Run", 1, {"bool"}, "Run() expects 1 argument of type bool"},
        {"Run", 2, {"SmartPointer<X>", "NodePtr"}, "Run() expects 2 arguments of types X, Node"},
        {"Run", 0, {}, "Run() brooks no arguments."},
    };
    for (const Case &c : cases) {
        // The null result lets a caller report the error and return in one statement.
        EXPECT_EQ(ReportArgumentError(c.name, c.minCount, c.types), nullptr);
        EXPECT_EQ(TakeError(), std::string("TypeError: ") + c.error);
    }
}
