/*
 * Binds C++ classes as Python types and checks inheritance, fields, weak references, garbage
 * collection, threads and copying. A counter in a base class shows whether the C++ values die when
 * their script objects do, and the fixture expects it to be zero after each test. For the thread
 * tests the main thread is replaced by a dummy, so the test's own thread counts as another one.
 * Values dropped in that state wait until EndDroppedObjects is called, after the real state is
 * restored.
 */
#include "engine/script/Counted.h"
#include "engine/script/Host.h"
#include "engine/script/Module.h"
#include "tests/support/Script.h"

using namespace kivo::python;
using namespace kivo::tests;

namespace {

int living = 0;

struct Tally {
    Tally() { ++living; }
    ~Tally() { --living; }
    // Gives Tally a size, so that the second base class of Thing does not start at the same
    // address as the Thing itself.
    int count = 111;
};
struct Named {
    int GetId() const noexcept { return id; }
    int id = 7;
};
// GetId and id come from the second base class, so reaching them from a Thing needs an adjusted
// pointer. Without the adjustment a script would read the value of count.
struct Thing : Tally, Named {
    // Shows the garbage collector which script object the value holds. A cycle through data could
    // not be collected without this.
    void VisitScripts(Visitor &visit) { visit(data); }

    double weight = 0;
    Ref data;
};
// Larger than its base class, with its own script object.
struct Crate : Thing {
    // The base class has to be visited too, or cycles through data would go unnoticed in a crate.
    void VisitScripts(Visitor &visit) { Thing::VisitScripts(visit), visit(content); }

    Ref content;
};

// The base class AnyThread lifts the limit to the main thread for this type, as the thread test
// shows.
struct Note : AnyThread {
    std::string GetText() const { return text; }

    std::string text = "a";
};

struct Weight {
    double kilos = 0;
};
// Serves both as the initializer and as the function that restores a copy from its parts, so both
// accept the same values.
void SetWeight(Weight &self, double kilos) { self.kilos = kilos; }

// Counts its references but does not delete itself, because the one object is a global variable.
// The count starts at 1 for that variable.
struct Picture {
    void AddRef() { ++references; }
    void Release() { --references; }
    int GetReferences() const { return references; }
    int references = 1;
} g_picture;

} // namespace
// Scripts hold a Picture through a counted pointer instead of a copy. This has to be declared
// before the table below binds a function that returns one.
template <>
struct kivo::python::Value<Picture> : NativeValue<Counted<Picture>> {};

namespace {

// The member pointer has the type of Named, where GetId is declared, although it is written with
// Thing. The table's type tells the binding which class the script object holds.
constexpr Methods<Thing> kThingMethods = {Method<&Thing::GetId>("get_id", "")};
// A second table for the same type, joined with the first when the type is added. The AnyThread
// argument frees a single function from the main thread, while picture stays bound to it.
constexpr Methods<Thing> kMoreMethods = {StaticMethod<[] { return &g_picture; }>("picture", ""),
                                         StaticMethod<[] { return 9; }, AnyThread>("everywhere", "")};
constexpr Attributes<Thing> kThingAttributes = {
    Field<&Thing::id>("id"),
    Field<&Thing::weight>("weight"),
    Field<&Thing::data>("data"),
};
constexpr Methods<Note> kNoteMethods = {Method<&Note::GetText>("get_text", "")};
constexpr Attributes<Note> kNoteAttributes = {Field<&Note::text>("text")};
constexpr Attributes<Crate> kCrateAttributes = {Field<&Crate::content>("content")};
constexpr Attributes<Counted<Picture>> kPictureAttributes = {ReadOnly<&Picture::GetReferences>("references")};

void CreateThingsModule() {
    PyObject *module = CreateModule({.name = "things"});
    AddType<Thing>(module, {.name = "things.thing",
                            .methods = {kThingMethods, kMoreMethods},
                            .attributes = kThingAttributes,
                            .init = Init<[](Thing &self, Opt<int, 7> id) { self.id = id; }>,
                            .text = "a thing",
                            .hasWeakReferences = true,
                            .hasDictionary = true});
    // The base type must already exist, so this follows the call for Thing. A crate has no
    // initializer here and uses the inherited one: crate(3) gets the id 3.
    AddType<Crate, Thing>(module, {.name = "things.crate", .attributes = kCrateAttributes});
    AddType<Note>(module, {.name = "things.note", .methods = kNoteMethods, .attributes = kNoteAttributes});
    // The parts are what a copy consists of: the first function returns them as a tuple, and the
    // second sets them in a new value.
    AddType<Weight>(module, {.name = "things.weight",
                             .init = Init<SetWeight>,
                             .text = Repr<[](const Weight &self) { return std::to_string(self.kilos); }>,
                             .parts = Parts<[](const Weight &self) { return MakeTuple(self.kilos); }, SetWeight>});
    AddType<Counted<Picture>>(module, {.name = "things.picture", .attributes = kPictureAttributes});
}
const bool usesScripts = UseInterpreter(CreateThingsModule);

class Type : public testing::Test {
protected:
    void SetUp() override {
        // The script class own adds a third level, a Python class derived from a bound type, which
        // many of the tests repeat their checks for.
        ASSERT_EQ(Execute("from things import *\nimport gc, weakref\nclass own(crate): pass"), "");
    }
    // Each test has to delete the variables that hold its things, or this fails.
    void TearDown() override { EXPECT_EQ(living, 0); }
};

} // namespace

TEST_F(Type, InheritedMembersUseTheirBaseClass) {
    // The default id of 7 is also what the initializer sets when it gets no argument. The text "a
    // thing" is inherited as well, even by the script class.
    ExpectResults({
        {"thing().get_id(), thing().id, crate(3).get_id(), own(4).id", "(7, 7, 3, 4)"},
        {"thing(), crate(), own()", "(a thing, a thing, a thing)"},
        {"thing(id=1)", "TypeError: things.thing() takes no keyword arguments"},
    });
}

TEST_F(Type, FieldsContainDoublesAndObjects) {
    EXPECT_EQ(Execute("t = thing()\nempty = t.data\nt.weight = 0.1\nt.data = [1]"), "");
    EXPECT_EQ(Evaluate("empty, t.weight == 0.1, t.data"), "(None, True, [1])");
    EXPECT_EQ(Execute("del t"), "");
}

TEST_F(Type, WeakReferencesEndWithTheObject) {
    for (std::string type : {"thing", "crate", "own"}) {
        SCOPED_TRACE(type);
        // On a crate, content is a field. A thing has no such field, so the value goes into its
        // dictionary, and both must work with weak references.
        EXPECT_EQ(Execute("t = " + type + "()\nended = []\nr = weakref.ref(t, ended.append)\nt.content = 5"), "");
        EXPECT_EQ(Evaluate("r() is t, t.content"), "(True, 5)");
        EXPECT_EQ(Execute("del t"), "");
        // The callback receives the weak reference itself, so the list shows that it was called
        // exactly once.
        EXPECT_EQ(Evaluate("r(), ended == [r]"), "(None, True)");
    }
}

TEST_F(Type, CyclesAreCollected) {
    for (std::string type : {"thing", "crate", "own"})
        for (std::string attribute : {"data", "content", "in_the_dictionary"}) {
            SCOPED_TRACE(type + "." + attribute);
            // The object refers to itself, but t still holds it, so this first collection must
            // leave it alone.
            EXPECT_EQ(Execute("t = " + type + "()\nt." + attribute + " = t\ngc.collect()"), "");
            EXPECT_EQ(Evaluate("t." + attribute + " is t"), "True");
            // Without t the cycle is the last thing that holds the object. Its reference count
            // cannot reach zero by itself, so the collector has to find it.
            EXPECT_EQ(Execute("del t\ngc.collect()"), "");
            EXPECT_EQ(living, 0);
        }
}

// A script thread drops the object. The value must live on until the main thread can delete it.
TEST_F(Type, ValuesAreDeletedOnTheMainThread) {
    // The parent dies as soon as its name is deleted and takes a crate with it. The orphan holds
    // itself and needs the collector, so both ways of dying are covered.
    EXPECT_EQ(Execute("class child(thing): pass\nparent, orphan = thing(), child()\nparent.data = crate()\n"
                      "orphan.data = orphan\nr = weakref.ref(orphan)"),
              "");
    PyThreadState other{};
    // The test stays on its own thread, but the hook now names another one as the main thread.
    g_hostHooks.mainThread = &other;
    EXPECT_EQ(Execute("del parent, orphan\ngc.collect()\ndel child"), "");
    EXPECT_EQ(Evaluate("r()"), "None");
    // The script objects are gone, but three values remain: the parent's, its crate's and the
    // orphan's.
    EXPECT_EQ(living, 3);
    g_hostHooks.mainThread = nullptr;
    // Works through the waiting values once this thread is the main thread again. The teardown
    // then expects none to be left.
    EndDroppedObjects();
}

TEST_F(Type, OnlyTheMainThreadCanUseEngineObjects) {
    EXPECT_EQ(Execute("t, n = thing(5), note()"), "");
    PyThreadState other{};
    g_hostHooks.mainThread = &other;
    constexpr char refusal[] = "RuntimeError: only the main thread may do this: use game3d.delay_exec(0, function) "
                               "to call a function there";
    // Creating a thing, calling its methods and changing its fields are refused, while reading
    // fields and printing still work. A note allows all of it, and so does the static method
    // marked for any thread.
    ExpectResults({
        {"t.get_id()", refusal},
        {"thing()", refusal},
        {"thing.picture()", refusal},
        {"setattr(t, 'weight', 1)", refusal},
        {"t.weight, t.id, t, thing.everywhere()", "(0.0, 5, a thing, 9)"},
        {"note().get_text(), setattr(n, 'text', 'b'), n.text", "('a', None, 'b')"},
    });
    g_hostHooks.mainThread = nullptr;
    EXPECT_EQ(Execute("del t, n"), "");
    EndDroppedObjects();
}

TEST_F(Type, CountedObjectsAreAccessedThroughTheirPointer) {
    // The global variable holds one reference and the temporary script object the second. It is
    // gone after the expression, so the next line sees 1 again.
    EXPECT_EQ(Evaluate("thing.picture().references"), "2");
    EXPECT_EQ(g_picture.references, 1);
    // A picture created by the script has no object behind its pointer, and reading it must raise
    // an error instead of following null.
    EXPECT_EQ(Evaluate("picture().references"), "RuntimeError: This things.picture object has been released!");
}

// Adds script classes and eight ways to copy: two functions of copy, and two pickle modules with
// three protocols each. The function copies applies all of them and collects the results in a set,
// so a single element means that they agree.
class Copying : public Type {
    void SetUp() override {
        Type::SetUp();
        // The default arguments fix module and protocol for each lambda. Without them, all would
        // use the last values of the loop. The base class must run first because it imports the
        // types that these classes extend.
        ASSERT_EQ(Execute(R"(
import copy, cPickle, pickle
ways = [copy.copy, copy.deepcopy] + [lambda it, module=module, protocol=protocol:
    module.loads(module.dumps(it, protocol)) for module in (pickle, cPickle) for protocol in 0, 1, 2]
def copies(thing, tell): return set(tell(way(thing)) for way in ways)

class load(weight):
    __slots__ = "place", "__dict__"
    def __init__(self, place):
        weight.__init__(self, 3)
        self.place = place
        self.name = "n"

class told(weight):
    def __getstate__(self): return "state"
    def __setstate__(self, state): self.state = state

class named(crate):
    def __getstate__(self): return self.name
    def __setstate__(self, name): self.name = name

class numbered(crate):
    def __reduce__(self): return numbered, (self.id,)
)"),
                  "");
    }
};

TEST_F(Copying, CopiesValuesCompletely) {
    // A weight prints six decimals, so 0.1 appears as 0.100000. The class load has a slot and a
    // dictionary besides its native value, and a copy must keep all three. The last rows call the
    // function that rebuilds a copy directly, with arguments that a damaged pickle might hold.
    ExpectResults({
        {"copies(weight(0.1), lambda it: (type(it), str(it)))", "set([(<type 'things.weight'>, '0.100000')])"},
        {"copies([weight(2)], str)", "set(['[2.000000]'])"},
        {"copies(load('here'), lambda it: (type(it), str(it), it.place, it.name))",
         "set([(<class '__main__.load'>, '3.000000', 'here', 'n')])"},
        {"copies(told(4), lambda it: (str(it), it.state))", "set([('4.000000', 'state')])"},
        {"weight(1).__reduce_ex__(2)[0](int, ())", "TypeError: a type of values and a tuple are required!"},
        {"weight(1).__reduce_ex__(2)[0](weight, ('heavy',))", "TypeError: a float is required"},
    });
}

// A copy without a native object would only fail later, in another place.
TEST_F(Copying, RefusesOtherTypesWithoutTheirOwnRules) {
    // The class own inherits no parts from crate and defines no rules for copying, so each of
    // these ways must refuse it at the start.
    for (const char *way : {"copy.copy", "copy.deepcopy", "pickle.dumps", "cPickle.dumps"})
        EXPECT_EQ(Evaluate(std::string(way) + "(own())"), "TypeError: own objects cannot be copied or pickled") << way;
    EXPECT_EQ(Execute("n = named()\nn.name = 'n'"), "");
    // Rules written in the script are enough to allow copying: named gives its own state, and
    // numbered says how to create it again.
    ExpectResults({
        {"copy.copy(picture())", "TypeError: things.picture objects cannot be copied or pickled"},
        {"copies(n, lambda it: it.name), copies(numbered(5), lambda it: it.id)", "(set(['n']), set([5]))"},
    });
    // The variable would keep its crate alive, and the teardown would count it.
    EXPECT_EQ(Execute("del n"), "");
}
