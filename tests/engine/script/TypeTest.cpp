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
    int count = 111;
};
struct Named {
    int GetId() const noexcept { return id; }
    int id = 7;
};
struct Thing : Tally, Named {
    void VisitScripts(Visitor &visit) { visit(data); }

    double weight = 0;
    Ref data;
};
// Longer than its base, with a script object of its own.
struct Crate : Thing {
    void VisitScripts(Visitor &visit) { Thing::VisitScripts(visit), visit(content); }

    Ref content;
};

struct Picture {
    void AddRef() { ++references; }
    void Release() { --references; }
    int GetReferences() const { return references; }
    int references = 1;
} g_picture;

} // namespace
template <>
struct kivo::python::Value<Picture> : NativeValue<Counted<Picture>> {};

namespace {

constexpr Methods<Thing> kThingMethods = {Method<&Thing::GetId>("get_id", "")};
constexpr Methods<Thing> kMoreMethods = {StaticMethod<[] { return &g_picture; }>("picture", "")};
constexpr Attributes<Thing> kThingAttributes = {
    Field<&Thing::id>("id"),
    Field<&Thing::weight>("weight"),
    Field<&Thing::data>("data"),
};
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
    AddType<Crate, Thing>(module, {.name = "things.crate", .attributes = kCrateAttributes});
    AddType<Counted<Picture>>(module, {.name = "things.picture", .attributes = kPictureAttributes});
}
const bool usesScripts = UseInterpreter(CreateThingsModule);

class Type : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_EQ(Execute("from things import *\nimport gc, weakref\nclass own(crate): pass"), "");
    }
    void TearDown() override { EXPECT_EQ(living, 0); }
};

} // namespace

TEST_F(Type, InheritedMembersReadTheirOwnBase) {
    ExpectResults({
        {"thing().get_id(), thing().id, crate(3).get_id(), own(4).id", "(7, 7, 3, 4)"},
        {"thing(), crate(), own()", "(a thing, a thing, a thing)"},
        {"thing(id=1)", "TypeError: things.thing() takes no keyword arguments"},
    });
}

TEST_F(Type, FieldsHoldDoublesAndObjects) {
    EXPECT_EQ(Execute("t = thing()\nempty = t.data\nt.weight = 0.1\nt.data = [1]"), "");
    EXPECT_EQ(Evaluate("empty, t.weight == 0.1, t.data"), "(None, True, [1])");
    EXPECT_EQ(Execute("del t"), "");
}

TEST_F(Type, WeakReferencesEndWithTheObject) {
    for (std::string type : {"thing", "crate", "own"}) {
        SCOPED_TRACE(type);
        EXPECT_EQ(Execute("t = " + type + "()\nended = []\nr = weakref.ref(t, ended.append)\nt.content = 5"), "");
        EXPECT_EQ(Evaluate("r() is t, t.content"), "(True, 5)");
        EXPECT_EQ(Execute("del t"), "");
        EXPECT_EQ(Evaluate("r(), ended == [r]"), "(None, True)");
    }
}

TEST_F(Type, CyclesAreCollected) {
    for (std::string type : {"thing", "crate", "own"})
        for (std::string attribute : {"data", "content", "in_the_dictionary"}) {
            SCOPED_TRACE(type + "." + attribute);
            EXPECT_EQ(Execute("t = " + type + "()\nt." + attribute + " = t\ngc.collect()"), "");
            EXPECT_EQ(Evaluate("t." + attribute + " is t"), "True");
            EXPECT_EQ(Execute("del t\ngc.collect()"), "");
            EXPECT_EQ(living, 0);
        }
}

// With a thread of the scripts' own: the value outlasts the object until the main thread comes by.
TEST_F(Type, ValuesEndOnTheMainThread) {
    EXPECT_EQ(Execute("class child(thing): pass\nparent, orphan = thing(), child()\nparent.data = crate()\n"
                      "orphan.data = orphan\nr = weakref.ref(orphan)"),
              "");
    PyThreadState other{};
    g_hostHooks.mainThread = &other;
    EXPECT_EQ(Execute("del parent, orphan\ngc.collect()\ndel child"), "");
    EXPECT_EQ(Evaluate("r()"), "None");
    EXPECT_EQ(living, 3);
    g_hostHooks.mainThread = nullptr;
    EndDroppedObjects();
}

TEST_F(Type, CountedObjectsAreReachedThroughTheirPointer) {
    EXPECT_EQ(Evaluate("thing.picture().references"), "2");
    EXPECT_EQ(g_picture.references, 1);
    EXPECT_EQ(Evaluate("picture().references"), "RuntimeError: This things.picture object has been released!");
}
