#pragma once

#include "engine/script/Module.h"

#include <vector>

namespace kivo::world {

// A member of a wrapper class. Keeps a list of all wrappers of that class that have ever had a native object.
template <class Wrapper>
class LiveWrappers {
public:
    LiveWrappers() = default;
    LiveWrappers(const LiveWrappers &) = delete;
    LiveWrappers &operator=(const LiveWrappers &) = delete;

    void Enter(const Wrapper &wrapper) {
        Leave();
        wrapper_ = &wrapper;
        older_ = s_newest;
        if (older_) older_->newer_ = this;
        s_newest = this;
    }
    void Leave() {
        if (!std::exchange(wrapper_, nullptr)) return;
        (newer_ ? newer_->older_ : s_newest) = older_;
        if (older_) older_->newer_ = newer_;
        newer_ = older_ = nullptr;
    }
    bool HasEntered() const { return wrapper_; }

    // Returns a tuple, the newest first.
    static python::Ref GetAll() {
        std::vector<python::Ref> all;
        // Skip wrappers that are being freed: a callback during that may have led here.
        for (const LiveWrappers *entry = s_newest; entry; entry = entry->older_)
            if (Py_REFCNT(entry->wrapper_->GetObject()) > 0)
                all.push_back(python::Ref::Share(entry->wrapper_->GetObject()));
        return python::TupleOf(all);
    }

private:
    static inline LiveWrappers *s_newest = nullptr;

    const Wrapper *wrapper_ = nullptr; // null: it is not listed
    LiveWrappers *newer_ = nullptr, *older_ = nullptr;
};

} // namespace kivo::world
