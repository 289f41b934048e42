#pragma once

namespace kivo::world {

// Iterates over the attributes in byte order of their names. The set must not change meanwhile.
class IAttributeIter {
public:
    virtual void Release() = 0;
    virtual void Next() = 0;
    virtual bool IsEnd() const = 0;
    virtual const char *GetName() const = 0;
    virtual const char *GetValue() const = 0;

protected:
    virtual ~IAttributeIter() = default;
};

// String attributes by name, which scene files and scripts store on a node.
class IAttribute {
public:
    virtual bool SetValue(const char *name, const char *value) = 0;
    // Null if there is none. Valid until the value changes.
    virtual const char *GetValue(const char *name) const = 0;
    virtual void Remove(const char *name) = 0;
    // The caller releases it.
    virtual IAttributeIter *CreateIterator() const = 0;
    virtual int GetCount() const = 0;

protected:
    ~IAttribute() = default;
};

} // namespace kivo::world
