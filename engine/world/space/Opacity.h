#pragma once

#include <algorithm>
#include <utility>
#include <vector>

namespace kivo::world {

// The opacity of an object that several callers fade at once: the product of their factors. A caller that fades both an
// object and the one it is attached to counts only once.
class Opacity {
public:
    // Sets the factor of one caller, from 0 to 1; 1 removes it. `by` only identifies the caller. Set, Inherit and End
    // return true if the product has changed.
    bool Set(const void *by, float share) {
        std::erase_if(own_, [&](const Factor &factor) { return factor.by == by; });
        if (share < 1) own_.push_back({by, share});
        return Update();
    }
    // Takes over the factors of `parent`, the object that this one is attached to, in place of those inherited before.
    bool Inherit(const Opacity &parent) {
        inherited_ = parent.all_;
        return Update();
    }
    // Removes all factors except the inherited ones.
    bool End() {
        own_.clear();
        return Update();
    }
    float Get(const void *by) const {
        const auto known = std::ranges::find(own_, by, &Factor::by);
        return known == own_.end() ? 1 : known->share;
    }
    float GetProduct() const { return product_; }

private:
    struct Factor {
        const void *by;
        float share;
    };

    bool Update() {
        all_ = own_;
        for (const Factor &factor : inherited_)
            if (std::ranges::find(own_, factor.by, &Factor::by) == own_.end()) all_.push_back(factor);
        float product = 1;
        for (const Factor &factor : all_) product *= factor.share;
        return std::exchange(product_, product) != product;
    }

    std::vector<Factor> own_, inherited_, all_;
    float product_ = 1;
};

} // namespace kivo::world
