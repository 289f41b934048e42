#include "engine/script/WeakWrapper.h"

#include "engine/script/Module.h"
#include "tests/support/Script.h"

using namespace kivo::python;
using namespace kivo::tests;

namespace {

struct Node {
    int height = 3;
};
struct Body {
    virtual ~Body() { delete rider; }
    void SetMass(int value) { mass = value; }
    int mass = 1;
    Node *node = nullptr;
    Body *rider = nullptr; // deleted with this object
    ScriptLink link;
};
struct Glow {
    virtual ~Glow() = default;
    int color = 5;
};
// The Body base class is not at the start of the object.
struct Lamp;
Lamp *g_lamp = nullptr;
struct Lamp final : Glow, Body {
    Lamp() { g_lamp = this; }
    ~Lamp() override {
        if (g_lamp == this) g_lamp = nullptr;
    }
    int Mix(const Lamp &other, int more) const { return color + other.color + more; }
};

int detachCount = 0;

struct BodyWrapper : WeakWrapper<Body> {
    ~BodyWrapper() override { End(); }
    void End() override { delete Detach(); }
    void VisitScripts(Visitor &visit) override {
        visit(callback);
        if (Get() && Get()->rider) Get()->rider->link.ShowRetained(visit);
    }
    void RaiseDestroyed(Use use) const { Raise(PyExc_RuntimeError, "dead body %d", int(use)); }
    Node &Reach(View<Node>, Use) const {
        if (!Get()->node) Raise(PyExc_RuntimeError, "no node");
        return *Get()->node;
    }

    Ref callback;
};
struct LampWrapper : WeakWrapper<Lamp, BodyWrapper> {
    void RaiseDestroyed(Use use) const { Raise(PyExc_ValueError, "dead lamp %d", int(use)); }
    static Ref Wrap(Lamp &lamp) { return FindOrWrap<LampWrapper>(lamp, lamp.link); }
    void OnDetach() override { ++detachCount; }
};

} // namespace
template <>
struct kivo::python::Value<Lamp> : NativeValue<LampWrapper> {};

namespace {

void ParseMass(Self<BodyWrapper> self, Arguments arguments) {
    int mass;
    arguments.Parse("i", &mass);
    self->SetMass(mass);
}
void CreateLamp(LampWrapper &self) {
    Lamp &lamp = *new Lamp;
    self.Attach(lamp, &lamp.link);
}

constexpr Methods<BodyWrapper> kBodyMethods = {
    Method<&Body::SetMass>("set_mass", ""),
    Method<ParseMass>("parse_mass", ""),
    Method<[](Body &self) { delete &self; }>("destroy", ""),
};
constexpr Attributes<BodyWrapper> kBodyAttributes = {
    Property<&Body::mass, &Body::SetMass, Loose<int>>("mass"),
    ReadOnly<&Node::height>("height"),
    Field<&BodyWrapper::callback>("callback"),
    ReadOnly<&Wrapper::IsAlive>("valid"),
};
constexpr Methods<LampWrapper> kLampMethods = {
    Method<&Lamp::Mix>("mix", ""),
    StaticMethod<[] { return g_lamp; }>("last", ""),
};
constexpr Attributes<LampWrapper> kLampAttributes = {ReadOnly<&Lamp::color>("color")};

void CreateLampsModule() {
    RegisterType<BodyWrapper>(
        {.name = "lamps.body", .methods = kBodyMethods, .attributes = kBodyAttributes, .hasWeakReferences = true});
    AddType<LampWrapper, BodyWrapper>(
        CreateModule({.name = "lamps"}),
        {.name = "lamps.lamp", .methods = kLampMethods, .attributes = kLampAttributes, .init = Init<CreateLamp>});
}
const bool usesScripts = UseInterpreter(CreateLampsModule);

class WeakWrapperTest : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_EQ(Execute("from lamps import lamp\nimport weakref\n"
                          "class Killer(object):\n"
                          "    def __int__(self): a.destroy(); return 9\n"
                          "b = lamp()\na = lamp()"),
                  "");
        detachCount = 0;
    }
    void TearDown() override {
        EXPECT_EQ(Execute("a = b = None"), "");
        EXPECT_EQ(g_lamp, nullptr);
    }
};

} // namespace

TEST_F(WeakWrapperTest, EachTypeHasItsOwnErrorForDestroyedObjects) {
    ExpectResults({
        {"a.set_mass(4), a.mass, a.color, a.mix(b, 1), a.valid", "(None, 4, 5, 11, True)"},
        {"a.height", "RuntimeError: no node"},
        {"a.mix(None, 1)", "TypeError: a lamps.lamp is required!"},
    });
    Node node;
    g_lamp->node = &node;
    EXPECT_EQ(Evaluate("a.height"), "3");

    delete g_lamp;
    EXPECT_EQ(detachCount, 1);
    ExpectResults({
        {"a.valid, lamp.last()", "(False, None)"},
        {"a.set_mass('comes second')", "RuntimeError: dead body 0"},
        {"a.parse_mass('comes second')", "RuntimeError: dead body 0"},
        {"a.height", "RuntimeError: dead body 1"},
        {"setattr(a, 'mass', 'comes second')", "RuntimeError: dead body 2"},
        {"a.color", "ValueError: dead lamp 1"},
        {"b.mix(a, 1)", "ValueError: dead lamp 3"},
    });
}

TEST_F(WeakWrapperTest, ArgumentsMayDestroyTheObject) {
    constexpr ScriptCase cases[] = {
        {"a.set_mass(Killer())", "RuntimeError: dead body 0"},
        {"a.parse_mass(Killer())", "RuntimeError: dead body 0"},
        {"a.mass = Killer()", "RuntimeError: dead body 2"},
        {"b.mix(a, Killer())", "ValueError: dead lamp 3"},
    };
    for (auto [statement, error] : cases)
        EXPECT_EQ(Execute(std::string("a = lamp()\n") + statement), error) << statement;
}

TEST_F(WeakWrapperTest, ARetainedWrapperOutlivesItsScriptReferences) {
    g_lamp->link.SetRetained(true);
    g_lamp->link.SetRetained(true);
    EXPECT_EQ(Execute("r = weakref.ref(a)\ndel a"), "");
    EXPECT_EQ(Evaluate("lamp.last() is r()"), "True");

    // The object outlives its wrapper. Then it gets a new wrapper, which is retained from the start.
    g_lamp->link.SetRetained(false);
    EXPECT_EQ(Evaluate("r()"), "None");
    ASSERT_NE(g_lamp, nullptr);
    g_lamp->link.SetRetained(true);
    EXPECT_EQ(Execute("r = weakref.ref(lamp.last())"), "");
    EXPECT_EQ(Evaluate("r().valid"), "True");
    delete g_lamp;
    EXPECT_EQ(Evaluate("r()"), "None");
}

TEST_F(WeakWrapperTest, AReleasedWrapperOwnsItsObjectAgain) {
    g_lamp->link.SetRetained(true);
    g_lamp->link.SetRetained(false);
    EXPECT_EQ(Evaluate("a.valid"), "True");
}

TEST_F(WeakWrapperTest, AWrapperThatIsBeingDeletedIsNotReused) {
    EXPECT_EQ(Execute("found = []\nold = id(a)\nr = weakref.ref(a, lambda r: found.append(lamp.last()))\n"
                      "del a\na = found.pop()"),
              "");
    EXPECT_EQ(Evaluate("id(a) != old, a.valid, a.color"), "(True, True, 5)");
}

TEST_F(WeakWrapperTest, RetainedObjectsEndWithTheirOwner) {
    EXPECT_EQ(Execute("class Level(object): pass\nlevel = Level()\nlevel.car = lamp()"), "");
    Lamp &car = *g_lamp;
    EXPECT_EQ(Execute("level.car.callback = level\nrider = lamp()\nrider.callback = level\nr = weakref.ref(level)"),
              "");
    car.rider = g_lamp;
    g_lamp->link.SetRetained(true);
    EXPECT_EQ(Execute("import gc\ndel level\ngc.collect()"), "");
    EXPECT_EQ(Evaluate("r() is rider.callback, r().car.valid"), "(True, True)");
    EXPECT_EQ(Execute("del rider\ngc.collect()"), "");
    EXPECT_EQ(Evaluate("r()"), "None");
}
