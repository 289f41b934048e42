#pragma once

#include <memory>
#include <span>
#include <vector>

namespace kivo::render {

// A list that nearly always has one element, which is then stored in the object itself.
template <class T>
class SmallVector {
public:
    SmallVector() = default;
    SmallVector(const SmallVector &other) { Assign(other.View()); }
    SmallVector &operator=(const SmallVector &other) {
        Assign(other.View());
        return *this;
    }

    std::span<const T> View() const { return {count_ > 1 ? many_->data() : &one_, count_}; }

    // Keeps its memory for later use.
    void Assign(std::span<const T> elements) {
        count_ = uint32_t(elements.size());
        if (count_ == 1) one_ = elements[0];
        if (count_ <= 1) return;
        if (!many_) many_ = std::make_unique<std::vector<T>>();
        if (elements.data() != many_->data()) many_->assign(elements.begin(), elements.end());
    }

    void Append(const T &element) {
        if (count_ == 0) return Assign({&element, 1});
        if (count_ == 1) {
            if (!many_) many_ = std::make_unique<std::vector<T>>();
            many_->assign(1, one_);
        }
        many_->push_back(element);
        ++count_;
    }

private:
    T one_{};
    uint32_t count_ = 0;
    std::unique_ptr<std::vector<T>> many_;
};

} // namespace kivo::render
