#pragma once

#include <algorithm>
#include <utility>
#include <vector>

namespace kivo::world {

// What is left of something that several fade at once: the product of what each of them leaves. Who fades both a thing
// and its bearer counts once.
class Opacity {
public:
    // From 0 to 1, which ends it; `by` only tells them apart. This and the next two: true when the product changes.
    bool Set(const void *by, float share) {
        std::erase_if(own_, [&](const Factor &factor) { return factor.by == by; });
        if (share < 1) own_.push_back({by, share});
        return Update();
    }
    // Those who fade the bearer, in place of those before.
    bool Inherit(const Opacity &bearer) {
        inherited_ = bearer.all_;
        return Update();
    }
    // All but the inherited.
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
