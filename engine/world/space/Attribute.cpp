/*
 * Keeps a node's string attributes in a sorted map, and walks them with heap-allocated iterators
 * that point into the live map instead of copying it.
 */
#include "engine/world/space/Attribute.h"

namespace kivo::world {

namespace {

class AttrIter final : public IAttributeIter {
public:
    explicit AttrIter(const Attribute::Values &values) : at_(values.begin()), end_(values.end()) {}

    void Release() override { delete this; }
    void Next() override {
        // Stepping at the end does nothing, so extra calls are harmless.
        if (!IsEnd()) ++at_;
    }
    bool IsEnd() const override { return at_ == end_; }
    const char *GetName() const override { return IsEnd() ? nullptr : at_->first.c_str(); }
    const char *GetValue() const override { return IsEnd() ? nullptr : at_->second.c_str(); }

private:
    Attribute::Values::const_iterator at_, end_;
};

} // namespace

bool Attribute::SetValue(const char *name, const char *value) {
    // Replaces the value of an existing name, which can invalidate a pointer that GetValue
    // returned for it.
    values_.insert_or_assign(name, std::string(value));
    return true;
}

const char *Attribute::GetValue(const char *name) const {
    const auto found = values_.find(name);
    return found == values_.end() ? nullptr : found->second.c_str();
}

// A name that isn't there is ignored.
void Attribute::Remove(const char *name) { values_.erase(name); }

IAttributeIter *Attribute::CreateIterator() const { return new AttrIter(values_); }

} // namespace kivo::world
