/*
 * Exposes a C++ class with its own Python header to scripts and checks identity, method calls,
 * attributes and ownership. The class counts its living objects, and the object type keeps a count
 * of its own, so leaks and early deletion both show up. Each test starts with two nodes, a and b,
 * that belong to the script's global dictionary alone. After the test they are deleted from the
 * script, and the counts must show that nothing is left.
 */
#include "engine/script/PyObjectPlus.h"
#include "tests/support/Script.h"

using namespace kivo::python;
using namespace kivo::tests;

namespace {

// Goes up when a Counted is created and down when it is destroyed, so it is zero when no node has
// leaked.
int living = 0;

// The Python header is not at the start of the object.
struct Counted {
    virtual ~Counted() { --living; }
    int number = ++living;
};

// The order of the base classes matters. With Counted first, the address of the Python header
// differs from that of the node, so a conversion between the two that merely reinterprets the
// pointer would fail these tests.
class Node : public Counted, public PyObjectPlus {
public:
    // With Link::Now the node counts as an instance of its type at once. Link::Later delays this,
    // and the object belongs to its C++ creator at first.
    explicit Node(Link link = Link::Now) : PyObjectPlus(&g_objectType<Node>, link) {}

    // The conversions happen before the call: Describe(5, 1.9) arrives as the text "5" and the
    // number 1, which gives "5node". Without a second argument the prefix is repeated three times.
    std::string Describe(const std::string &prefix, Opt<int, 3> times) const {
        std::string text;
        for (int i = 0; i < times; ++i) text += prefix;
        return text + name;
    }
    void Attach(const ObjectRef<Node> &other, Opt<bool, true> activate) {
        // The check comes before the child is stored, since a node that held a reference to itself
        // would keep itself alive.
        if (other.Get() == this) Raise(PyExc_ValueError, "to itself");
        child = other;
        isActive = activate;
    }
    ObjectRef<Node> GetChild() const { return child; }
    // Drops the reference to the child. The teardown relies on this to undo links between nodes.
    void Reset() { child = {}; }
    float GetSpeed() const { return speed; }
    void SetSpeed(float value) { speed = value; }
    std::string GetName() const { return name; }
    void SetName(const std::string &value) { name = value; }

    std::string name = "node";
    float speed = 1;
    bool isActive = false;
    ObjectRef<Node> child;
};

// The second argument is the signature that errors quote, so its list of types appears word for
// word in messages about a wrong number of arguments.
constexpr Methods<Node> kMethods = {
    ObjectMethod<&Node::Describe, "Describe(std::string, int)">(),
    ObjectMethod<&Node::Attach, "Attach(Node *, bool)">(),
    ObjectMethod<&Node::Reset, "Reset()">(),
};
// A read-only attribute can come from a data member, as for "active", or from a getter, as for
// "child".
constexpr Attributes<Node> kAttributes = {
    ObjectProperty<&Node::GetSpeed, &Node::SetSpeed>("speed"),
    ObjectProperty<&Node::GetName, &Node::SetName>("name", "name"),
    ObjectReadOnly<&Node::isActive>("active"),
    ObjectReadOnly<&Node::GetChild>("child"),
};

void RegisterNode() { RegisterObjectType<Node>({.name = "Node", .methods = kMethods, .attributes = kAttributes}); }
const bool usesScripts = UseInterpreter(RegisterNode);

class PyObjectPlusTest : public testing::Test {
protected:
    void SetUp() override {
        // The dictionary takes a reference of its own and the temporary gives up the first one, so
        // the dictionary is the sole owner afterwards.
        PyDict_SetItemString(Globals(), "a", ObjectRef<Node>::Take(new Node).Get());
        PyDict_SetItemString(Globals(), "b", ObjectRef<Node>::Take(new Node).Get());
    }
    void TearDown() override {
        // The links are cut before the names are deleted, so that nodes which hold each other can
        // go too.
        EXPECT_EQ(Execute("import gc\na.Reset()\nb.Reset()\ndel a, b\ngc.collect()"), "");
        EXPECT_EQ(living, 0);
        // The count stands at -1, not at 0, when no node is left.
        EXPECT_EQ(g_objectType<Node>.instanceCount, -1);
    }
};

} // namespace

TEST_F(PyObjectPlusTest, ComparesByIdentity) {
    char address[32];
    // The address is that of the Python header, which is the pointer stored in the dictionary, not
    // the start of the C++ object. The inner quotes are there because the result of repr is a
    // string and is printed as one.
    std::snprintf(address, sizeof address, "'Node at 0x%08lX'", long(PyDict_GetItemString(Globals(), "a")));
    EXPECT_EQ(Evaluate("repr(a)"), address);
    // Comparing with an unrelated value such as 5 is simply false, but ordering is an error, also
    // when sorted asks for it. The hash has to agree with equality, so a set of a, b and a has two
    // elements.
    ExpectResults({
        {"a == a, a == b, a != b, cmp(a, a), a == 5", "(True, False, True, 0, False)"},
        {"hash(a) == object.__hash__(a), len(set([a, b, a]))", "(True, 2)"},
        {"a < b", "TypeError: PyObjectPlus does not support this operation"},
        {"sorted([a, b])", "TypeError: PyObjectPlus does not support this operation"},
        {"type(a)()", "TypeError: Node() Cannot directly construct objects of this type"},
        {"a.ToString() == repr(a) == a.ToString('x')", "True"},
        {"a.ToString(1, 2)", "TypeError: ToString() expects between 0 and 1 arguments of types char "},
        {"__import__('sys').getsizeof(a) < 1000", "True"},
    });
}

TEST_F(PyObjectPlusTest, MethodsConvertTheirArguments) {
    // Later rows build on earlier ones: attaching b activates a by default, and attaching it again
    // with False turns this off. The link goes one way, so b has no child.
    ExpectResults({
        {"a.Describe('x'), a.Describe(5, 1.9)", "('xxxnode', '5node')"},
        {"a.Describe()", "TypeError: Describe() expects between 1 and 2 arguments of types std::string, int"},
        {"a.Describe('x', 'y')", "TypeError: () argument 2 optionally must be set to an int"},
        {"a.Reset(1)", "TypeError: Reset() brooks no arguments."},
        {"a.Attach(None)", "TypeError: () argument 1 must be set to a Node"},
        {"a.Attach(a)", "ValueError: to itself"},
        {"a.Attach(b), a.active, a.child is b", "(None, True, True)"},
        {"a.Attach(b, False), a.active, b.child", "(None, False, None)"},
    });
}

TEST_F(PyObjectPlusTest, Attributes) {
    EXPECT_EQ(Execute("a.speed = 2\na.name = 'first'"), "");
    EXPECT_EQ(Evaluate("a.speed, a.name"), "(2.0, 'first')");
    // The two spaces are expected: a property passes no description of the value, so the message
    // starts with an empty one.
    EXPECT_EQ(Execute("a.speed = 'fast'"), "TypeError:  must be set to a float");
    // Unicode is stored as UTF-8, in which U+00E4 is the bytes C3 A4.
    EXPECT_EQ(Execute("a.name = u'\\xe4'\nassert a.name == '\\xc3\\xa4'"), "");
    EXPECT_EQ(Execute("a.active = True"), "TypeError: Sorry, the attribute active in Node is read-only");
    EXPECT_EQ(Execute("a.other = 1"), "AttributeError: 'Node' object has no attribute 'other'");
    EXPECT_EQ(Execute("del a.speed"), "AttributeError: attributes of 'Node' objects cannot be deleted");
}

TEST_F(PyObjectPlusTest, BelongsToItsCreatorUntilScriptsGetIt) {
    EXPECT_EQ(g_objectType<Node>.instanceCount, 2);
    // No script has seen this node, so the type's count stays at 2 and the deleter destroys the
    // node at once.
    std::unique_ptr<Node, ObjectDeleter> unseen(new Node(PyObjectPlus::Link::Later));
    EXPECT_EQ(g_objectType<Node>.instanceCount, 2);
    unseen.reset();
    EXPECT_EQ(living, 2);

    std::unique_ptr<Node, ObjectDeleter> seen(new Node(PyObjectPlus::Link::Later));
    // Share hands the node to Python. From here on the creator and the script both hold it.
    PyDict_SetItemString(Globals(), "seen", seen->Share().Get());
    EXPECT_EQ(Execute("import weakref\nreference = weakref.ref(seen)"), "");
    // The creator lets go, but the script's reference keeps the node alive. It has to be the same
    // object as before, so the weak reference must still find it.
    seen.reset();
    EXPECT_EQ(Evaluate("seen.name, reference() is seen"), "('node', True)");
    // This was the last reference, so the node dies and the two from the setup remain.
    EXPECT_EQ(Execute("del seen"), "");
    EXPECT_EQ(Evaluate("reference()"), "None");
    EXPECT_EQ(living, 2);
}
