#include "engine/scriptmodules/TaggedDict.h"

#include "engine/script/Module.h"

#include <cstdlib>
#include <span>
#include <utility>
#include <vector>

namespace kivo::python {

namespace {

struct Pair {
    Ref key;
    Ref value;
};
using Pairs = std::vector<Pair>;

uint32_t GetHash(PyObject *key) {
    const long hash = PyObject_Hash(key);
    if (hash == -1) RaisePending();
    return uint32_t(hash);
}

bool IsEqual(PyObject *a, PyObject *b) {
    const int result = PyObject_RichCompareBool(a, b, Py_EQ);
    Checked(result);
    return result;
}

// A key and its value. The lowest two bits of both addresses together contain a tag of four bits.
class Cell {
public:
    Cell() = default;
    Cell(PyObject *key, PyObject *value, uint32_t tag)
        : key_(reinterpret_cast<uintptr_t>(key) | (tag & 3)), value_(reinterpret_cast<uintptr_t>(value) | (tag >> 2)) {}

    bool IsEmpty() const { return !key_; }
    PyObject *Key() const { return reinterpret_cast<PyObject *>(key_ & ~uintptr_t(3)); }
    PyObject *Value() const { return reinterpret_cast<PyObject *>(value_ & ~uintptr_t(3)); }
    uint32_t Tag() const { return uint32_t((value_ & 3) << 2 | (key_ & 3)); }
    void SetTag(uint32_t tag) { *this = Cell(Key(), Value(), tag); }

private:
    uintptr_t key_ = 0;
    uintptr_t value_ = 0;
};

// The content of a dictionary at one moment. It never changes, and copies share it. So a loop over it stays valid if it
// runs script code that changes the dictionary.
//
// Fewer than 16 entries have exactly one cell each. Entries with the same home cell (hash modulo count) form a chain
// that begins there. The tag is the index of the next cell in the chain plus 1, or 0 at the end. 16 or more entries are
// in a larger table, each in the first free cell from its home on. There the tag is the low bits of the hash.
class Entries {
public:
    Entries() = default;
    explicit Entries(Pairs pairs);
    Entries(const Entries &other) : table_(other.table_) {
        if (table_) ++table_->references;
    }
    Entries &operator=(Entries other) noexcept {
        std::swap(table_, other.table_); // releases the old entries last, because that may run script code
        return *this;
    }
    ~Entries() {
        if (!table_ || --table_->references > 0 || g_interpreterEnded) return;
        for (const Cell &cell : Cells()) {
            Py_XDECREF(cell.Key());
            Py_XDECREF(cell.Value());
        }
        std::free(table_);
    }

    uint32_t Count() const { return table_ ? table_->count : 0; }
    // Some may be empty.
    std::span<const Cell> Cells() const {
        return table_ ? std::span<const Cell>(table_->Cells(), table_->capacity) : std::span<const Cell>();
    }
    // Returns a borrowed reference, or null if there is no such key.
    PyObject *Find(PyObject *key) const;

private:
    struct alignas(Cell) Table {
        uint32_t references;
        uint32_t count;
        uint32_t capacity;

        Cell *Cells() { return reinterpret_cast<Cell *>(this + 1); }
    };

    bool IsSmall() const { return table_->count < 16; }
    Cell *Home(uint32_t hash) const { return table_->Cells() + hash % table_->capacity; }
    Cell *Next(Cell *cell) const { return ++cell == table_->Cells() + table_->capacity ? table_->Cells() : cell; }
    void FillChains(const Pairs &pairs);
    void FillProbing(const Pairs &pairs);

    Table *table_ = nullptr;
};

Entries::Entries(Pairs pairs) {
    if (pairs.empty()) return;
    const size_t count = pairs.size(), capacity = count < 16 ? count : count + size_t(double(count) * 0.2);
    table_ = static_cast<Table *>(std::calloc(1, sizeof(Table) + capacity * sizeof(Cell)));
    if (!table_) throw std::bad_alloc();
    *table_ = {.references = 1, .count = uint32_t(count), .capacity = uint32_t(capacity)};
    try {
        IsSmall() ? FillChains(pairs) : FillProbing(pairs);
    } catch (...) {
        std::free(table_);
        throw;
    }
    for (Pair &pair : pairs) (void)pair.key.Release(), (void)pair.value.Release(); // now owned by the cells
}

void Entries::FillChains(const Pairs &pairs) {
    struct Homeless {
        const Pair *pair;
        uint32_t home;
    };
    std::vector<Homeless> homeless;
    Cell *const cells = table_->Cells();
    uint32_t last[16]; // last cell of the chain that begins at each cell
    for (const Pair &pair : pairs) {
        const uint32_t home = GetHash(pair.key.Get()) % table_->count;
        if (!cells[home].IsEmpty()) {
            homeless.push_back({&pair, home});
            continue;
        }
        cells[home] = Cell(pair.key.Get(), pair.value.Get(), 0);
        last[home] = home;
    }
    uint32_t free = 0;
    for (auto [pair, home] : homeless) {
        while (!cells[free].IsEmpty()) ++free;
        cells[free] = Cell(pair->key.Get(), pair->value.Get(), 0);
        cells[last[home]].SetTag(free + 1);
        last[home] = free;
    }
}

void Entries::FillProbing(const Pairs &pairs) {
    for (const Pair &pair : pairs) {
        const uint32_t hash = GetHash(pair.key.Get());
        Cell *cell = Home(hash);
        while (!cell->IsEmpty()) cell = Next(cell);
        *cell = Cell(pair.key.Get(), pair.value.Get(), hash & 15);
    }
}

PyObject *Entries::Find(PyObject *key) const {
    const uint32_t hash = GetHash(key);
    if (!table_) return nullptr;
    const Cell *cell = Home(hash);
    if (IsSmall()) {
        // If this is not the home of its own key, it belongs to another chain.
        if (Home(GetHash(cell->Key())) != cell) return nullptr;
        while (!IsEqual(cell->Key(), key)) {
            if (cell->Tag() == 0) return nullptr;
            cell = table_->Cells() + cell->Tag() - 1;
        }
        return cell->Value();
    }
    for (; !cell->IsEmpty(); cell = Next(const_cast<Cell *>(cell)))
        if (cell->Tag() == (hash & 15) && IsEqual(cell->Key(), key)) return cell->Value();
    return nullptr;
}

struct TaggedDict : AnyThread {
    void VisitScripts(Visitor &visit) {
        if (visit.IsTaking()) return void(entries = {});
        for (const Cell &cell : entries.Cells()) visit.Show(cell.Key()), visit.Show(cell.Value());
    }

    Entries entries;
};

bool isLocked = false; // applies to all dictionaries

void RequireUnlocked() {
    if (isLocked) Raise(PyExc_RuntimeError, "tagged dictionary locked as const");
}

// Raises a KeyError with the key as the only argument, even if the key is a tuple.
[[noreturn]] void RaiseKeyError(PyObject *key) {
    Ref arguments = Checked(PyTuple_Pack(1, key));
    PyErr_SetObject(PyExc_KeyError, arguments.Get());
    RaisePending();
}

// Empty if there is no such key.
Ref Find(const TaggedDict &self, PyObject *key) {
    Entries entries = self.entries;
    return Ref::Share(entries.Find(key));
}

// Copies all pairs except the one with this key, and moves its value to `removed`.
Pairs CopyWithout(const TaggedDict &self, PyObject *key, Ref &removed) {
    GetHash(key); // raises if it cannot be a key
    Entries entries = self.entries;
    Pairs pairs;
    pairs.reserve(entries.Count() + 1);
    for (const Cell &cell : entries.Cells()) {
        if (cell.IsEmpty()) continue;
        if (IsEqual(cell.Key(), key))
            removed = Ref::Share(cell.Value());
        else
            pairs.push_back({Ref::Share(cell.Key()), Ref::Share(cell.Value())});
    }
    return pairs;
}

void Set(TaggedDict &self, PyObject *key, PyObject *value) {
    Ref removed;
    Pairs pairs = CopyWithout(self, key, removed);
    pairs.push_back({Ref::Share(key), Ref::Share(value)});
    self.entries = Entries(std::move(pairs));
}

// Returns the removed value, or an empty reference.
Ref Remove(TaggedDict &self, PyObject *key) {
    Ref removed;
    Pairs pairs = CopyWithout(self, key, removed);
    if (removed) self.entries = Entries(std::move(pairs));
    return removed;
}

// Converts to an ordinary dictionary, including nested tagged dictionaries.
Ref MakePlain(const TaggedDict &self) {
    if (Py_EnterRecursiveCall(" while copying a taggeddict")) RaisePending();
    struct Leave {
        ~Leave() { Py_LeaveRecursiveCall(); }
    } leave;
    Ref plain = Checked(PyDict_New());
    Entries entries = self.entries;
    for (const Cell &cell : entries.Cells()) {
        if (cell.IsEmpty()) continue;
        const bool isNested = Py_TYPE(cell.Value()) == g_type<TaggedDict>;
        Ref value = isNested ? MakePlain(Instance<TaggedDict>::Of(cell.Value())) : Ref::Share(cell.Value());
        Checked(PyDict_SetItem(plain.Get(), cell.Key(), value.Get()));
    }
    return plain;
}

int InitDict(PyObject *self, PyObject *arguments, PyObject *keywords) {
    static char name[] = "src_dict", *names[] = {name, nullptr};
    PyObject *source = nullptr;
    if (!PyArg_ParseTupleAndKeywords(arguments, keywords, "|O", names, &source)) return -1;
    try {
        if (source && !PyDict_Check(source)) RaiseKeyError(source);
        Pairs pairs;
        PyObject *key, *value;
        for (Py_ssize_t position = 0; source && PyDict_Next(source, &position, &key, &value);)
            pairs.push_back({Ref::Share(key), Ref::Share(value)});
        Instance<TaggedDict>::Of(self).entries = Entries(std::move(pairs));
        return 0;
    } catch (...) {
        SetCaughtError();
        return -1;
    }
}

Py_ssize_t GetLength(const TaggedDict &self) { return self.entries.Count(); }
int TestItem(const TaggedDict &self, PyObject *key) { return bool(Find(self, key)); }
bool HasItem(const TaggedDict &self, PyObject *key) { return TestItem(self, key); }

Ref GetItem(PyObject *self, PyObject *key) {
    Ref value = Find(Instance<TaggedDict>::Of(self), key);
    if (!value) RaiseKeyError(key);
    return value;
}
int AssignItem(TaggedDict &self, PyObject *key, PyObject *value) {
    RequireUnlocked();
    if (value)
        Set(self, key, value);
    else if (!Remove(self, key))
        RaiseKeyError(key);
    return 0;
}

bool HasKey(const TaggedDict &self, PyObject *key) {
    char warning[] = "dict.has_key() not supported in 3.x; use the in operator";
    Checked(PyErr_WarnPy3k(warning, 1));
    return HasItem(self, key);
}

using Fallback = Opt<PyObject *>;
Ref GetFallback(Fallback fallback) { return Ref::Share(fallback.value ? fallback.value : Py_None); }

Ref GetItemOr(const TaggedDict &self, PyObject *key, Fallback fallback) {
    Ref value = Find(self, key);
    return value ? value : GetFallback(fallback);
}
Ref SetDefault(TaggedDict &self, PyObject *key, Fallback fallback) {
    Ref value = Find(self, key);
    if (value) return value;
    RequireUnlocked();
    Set(self, key, GetFallback(fallback).Get());
    return GetFallback(fallback);
}
Ref Pop(TaggedDict &self, PyObject *key, Fallback fallback) {
    RequireUnlocked();
    Ref value = Remove(self, key);
    if (!value && !fallback.value) RaiseKeyError(key);
    return value ? value : Ref::Share(fallback);
}

void Clear(TaggedDict &self) { self.entries = {}; }
Ref DeepCopy(const TaggedDict &self, PyObject *) { return MakePlain(self); }
Ref Reduce(const TaggedDict &self) {
    Ref type = Ref::Share(reinterpret_cast<PyObject *>(g_type<TaggedDict>));
    return MakeTuple(type, MakeTuple(MakePlain(self)));
}
// The size on a 32-bit system, which games expect.
int32_t GetSize(const TaggedDict &self) { return int32_t(8 * self.entries.Cells().size() + 8); }

std::string Print(PyObject *object) {
    Ref text = Checked(PyObject_Repr(object));
    return PyString_AS_STRING(text.Get());
}
std::string PrintDict(PyObject *self) {
    const int isInside = Py_ReprEnter(self);
    Checked(isInside);
    if (isInside) return "{...}";
    struct Leave {
        PyObject *self;
        ~Leave() { Py_ReprLeave(self); }
    } leave{self};
    std::string text;
    Entries entries = Instance<TaggedDict>::Of(self).entries;
    for (const Cell &cell : entries.Cells())
        if (!cell.IsEmpty()) text += (text.empty() ? "" : ", ") + Print(cell.Key()) + ": " + Print(cell.Value());
    return "{" + text + "}";
}

// The part of an entry that a list or an iterator returns.
enum class Part { Key, Value, Item };

template <Part part>
Ref Take(const Cell &cell) {
    if constexpr (part == Part::Item) return Checked(PyTuple_Pack(2, cell.Key(), cell.Value()));
    return Ref::Share(part == Part::Key ? cell.Key() : cell.Value());
}

template <Part part>
Ref MakeList(const TaggedDict &self) {
    Ref list = Checked(PyList_New(0));
    const Entries entries = self.entries; // a garbage collection in this loop may change the dictionary
    for (const Cell &cell : entries.Cells())
        if (!cell.IsEmpty()) Checked(PyList_Append(list.Get(), Take<part>(cell).Get()));
    return list;
}

template <Part part>
struct Iterator {
    void VisitScripts(Visitor &visit) { visit(dict); }

    Ref dict; // empty at the end
    int64_t used = 0;
    size_t position = 0;
    int32_t remaining = 0;
};

template <Part part>
Ref Iterate(PyObject *self) {
    const int32_t count = int32_t(Instance<TaggedDict>::Of(self).entries.Count());
    return Instance<Iterator<part>>::Make({.dict = Ref::Share(self), .used = count, .remaining = count});
}

// Returns null without an error at the end, as iterators do.
template <Part part>
PyObject *GetNext(PyObject *object) {
    auto &self = Instance<Iterator<part>>::Of(object);
    if (!self.dict) return nullptr;
    Entries entries = Instance<TaggedDict>::Of(self.dict.Get()).entries;
    const bool isOver = part != Part::Item && self.used == 0;
    if (!isOver && self.used != entries.Count()) {
        self.used = -1; // every further call fails, too
        PyErr_SetString(PyExc_RuntimeError, "dictionary changed size during iteration");
        return nullptr;
    }
    while (!isOver && self.position < entries.Cells().size()) {
        const Cell &cell = entries.Cells()[self.position++];
        if (cell.IsEmpty()) continue;
        --self.remaining;
        if (part == Part::Item) return PyTuple_Pack(2, cell.Key(), cell.Value());
        return Take<part>(cell).Release();
    }
    self.dict = {};
    return nullptr;
}

template <Part part>
int32_t GetLengthHint(const Iterator<part> &self) {
    const bool isSame = self.dict && self.used == Instance<TaggedDict>::Of(self.dict.Get()).entries.Count();
    return isSame ? self.remaining : 0;
}

template <Part part>
void FinishIterator(PyTypeObject &type) {
    type.tp_iter = PyObject_SelfIter;
    type.tp_iternext = GetNext<part>;
}
template <Part part>
void RegisterIterator(const char *name) {
    constexpr Methods<Iterator<part>> methods = {
        Method<GetLengthHint<part>, AnyThread>("__length_hint__",
                                               "Private method returning an estimate of len(list(it))."),
    };
    RegisterType<Iterator<part>>(
        {.name = name, .methods = methods, .isSubclassable = false, .finish = FinishIterator<part>});
}

void FinishDict(PyTypeObject &type) {
    static PyMappingMethods mapping = {NumberSlot<TaggedDict, GetLength>, Operator<GetItem>,
                                       NumberSlot<TaggedDict, AssignItem>};
    static PySequenceMethods sequence{};
    sequence.sq_contains = NumberSlot<TaggedDict, TestItem>;
    type.tp_as_mapping = &mapping;
    type.tp_as_sequence = &sequence;
    type.tp_iter = Slot<TaggedDict, Iterate<Part::Key>>;
}

constexpr Methods<TaggedDict> kMethods = {
    // METH_COEXIST keeps the first two in addition to the slots that do the same.
    Method<HasItem>("__contains__", "D.__contains__(k) -> True if D has a key k, else False", METH_COEXIST),
    Method<GetItem>("__getitem__", "x.__getitem__(y) <==> x[y]", METH_COEXIST),
    Method<GetSize>("__sizeof__", "D.__sizeof__() -> size of D in memory, in bytes"),
    Method<HasKey>("has_key", "D.has_key(k) -> True if D has a key k, else False"),
    Method<GetItemOr>("get", "D.get(k[,d]) -> D[k] if k in D, else d.  d defaults to None."),
    Method<SetDefault>("setdefault", "D.setdefault(k[,d]) -> D.get(k,d), also set D[k]=d if k not in D"),
    Method<Pop>("pop", "D.pop(k[,d]) -> v, remove specified key and return the corresponding value.\n"
                       "\t\tIf key is not found, d is returned if given, otherwise KeyError is raised"),
    Method<MakeList<Part::Key>>("keys", "D.keys() -> list of D's keys"),
    Method<MakeList<Part::Item>>("items", "D.items() -> list of D's (key, value) pairs, as 2-tuples"),
    Method<MakeList<Part::Value>>("values", "D.values() -> list of D's values"),
    Method<Clear>("clear", "D.clear() -> None.  Remove all items from D."),
    Method<MakePlain>("copy", "D.copy() -> a shallow copy of D"),
    Method<MakePlain>("__copy__", nullptr),
    Method<DeepCopy>("__deepcopy__", nullptr),
    Method<Reduce>("__reduce__", nullptr),
    Method<Iterate<Part::Key>>("iterkeys", "D.iterkeys() -> an iterator over the keys of D"),
    Method<Iterate<Part::Value>>("itervalues", "D.itervalues() -> an iterator over the values of D"),
    Method<Iterate<Part::Item>>("iteritems", "D.iteritems() -> an iterator over the (key, value) items of D"),
};

// Returns whether this has changed anything.
template <bool lock>
bool SetLocked(Arguments) {
    return std::exchange(isLocked, lock) != lock;
}
bool IsLocked(Arguments) { return isLocked; }

constexpr PyMethodDef kFunctions[] = {
    Function<SetLocked<true>, AnyThread>("lock_tagged_dict", "a function from C"),
    Function<SetLocked<false>, AnyThread>("unlock_tagged_dict", "a function from C"),
    Function<IsLocked, AnyThread>("is_tagged_dict_locked", "a function from C"),
};

} // namespace

void CreateTaggedDictModule() {
    RegisterIterator<Part::Key>("taggeddictionary-keyiterator");
    RegisterIterator<Part::Value>("taggeddictionary-valueiterator");
    RegisterIterator<Part::Item>("taggeddictionary-itemiterator");
    PyObject *module = CreateModule(
        {.name = "taggeddict", .doc = "Example module that creates an extension type.", .functions = kFunctions});
    AddType<TaggedDict>(module, {.name = "taggeddict.taggeddict",
                                 .doc = "TaggedDict objects",
                                 .methods = kMethods,
                                 .init = InitDict,
                                 .text = Repr<PrintDict>,
                                 .isSubclassable = false,
                                 .finish = FinishDict});
}

} // namespace kivo::python
