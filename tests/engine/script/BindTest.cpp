/*
 * Builds a script module named values from C++ functions and two small types, then runs Python
 * expressions against it and compares the printed result or the error text. A call passes through
 * a conversion for each parameter, then the C++ function, then a conversion of what it returns.
 * The functions do little themselves, so a test row mostly shows what the conversions did. Extra
 * template arguments in the function table replace the conversion that the C++ signature would
 * give. The module is registered before the tests run, and the fixture imports its names before
 * each test.
 */
#include "engine/script/Flag.h"
#include "engine/script/Module.h"
#include "engine/script/OneOf.h"
#include "tests/support/Script.h"

using namespace kivo::python;
using namespace kivo::tests;

namespace {
struct Point {
    float x = 0, y = 0;
};
} // namespace
// The unnamed namespace is closed here because a specialization must be declared in a namespace
// that encloses its template. It also has to come before the bindings below, which would otherwise
// use Value<Point> without it.
template <>
struct kivo::python::Value<Point> : InstanceValue<Point> {};

namespace {

// Returns the converted argument unchanged, so a result shows both directions of the conversion.
// For example, Echo<uint8_t> called with 257 receives 1 and returns 1.
template <class T>
T Echo(T value) noexcept {
    return value;
}
float GetX(const Point &point) { return point.x; }
Ref Describe(int number, bool flag, const std::string &text) { return MakeTuple(number, flag, text); }
// The scale also multiplies y when y has its default. For point(1, scale=2), x becomes 1 * 2 = 2
// and y becomes 2 * 2 = 4. Without a scale the factor is 1.
void InitPoint(Point &self, float x, Opt<float, 2.0f> y, std::optional<float> scale) {
    self = {x * scale.value_or(1), y * scale.value_or(1)};
}

// Reading a later argument may delete the text of an earlier one, so the call must keep references to its texts.
std::string Join(const char *first, std::string_view second, Loose<int> between, OptText<"-"> last) {
    // The copy of second into a std::string is needed for the sum: a const char * and a
    // string_view cannot be added. It also means that second does not have to end with a null.
    return first + std::string(second) + std::to_string(int(between)) + last.value;
}
Ref JoinParsed(Arguments arguments) {
    // An optional argument that is not passed leaves its variable untouched, so the default has to
    // be set before parsing.
    const char *first, *last = "-";
    PyObject *given;
    arguments.Parse("sO|s", &first, &given, &last);
    // The object that "O" delivers is borrowed from the arguments, so the tuple gets a reference
    // of its own through Share.
    return MakeTuple(first + std::string(last), Ref::Share(given));
}
// Tries the possible types in turn. A value that fits none of them is refused before this function
// is called, so the last line can rely on a Point.
std::string GetKindName(OneOf<const char *, int, Point> given) {
    // The test is for a null pointer, not for an empty text: kind('') still returns ''.
    if (const char *text = given.As<const char *>()) return text;
    // The condition asks whether there is a number, not whether it is nonzero, so 0 gives "number
    // 0".
    if (const auto number = given.As<int>()) return "number " + std::to_string(*number);
    return "point " + std::to_string(int(given.As<Point>()->x));
}
// Has one string that scripts reach as a plain field and one that they reach through a getter and
// a setter, so that both ways of storing text are covered.
struct Label {
    std::string text, title;
    // The assignment copies the characters, so the label does not depend on the script string
    // after the call.
    void SetTitle(const char *given) { title = given; }
};

// Arguments after the function describe its parameters in order. GetX alone would need a point,
// but with Opt<Point, Point{7, 8}> it can be called without one and returns 7. Describe appears
// twice: as "describe" it takes 2.5 for its int and fills in what is left out, as "strict" it
// needs three arguments and reports one fixed text for a bad call. The text in an Arg replaces the
// error for a value of the wrong type, but not the one for a wrong number of arguments.
constexpr PyMethodDef kFunctions[] = {
    Function<Join>("join", ""),
    Function<JoinParsed>("join_parsed", ""),
    Function<[](Bytes bytes) { return bytes.value.size(); }>("count_bytes", ""),
    Function<GetKindName>("kind", ""),
    Function<GetKindName, Arg<OneOf<const char *, int, Point>, "a name!">>("named_kind", ""),
    Function<[](Arg<const char *, "a name!"> text) { return std::string(text.value); }>("name", ""),
    Function<[](const std::vector<std::string> &texts) { return texts; }>("names", ""),
    Function<Echo<uint8_t>>("u8", ""),
    Function<Echo<int16_t>>("i16", ""),
    Function<Echo<uint16_t>>("u16", ""),
    Function<Echo<uint32_t>>("u32", ""),
    Function<Echo<int64_t>>("i64", ""),
    Function<Echo<uint64_t>>("u64", ""),
    Function<Echo<std::u16string>>("wide", ""),
    Function<Echo<Ref>>("same", ""),
    Function<Echo<std::optional<float>>>("maybe", ""),
    Function<Echo<const char *>, Opt<const char *>>("text", ""),
    Function<Echo<std::vector<int>>>("ints", ""),
    Function<Echo<std::vector<std::pair<std::string, Point>>>>("named", ""),
    Function<Echo<std::array<float, 2>>>("two", ""),
    Function<Echo<const Point *>>("point_or_none", ""),
    Function<GetX, Opt<Point, Point{7, 8}>>("x_or_7", ""),
    Function<GetX, Arg<Point, "Invalid dest!">>("dest", ""),
    Function<GetX, Arg<Point, "100% wrong", &PyExc_RuntimeError>>("viewer", ""),
    Function<Describe, Loose<int>, Opt<Flag>, OptText<"none">>("describe", ""),
    Function<Describe, BadArguments<"params error">>("strict", ""),
    Function<[](Arg<Callable, "Invalid callback"> callback) { return callback.value != nullptr; }>("callback", ""),
};

void CreateValuesModule() {
    PyObject *module = CreateModule({.name = "values"});
    AddFunctions(module, kFunctions);
    // The two coordinates differ on purpose in the tests: x refuses a long, while y is read
    // through Loose<float> and takes one.
    static constexpr Attributes<Point> attributes = {Field<&Point::x>("x"), Field<&Point::y, Loose<float>>("y")};
    // The text packs both coordinates into one number, x * 10 + y. A point(1) has the default y of
    // 2 and prints as 12, which is what the expected results below contain.
    AddType<Point>(module, {.name = "values.point",
                            .attributes = attributes,
                            .init = Init<InitPoint, "x", "y", "scale">,
                            .text = Repr<[](const Point &self) { return std::to_string(int(self.x * 10 + self.y)); }>});
    static constexpr Attributes<Label> labelAttributes = {
        Field<&Label::text>("text"), Property<[](const Label &self) { return self.title; }, &Label::SetTitle>("title")};
    AddType<Label>(module, {.name = "values.label",
                            .attributes = labelAttributes,
                            .init = Init<[](Label &self, const char *text, OptText<""> title) {
                                // Both texts are copied into the label here, while the arguments
                                // still exist.
                                self = {text, title.value};
                            },
                                         "text", "title">});
}
// The initializer runs before main starts the tests, which is how the module gets registered. The
// value itself is not read in these tests.
const bool usesScripts = UseInterpreter(CreateValuesModule);

class Bind : public testing::Test {
protected:
    // An empty result from Execute means that the script raised no error. The import lets the test
    // expressions use the bare function names.
    void SetUp() override { ASSERT_EQ(Execute("from values import *"), ""); }
};

} // namespace

TEST_F(Bind, ConvertsNumbersAndStrings) {
    // The unsigned types wrap around, as in 65536 - 1 = 65535 for u16(-1), while i16 reports 40000
    // because it is above 32767. Small results come back as an int and large ones as a long with
    // an L. The character U+1F600 takes two units in UTF-16 and must come back as one character,
    // and a null within the text must not end it.
    ExpectResults({
        {"u8(257), i16(-2), u16(-1), u32(-1), u32(5)", "(1, -2, 65535, 4294967295L, 5)"},
        {"i64(-1 << 40), i64(-3), u64(-1)", "(-1099511627776L, -3, 18446744073709551615L)"},
        {"i16(40000)", "OverflowError: signed short integer is greater than maximum"},
        {"wide(u'a\\U0001F600\\0b'), wide('c'), len(wide(u'x' * 300))", "(u'a\\U0001f600\\x00b', u'c', 300)"},
        {"wide(5)", "TypeError: a unicode string is required!"},
        {"same(None), same([1])", "(None, [1])"},
    });
}

// All functions that read text must treat unicode like the same text in UTF-8. For binary data there is no conversion.
TEST_F(Bind, UnicodeIsUtf8) {
    // Both variables hold the same two characters, o as unicode and s as UTF-8, where U+00F6 is
    // the bytes C3 B6.
    ASSERT_EQ(Execute("o, s = u'J\\xf6', 'J\\xc3\\xb6'"), "");
    // Each %s stands for a text argument. The calls cover positional, optional and keyword
    // arguments, list items and alternatives of several types.
    for (const char *call : {"text(%s)", "join(%s, %s, 1, %s)", "join('a', %s, 1)", "join_parsed(%s, 1, %s)",
                             "kind(%s)", "named_kind(%s)", "name(%s)", "names([%s, 'a'])", "wide(%s)", "label(%s).text",
                             "label('a', title=%s).title", "label(title=%s, text=%s).text", "strict(1, 1, %s)"}) {
        std::string plain = call, unicode = call;
        // A position found in one string is used for both. This works because both replacements
        // are one character long, so the strings keep equal lengths.
        for (size_t at; (at = plain.find("%s")) != plain.npos;) plain.replace(at, 2, "s"), unicode.replace(at, 2, "o");
        // Two equal error messages would pass the comparison below, so this first makes sure that
        // the result contains the escaped character.
        EXPECT_THAT(Evaluate(unicode), testing::HasSubstr("\\x")) << call;
        EXPECT_EQ(Evaluate(unicode), Evaluate(plain)) << call;
    }
    // Assignments take another path than calls: text is stored by the field, title by its setter.
    EXPECT_EQ(Execute("a = label('')\na.text = a.title = o\nassert a.text == a.title == s"), "");
    // A const char * would end at the first null, so such a text is refused, whereas Bytes carries
    // a length and counts 'a\0\xff' as 3.
    ExpectResults({
        {"join_parsed(o, o)[1]", "u'J\\xf6'"}, // an argument that is read as an object is not converted
        {"text(u'a\\0b')", "TypeError: argument 1 must be string without null bytes, not str"},
        {"join('a', 'b', 1, 2)", "TypeError: argument 4 must be string, not int"},
        {"names([1])", "TypeError: a string is required!"},
        {"count_bytes('a\\0\\xff'), count_bytes(buffer('abc')), count_bytes(u'ab')", "(3, 3, 2)"},
        {"count_bytes(5)", "TypeError: argument must be string or read-only buffer, not int"},
    });
    // Unicode passes as binary data if it is plain ASCII, like u'ab' above. The second character
    // of o is not.
    EXPECT_THAT(Evaluate("count_bytes(o)"), testing::StartsWith("UnicodeEncodeError"));
}

TEST_F(Bind, AcceptsArgumentsOfSeveralTypes) {
    // The empty string and 0 are here because a careless test for truth would take them for a
    // missing value. 1 << 40 does not fit an int, so it matches no alternative and gets the same
    // error as None.
    ExpectResults({
        {"kind('a'), kind(''), kind(0), kind(5L), kind(point(3))", "('a', '', 'number 0', 'number 5', 'point 3')"},
        {"kind(None)", "TypeError: a string, an int or a values.point is required!"},
        {"kind(1 << 40)", "TypeError: a string, an int or a values.point is required!"},
        {"named_kind(1.5)", "TypeError: a name!"},
    });
}

TEST_F(Bind, SupportsOptionalArguments) {
    // Leaving an argument out and passing None are different things. x_or_7 accepts the first but
    // not the second, while point_or_none takes None as a null pointer. 2.5 loses its fraction and
    // becomes 2.
    ExpectResults({
        {"maybe(), maybe(0), text(), text('a')", "(None, 0.0, None, 'a')"},
        {"x_or_7(), x_or_7(point(1))", "(7.0, 1.0)"},
        {"x_or_7(None)", "TypeError: a values.point is required!"},
        {"point_or_none(None), point_or_none(point(1))", "(None, 12)"},
        {"point_or_none(1)", "TypeError: a values.point is required!"},
        {"describe(2.5), describe(1L, 1, 'a'), describe(1, True)[1]", "((2, False, 'none'), (1, True, 'a'), True)"},
        {"describe('a')", "TypeError: an integer is required"},
    });
}

TEST_F(Bind, ArgumentsCanHaveCustomErrors) {
    // The percent sign must come out as written, so the text cannot be used as a format. A call
    // without arguments shows the difference in scope: dest() keeps the usual message about the
    // count, strict() reports its own text. For a Callable, None is accepted and gives a null
    // value.
    ExpectResults({
        {"dest(point(3)), viewer(point(4)), strict(1, 1, 'a')", "(3.0, 4.0, (1, True, 'a'))"},
        {"dest(1)", "TypeError: Invalid dest!"},
        {"dest()", "TypeError: function takes exactly 1 argument (0 given)"},
        {"viewer(1)", "RuntimeError: 100% wrong"},
        {"strict()", "TypeError: params error"},
        {"strict(1 << 40, 1, 'a')", "TypeError: params error"},
        {"callback(len), callback(None)", "(True, False)"},
        {"callback(1)", "TypeError: Invalid callback"},
    });
}

TEST_F(Bind, ConvertsListsAndTuples) {
    // A vector is read from a list or a tuple and returned as a list, while a fixed array needs a
    // tuple of exactly its size. A string is refused although Python could iterate over it.
    ExpectResults({
        {"ints([1, 2]), ints((3,)), ints([]), two((1, 2.5))", "([1, 2], [3], [], (1.0, 2.5))"},
        {"named([('a', point(1))])", "[('a', 12)]"},
        {"ints('12')", "TypeError: a list or tuple is required!"},
        {"ints([1, 'a'])", "TypeError: an int is required!"},
        {"two([1, 2])", "TypeError: a tuple is required!"},
        {"two((1,))", "ValueError: tuple size must be 2!"},
    });
}

TEST_F(Bind, InitializersAcceptKeywords) {
    // With y=4 and x=1 the text is 1 * 10 + 4 = 14, which shows that names decide, not the order.
    // x has no default, so a call that gives only y fails.
    ExpectResults({
        {"point(1), point(1, 3), point(y=4, x=1), point(1, scale=2)", "(12, 13, 14, 24)"},
        {"point(1, z=1)", "TypeError: 'z' is an invalid keyword argument for this function"},
        {"point(1, x=1)", "TypeError: Argument given by name ('x') and position (1)"},
        {"point(y=1)", "TypeError: Required argument 'x' (pos 1) not found"},
    });
}

TEST_F(Bind, ConvertsAttributes) {
    // The long 4L is accepted here because y is a loose field. The same value is refused for x
    // below.
    EXPECT_EQ(Execute("p = point(0)\np.x = 3\np.y = 4L"), "");
    EXPECT_EQ(Evaluate("p"), "34");
    EXPECT_EQ(Execute("p.x = 4L"), "TypeError: a float or int is required!");
    EXPECT_EQ(Execute("p.y = 'a'"), "TypeError: a float is required");
    // Python deletes an attribute by calling its setter with a null value, so the setter has to
    // refuse null instead of reading it.
    EXPECT_EQ(Execute("del p.x"), "ValueError: cannot be null!");
}
