#include "engine/scriptmodules/TaggedDict.h"
#include "tests/engine/python/Host.h"

using namespace kivo::tests;

class TaggedDict : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_EQ(Execute("import copy, gc, pickle\nfrom taggeddict import *\nt = taggeddict({'a': 1})"), "");
    }
    void TearDown() override { EXPECT_EQ(Execute("unlock_tagged_dict()"), ""); }
};

TEST_F(TaggedDict, BehavesLikeADictionary) {
    ExpectResults({
        {"len(taggeddict()), taggeddict(), taggeddict().keys(), taggeddict().get(1)", "(0, {}, [], None)"},
        {"taggeddict()[1]", "KeyError: 1"},
        {"taggeddict()[1, 2]", "KeyError: (1, 2)"},
        {"taggeddict(5)", "KeyError: 5"},
        {"taggeddict(src_dict={'a': 1}), t['a'], 'a' in t, 'b' in t", "({'a': 1}, 1, True, False)"},
        {"t.has_key('a'), t.__contains__('b'), t.__getitem__('a'), t.get('b', 7)", "(True, False, 1, 7)"},
        {"t.items(), t.values(), list(t), list(t.itervalues()), list(t.iteritems())",
         "([('a', 1)], [1], ['a'], [1], [('a', 1)])"},
        {"t.setdefault('a', 5), t.setdefault('b', 6), t.setdefault('c'), len(t)", "(1, 6, None, 3)"},
        {"t.pop('b'), t.pop('b', 8), t.pop('b')", "KeyError: 'b'"},
        {"taggeddict({1: 1}) == taggeddict({1: 1}), len({t: 1, taggeddict(): 2})", "(False, 2)"},
        {"t[[]]", "TypeError: unhashable type: 'list'"},
        {"type('sub', (type(t),), {})", "TypeError: type 'taggeddict.taggeddict' is not an acceptable base type"},
    });
}

// Covers the change between the two memory layouts, and keys that collide.
TEST_F(TaggedDict, FindsAllKeysAtAnySize) {
    EXPECT_EQ(Execute("keys = [0, 15, 30, 1, 16, 31, 2, 60, 120, 'x', 'y', (1,), 1.5, 45, 75, 7, 22, 37, 52, 'z']\n"
                      "t = taggeddict()\n"
                      "def whole(present):\n"
                      "    assert len(t) == len(present)\n"
                      "    assert all(t.get(k) == (k if k in present else None) for k in keys + [200, 'w'])\n"
                      "    assert sorted(t.keys()) == sorted(present) == sorted(k for k, v in t.items())\n"
                      "for i, key in enumerate(keys):\n"
                      "    t[key] = key\n"
                      "    whole(keys[:i + 1])\n"
                      "while keys:\n"
                      "    key = keys.pop()\n"
                      "    assert t.pop(key) == key\n"
                      "    whole(keys)\n"),
              "");
}

TEST_F(TaggedDict, HasAFixedOrderAndSize) {
    EXPECT_EQ(Execute("t = taggeddict(dict.fromkeys(range(15)))\nsmall = t.__sizeof__()\nt[15] = None"), "");
    ExpectResults({
        {"small, t.__sizeof__()", "(128, 160)"},
        // The first key for a slot gets it. Keys that collide fill the free slots from the front.
        {"taggeddict({4: 4, 0: 0, 1: 1, 8: 8}).keys()", "[0, 1, 4, 8]"},
    });
    EXPECT_EQ(Execute("t = taggeddict({1: 'a'})\nt[1.0] = 'b'"), "");
    EXPECT_EQ(Evaluate("t"), "{1.0: 'b'}"); // the new key object replaces the old one
}

TEST_F(TaggedDict, RefusesChangesWhileLocked) {
    ExpectResults({
        {"is_tagged_dict_locked(), lock_tagged_dict(), lock_tagged_dict(1), is_tagged_dict_locked()",
         "(False, True, False, True)"},
        {"t.__setitem__('b', 1)", "RuntimeError: tagged dictionary locked as const"},
        {"t.__delitem__('a')", "RuntimeError: tagged dictionary locked as const"},
        {"t.pop('none', None)", "RuntimeError: tagged dictionary locked as const"},
        {"t.setdefault('b')", "RuntimeError: tagged dictionary locked as const"},
        {"t.setdefault('a'), t, t.clear(), t, taggeddict({1: 2})", "(1, {}, None, {}, {1: 2})"},
        {"unlock_tagged_dict(), unlock_tagged_dict()", "(True, False)"},
    });
}

TEST_F(TaggedDict, CopiesAndPicklesAsAPlainDictionary) {
    EXPECT_EQ(Execute("shared = []\nt = taggeddict({1: taggeddict({2: shared})})\nplain = copy.deepcopy(t)\n"
                      "loop = taggeddict()\nloop[1] = loop"),
              "");
    ExpectResults({
        {"type(plain), type(plain[1]), plain[1][2] is shared", "(<type 'dict'>, <type 'dict'>, True)"},
        {"type(copy.copy(t)), t.copy()", "(<type 'dict'>, {1: {2: []}})"},
        {"type(pickle.loads(pickle.dumps(t, 2))[1])", "<type 'dict'>"},
        {"loop", "{1: {...}}"},
        {"loop.copy()", "RuntimeError: maximum recursion depth exceeded while copying a taggeddict"},
        {"pickle.dumps(loop, 2)", "RuntimeError: maximum recursion depth exceeded while copying a taggeddict"},
    });
    EXPECT_EQ(Execute("import weakref\nclass Node(object): pass\nnode = Node()\nnode.t = taggeddict({1: node})\n"
                      "gone = weakref.ref(node)\ndel node\ngc.collect()"),
              "");
    EXPECT_EQ(Evaluate("gone()"), "None");
}

TEST_F(TaggedDict, IteratorsDetectAChangedSize) {
    EXPECT_EQ(
        Execute("t = taggeddict({1: 1, 2: 2})\ni = iter(t)\nfirst = next(i)\nhint = i.__length_hint__()\nt[3] = 3\n"
                "empty = taggeddict()\nkeys, items = empty.iterkeys(), empty.iteritems()\nempty[1] = 1"),
        "");
    ExpectResults({
        {"first, hint, i.__length_hint__()", "(2, 1, 0)"},
        {"next(i)", "RuntimeError: dictionary changed size during iteration"},
        {"next(i)", "RuntimeError: dictionary changed size during iteration"},
        {"list(keys)", "[]"},
        {"list(items)", "RuntimeError: dictionary changed size during iteration"},
    });
}

// Comparing and hashing keys and deleting values runs script code, which may change the dictionary in the meantime.
TEST_F(TaggedDict, KeysMayChangeItDuringACall) {
    EXPECT_EQ(Execute("class Key(object):\n"
                      "    def __init__(self, act): self.act = act\n"
                      "    def __hash__(self): return 1\n"
                      "    def __eq__(self, other): self.act(); return False\n"
                      "class Value(object):\n"
                      "    def __del__(self): seen.append(len(t))\n"
                      "seen = []\n"
                      "t = taggeddict({1: Value(), 17: 2, 33: 3})\n"
                      "missing = t.get(Key(lambda: t.clear()))\n"
                      "t = taggeddict(dict((1 + 16 * i, i) for i in range(20)))\n"
                      "t[Key(lambda: t.clear())] = 5\n"
                      "t.get(Key(lambda: t.setdefault(99, 1)))\n"
                      "def fail(): raise ValueError('eq')\n"
                      "before = len(t)"),
              "");
    ExpectResults({
        {"missing, seen", "(None, [0])"},
        {"t.__setitem__(Key(fail), 1)", "ValueError: eq"},
        {"t.pop(Key(fail))", "ValueError: eq"},
        {"len(t) == before", "True"},
    });
}

TEST_F(TaggedDict, SurvivesGarbageCollectionAndDeepNesting) {
    EXPECT_EQ(Execute("import weakref\nclass C: pass\n"
                      "d = taggeddict(dict.fromkeys(range(20000)))\nunlock_tagged_dict()\ngc.collect()\n"
                      "c = C(); c.me = c; w = weakref.ref(c, lambda w: d.clear()); del c\nitems = d.items()"),
              "");
    EXPECT_EQ(Evaluate("len(items), len(d)"), "(20000, 0)");
    EXPECT_EQ(Execute("for i in xrange(300000): d = taggeddict({0: d})\ndel d"), "");
}
