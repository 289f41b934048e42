/*
 * Translates between script values and the bytes of a message, one codec for each field type.
 * FieldTypes owns the codecs and finds them by the type names that scripts use in field
 * descriptors. Array and table codecs hold pointers or references to the codecs of their parts, so
 * one call to Encode or Decode can run through a whole tree of them. Both directions visit the
 * parts in declared order, and no names or types are written, so the two ends of a connection need
 * matching declarations. A failed Encode leaves a script error and perhaps some bytes in the
 * buffer, while a failed Decode returns an empty reference.
 */
#include "engine/qel/network/FieldTypes.h"

#include "engine/script/Value.h"
#include "engine/scriptmodules/MathValues.h"

namespace kivo::qel::network {

using python::Raise;
using python::Ref;

namespace {

// Replaces the current error, if there is one.
template <class... Values>
bool Refuse(const char *format, Values... values) {
    // In nested values each level replaces the error of the level below, so the script sees the
    // index or key of the outermost array or table.
    PyErr_Format(PyExc_RuntimeError, format, values...);
    return false;
}

// Truncates a value to the width of the field, without an error.
template <class T>
class CIntegerField final : public CBaseField {
    bool Encode(PyObject *value, WriteBuffer &out) const override {
        if (!PyInt_Check(value) && !PyLong_Check(value)) {
            PyErr_SetString(PyExc_TypeError, "[QEL_ERROR]:need a PyInt");
            return false;
        }
        // The mask conversion does not raise for negative or large numbers. For a uint8 field, 300
        // is sent as 300 - 256 = 44, and -1 as 255.
        out.Write<T>(T(PyInt_AsUnsignedLongLongMask(value)));
        return true;
    }
    Ref Decode(ReadBuffer &in) const override {
        const T value = in.Read<T>();
        if (!in.Ok()) return {};
        // A uint32 may not fit into a signed C long where that has 32 bits, so the wide unsigned
        // types become Python longs. The narrower ones become plain ints.
        constexpr bool isLong = std::is_unsigned_v<T> && sizeof(T) >= 4;
        return Ref::Take(isLong ? PyLong_FromUnsignedLong(uint64_t(value)) : PyInt_FromLong(long(value)));
    }
};

// Accepts ints as well as floats, but decodes to a Python float in either case. With T = float, a
// script number is rounded to single precision on the way.
template <class T>
class CRealField final : public CBaseField {
    bool Encode(PyObject *value, WriteBuffer &out) const override {
        if (!PyFloat_Check(value) && !PyInt_Check(value) && !PyLong_Check(value))
            return Refuse("[QEL_ERROR]:FloatField need int/float argument");
        const double number = PyFloat_AsDouble(value);
        // The result -1.0 is also a valid number, so the error indicator has to decide. This
        // relies on no error being pending when Encode is called.
        if (PyErr_Occurred()) return false; // an int that is too large for a float
        out.Write<T>(T(number));
        return true;
    }
    Ref Decode(ReadBuffer &in) const override {
        const T value = in.Read<T>();
        return Ref::Take(in.Ok() ? PyFloat_FromDouble(value) : nullptr);
    }
};

// Writes the length before the bytes, which is the form that ReadCounted expects. Strings and byte
// fields share it.
void WriteCounted(WriteBuffer &out, const char *bytes, size_t size) {
    out.WriteVarint(uint32_t(size));
    out.WriteBytes(bytes, size);
}

std::optional<std::string_view> ReadCounted(ReadBuffer &in) {
    const auto size = in.ReadVarint();
    // Compares the length with what is left before reading, so a wrong length makes the field
    // invalid instead of reaching past the message.
    return size && *size <= in.Remaining() ? std::optional(in.ReadText(*size)) : std::nullopt;
}

Ref MakeString(std::string_view bytes) {
    return Ref::Take(PyString_FromStringAndSize(bytes.data(), Py_ssize_t(bytes.size())));
}

// A string up to its first zero byte, which is included. Unicode is sent as UTF-8.
class CStringField final : public CBaseField {
    bool Encode(PyObject *value, WriteBuffer &out) const override {
        const python::ScriptText text(value);
        if (!text) return Refuse("[QEL_ERROR]:StringField need string argument");
        // The count includes the zero byte: "ab" is sent as 3, 'a', 'b', 0. A script string with a
        // zero byte inside is cut there.
        WriteCounted(out, text, std::strlen(text) + 1);
        return true;
    }
    Ref Decode(ReadBuffer &in) const override {
        const auto bytes = ReadCounted(in);
        // A missing zero byte and an unreadable count both end as npos, so one test rejects them.
        // Bytes between the zero and the end of the count are skipped: a count of 5 with "ab", 0,
        // "cd" gives "ab".
        const size_t end = bytes ? bytes->find('\0') : std::string_view::npos;
        return end == std::string_view::npos ? Ref() : MakeString(bytes->substr(0, end));
    }
};

// Unlike a string field, this keeps zero bytes and refuses unicode objects. When decoding, a
// length above kMaxBytesSize makes the field invalid even if the bytes are there.
class CBytesField final : public CBaseField {
    bool Encode(PyObject *value, WriteBuffer &out) const override {
        if (!PyString_Check(value)) return Refuse("[QEL_ERROR]:BytesField need string argument");
        WriteCounted(out, PyString_AS_STRING(value), size_t(PyString_GET_SIZE(value)));
        return true;
    }
    Ref Decode(ReadBuffer &in) const override {
        const auto bytes = ReadCounted(in);
        return bytes && bytes->size() <= kMaxBytesSize ? MakeString(*bytes) : Ref();
    }
};

// Without the height, it is a position on the ground: x and z.
template <bool hasHeight>
class CVectorField final : public CBaseField {
    using Vector = python::Instance<math3d::Vector3>;

    bool Encode(PyObject *value, WriteBuffer &out) const override {
        if (!Vector::Check(value))
            return Refuse(hasHeight ? "[QEL_ERROR]:Vector3Field needs a math3d.vector"
                                    : "[QEL_ERROR]:Vector2Field need vector3 argument");
        const math3d::Vector3 &vector = Vector::Of(value);
        out.Write<float>(vector.x);
        // Without the height, (1, 2, 3) is sent as 1 and 3, and arrives as (1, 0, 3).
        if (hasHeight) out.Write<float>(vector.y);
        out.Write<float>(vector.z);
        return true;
    }
    Ref Decode(ReadBuffer &in) const override {
        // The braces matter: they guarantee that the reads happen from left to right. As arguments
        // in parentheses, they could happen in another order and swap the coordinates.
        const math3d::Vector3 vector{in.Read<float>(), hasHeight ? in.Read<float>() : 0, in.Read<float>()};
        return in.Ok() ? Vector::Make(vector) : Ref();
    }
};

class CArrayField final : public CBaseField {
public:
    explicit CArrayField(const CBaseField &element) : element_(element) {}

private:
    bool Encode(PyObject *value, WriteBuffer &out) const override {
        // An object that is no sequence and one whose length raises both give -1 and are refused.
        // A string passes as a sequence of its characters.
        const Py_ssize_t count = PySequence_Check(value) ? PySequence_Size(value) : -1;
        if (count < 0 || count > INT32_MAX) return Refuse("[QEL_ERROR]:ArrayField need sequence argument");
        out.WriteVarint(uint32_t(count));
        // Stops when the body is too large, because that will be refused, and the sequence may claim any length.
        for (int i = 0; i < count && out.Size() <= kMaxSentBodySize; ++i) {
            // Encoding an item may run script code that shortens the sequence. The fetch then
            // fails and the array is refused. The reference keeps the item alive meanwhile.
            const Ref item = Ref::Take(PySequence_GetItem(value, i));
            if (!item || !element_.Encode(item.Get(), out))
                return Refuse("[QEL_ERROR]:ArrayField item malformed, index=%d", i);
        }
        return true;
    }
    // Does not allocate the list in advance, because the count in the message may be wrong.
    Ref Decode(ReadBuffer &in) const override {
        const auto count = in.ReadVarint();
        if (!count) Refuse("[QEL_ERROR]:read array header size error");
        Ref list = Ref::Take(count ? PyList_New(0) : nullptr);
        for (uint32_t i = 0; list && i < *count; ++i) {
            const size_t before = in.Remaining();
            const Ref item = element_.Decode(in);
            // Items that take up bytes end with the message, but a table without entries takes
            // none, and a huge count of those would go on building dicts. The allowance for such
            // items is shared by the whole buffer: with 2 left, two pass and the third makes the
            // array invalid.
            if (!item || (in.Remaining() == before && in.emptyItemsLeft-- == 0)) return {};
            if (PyList_Append(list.Get(), item.Get()) != 0) return {};
        }
        return list;
    }

    // Stays valid because FieldTypes keeps codecs even after their names have been given to
    // others.
    const CBaseField &element_;
};

// Limits the recursion: tables may contain tables, as deep as scripts declare them.
class Nesting {
public:
    // At the interpreter's recursion limit the call fails and sets the error itself, so Encode and
    // Decode just have to stop.
    Nesting() : isAllowed_(!Py_EnterRecursiveCall(const_cast<char *>(" in a table field"))) {}
    ~Nesting() {
        // A refused entry must not be left, or the interpreter's depth count would become too low.
        if (isAllowed_) Py_LeaveRecursiveCall();
    }
    explicit operator bool() const { return isAllowed_; }

private:
    bool isAllowed_;
};

// Keys that come from JSON are unicode objects. They only match strings if they are ASCII, so search for both.
Ref FindItem(PyObject *dictionary, PyObject *key) {
    // The dictionary lends its item. A reference of our own is needed because encoding the item
    // may run script code that changes the dictionary.
    if (PyObject *item = PyDict_GetItem(dictionary, key)) return Ref::Share(item);
    const Ref text = python::ToUnicode(key);
    // A key that cannot be converted counts as not found, and must not leave an error behind.
    if (!text) PyErr_Clear();
    return Ref::Share(text ? PyDict_GetItem(dictionary, text.Get()) : nullptr);
}

// Writes the values of a dict in the order of the entries, without the keys. Additional keys in
// the dict are ignored, but a missing one is refused.
class CTableField final : public CBaseField {
public:
    struct Entry {
        Ref key;
        const CBaseField *codec;
    };
    explicit CTableField(std::vector<Entry> entries) : entries_(std::move(entries)) {}

private:
    bool Encode(PyObject *value, WriteBuffer &out) const override {
        if (!PyDict_Check(value)) return Refuse("[QEL_ERROR]:TableField need mapping object argument");
        const Nesting nesting;
        for (int i = 0; nesting && size_t(i) < entries_.size(); ++i) {
            const auto &[key, codec] = entries_[size_t(i)];
            const Ref item = FindItem(value, key.Get());
            if (!item || !codec->Encode(item.Get(), out))
                return Refuse("[QEL_ERROR]:TableField key malformed,index=%d, key=%s", i,
                              PyString_AS_STRING(key.Get()));
        }
        // If the recursion limit stopped the loop before its first entry, this passes on the
        // interpreter's own error.
        return bool(nesting);
    }
    Ref Decode(ReadBuffer &in) const override {
        const Nesting nesting;
        Ref table = Ref::Take(nesting ? PyDict_New() : nullptr);
        if (!table) return {};
        for (const auto &[key, codec] : entries_) {
            const Ref item = codec->Decode(in);
            if (!item || PyDict_SetItem(table.Get(), key.Get(), item.Get()) != 0) return {};
        }
        return table;
    }

    std::vector<Entry> entries_;
};

template <class Codec>
std::unique_ptr<CBaseField> Make() {
    return std::make_unique<Codec>();
}

// Holds functions instead of codecs, because each FieldTypes owns its own set.
constexpr std::pair<std::string_view, std::unique_ptr<CBaseField> (*)()> kBuiltInTypes[] = {
    {"int8", Make<CIntegerField<int8_t>>},
    {"int16", Make<CIntegerField<int16_t>>},
    {"int32", Make<CIntegerField<int32_t>>},
    {"uint8", Make<CIntegerField<uint8_t>>},
    {"uint16", Make<CIntegerField<uint16_t>>},
    {"uint32", Make<CIntegerField<uint32_t>>},
    {"uint64", Make<CIntegerField<uint64_t>>},
    {"float", Make<CRealField<float>>},
    {"double", Make<CRealField<double>>},
    {"string", Make<CStringField>},
    {"bytes", Make<CBytesField>},
    {"vector3", Make<CVectorField<true>>},
    {"vector2", Make<CVectorField<false>>},
};

} // namespace

FieldTypes::FieldTypes() {
    for (const auto &[name, make] : kBuiltInTypes) Register(fields_, name, make());
}

const CBaseField *FieldTypes::Register(Names &names, std::string_view name, std::unique_ptr<CBaseField> codec) {
    // A new codec takes over the name, but the old one stays in codecs_, where fields, arrays and
    // tables still point to it. Growth of the vector moves the pointers and not the codecs, so
    // their addresses last.
    return names[std::string(name)] = codecs_.emplace_back(std::move(codec)).get();
}

const CBaseField *FieldTypes::LookupFieldType(std::string_view name) const {
    const auto found = fields_.find(name);
    return found == fields_.end() ? nullptr : found->second;
}

const CBaseField *FieldTypes::LookupArrayType(std::string_view elementName) {
    if (const auto found = arrays_.find(elementName); found != arrays_.end()) return found->second;
    const CBaseField *element = LookupFieldType(elementName);
    // The element is looked up among the plain types, so an array cannot directly contain arrays.
    // It can contain tables that have array fields.
    return element ? Register(arrays_, elementName, std::make_unique<CArrayField>(*element)) : nullptr;
}

Field FieldTypes::ReadField(PyObject *descriptor, const char *owner) {
    if (!PyTuple_Check(descriptor)) Raise(PyExc_TypeError, "[QEL_ERROR]:field not tuple, proto=%s", owner);
    // The item macros below do not check the range, so the length has to be tested first.
    if (PyTuple_GET_SIZE(descriptor) < 2) Raise(PyExc_TypeError, "[QEL_ERROR]:field desc wrong, proto=%s", owner);
    const python::ScriptText name(PyTuple_GET_ITEM(descriptor, 0)), type(PyTuple_GET_ITEM(descriptor, 1));
    if (!name || !type) Raise(PyExc_TypeError, "[QEL_ERROR]:field or name not string, proto=%s", owner);
    // ("hp", "int32") gives the integer codec, and ("hp", "int32", 0) an array of integers. The
    // value of the third item is not looked at.
    const CBaseField *codec = PyTuple_GET_SIZE(descriptor) > 2 ? LookupArrayType(type) : LookupFieldType(type);
    if (!codec) Raise(PyExc_TypeError, "[QEL_ERROR]:unknown protocol field, proto=%s, field=%s", owner, type.Get());
    return {name.Get(), *codec};
}

// `descriptors` must already be known to be a tuple, since the macros used here do not check its
// type.
std::vector<Field> FieldTypes::ReadFields(PyObject *descriptors, const char *owner) {
    std::vector<Field> fields;
    for (Py_ssize_t i = 0; i < PyTuple_GET_SIZE(descriptors); ++i)
        fields.push_back(ReadField(PyTuple_GET_ITEM(descriptors, i), owner));
    return fields;
}

void FieldTypes::RegisterTableType(const char *name, PyObject *entries) {
    std::vector<CTableField::Entry> known;
    // The entries are resolved before the new name is registered. A table that names itself
    // therefore gets the earlier type of that name, or raises if there is none, and cannot become
    // endless.
    for (const Field &field : ReadFields(entries, name))
        known.push_back({python::Checked(PyString_InternFromString(field.name.c_str())), &field.codec});
    Register(fields_, name, std::make_unique<CTableField>(std::move(known)));
}

} // namespace kivo::qel::network
