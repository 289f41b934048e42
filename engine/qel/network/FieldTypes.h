#pragma once

#include "engine/qel/network/Wire.h"
#include "engine/script/Ref.h"

#include <map>
#include <memory>
#include <vector>

namespace kivo::qel::network {

inline constexpr int kErrorLevel = 50; // log level for mistakes in what scripts declare or send

// Converts the script values of one field type to bytes and back. Has no state for a message. Hot path.
class CBaseField {
public:
    virtual ~CBaseField() = default;
    // False with the interpreter's error set. May run script code.
    virtual bool Encode(PyObject *value, WriteBuffer &out) const = 0;
    // Empty if the bytes are not a valid value. Usually does not set the interpreter's error.
    virtual python::Ref Decode(ReadBuffer &in) const = 0;
};

// A field as scripts declare it: (name, type), or with any third item for an array of that type.
struct Field {
    std::string name;
    const CBaseField &codec;
};

// All codecs by the names of their types. A codec that is replaced stays valid for the fields that were declared with
// it.
class FieldTypes {
public:
    // Adds the built-in types.
    FieldTypes();

    const CBaseField *LookupFieldType(std::string_view name) const;
    const CBaseField *LookupArrayType(std::string_view elementName);
    // Reads a tuple of field descriptors. Raises at the first invalid one. The error contains `owner`, the name of what
    // the fields belong to.
    std::vector<Field> ReadFields(PyObject *descriptors, const char *owner);
    // Adds a type whose values are dicts with these entries. Raises if an entry is invalid.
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
