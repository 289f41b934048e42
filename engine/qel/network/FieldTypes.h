#pragma once

#include "engine/qel/network/Wire.h"
#include "engine/script/Ref.h"

#include <map>
#include <memory>
#include <vector>

namespace kivo::qel::network {

inline constexpr int kErrorLevel = 50; // of the log, for what scripts declare or send wrongly

// Turns the script values of one type of field into bytes and back. It has no state of a message. Hot.
class CBaseField {
public:
    virtual ~CBaseField() = default;
    // False, with the interpreter's error set. May run script code.
    virtual bool Encode(PyObject *value, WriteBuffer &out) const = 0;
    // Empty when the bytes are no such value; mostly without an error of the interpreter's.
    virtual python::Ref Decode(ReadBuffer &in) const = 0;
};

// A field as scripts declare it: (name, type), or with any third item for an array of that type.
struct Field {
    std::string name;
    const CBaseField &codec;
};

// All codecs by the names of their types. One that is replaced lives on for those who were declared with it.
class FieldTypes {
public:
    // With the built-in types.
    FieldTypes();

    const CBaseField *LookupFieldType(std::string_view name) const;
    const CBaseField *LookupArrayType(std::string_view elementName);
    // Of a tuple of them. Raises at the first bad one, with the name of what they belong to.
    std::vector<Field> ReadFields(PyObject *descriptors, const char *owner);
    // A type whose values are dicts with these entries. Raises, too.
    void RegisterTableType(const char *name, PyObject *entries);

private:
    using Names = std::map<std::string, const CBaseField *, std::less<>>;

    Field ReadField(PyObject *descriptor, const char *owner);
    const CBaseField *Register(Names &names, std::string_view name, std::unique_ptr<CBaseField> codec);

    std::vector<std::unique_ptr<CBaseField>> codecs_;
    Names fields_;
    Names arrays_; // by the elements' type
};

} // namespace kivo::qel::network
