/*
 * Holds string pairs in a map whose transparent comparison lets GetValue look up a C string
 * without building a std::string, and which supplies the iterator's order.
 */
#pragma once

#include "engine/world/space/IAttribute.h"

#include <map>
#include <string>

namespace kivo::world {

class Attribute final : public IAttribute {
public:
    using Values = std::map<std::string, std::string, std::less<>>;

    bool SetValue(const char *name, const char *value) override;
    const char *GetValue(const char *name) const override;
    void Remove(const char *name) override;
    IAttributeIter *CreateIterator() const override;
    int GetCount() const override { return int(values_.size()); }

private:
    Values values_;
};

} // namespace kivo::world
