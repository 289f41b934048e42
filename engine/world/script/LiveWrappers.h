#pragma once

#include "engine/script/Module.h"

#include <list>
#include <optional>

namespace kivo::world {

// A member of a wrapper, by which its kind knows all that have ever had a native object.
template <class Wrapper>
class LiveWrappers {
public:
    LiveWrappers() = default;
    LiveWrappers(const LiveWrappers &) = delete;
    LiveWrappers &operator=(const LiveWrappers &) = delete;

    void Enter(const Wrapper &wrapper) { place_ = s_all.insert(s_all.begin(), &wrapper); }
    void Leave() {
        if (place_) s_all.erase(*std::exchange(place_, {}));
    }
    bool HasEntered() const { return place_.has_value(); }

    // A tuple, the newest first.
    static python::Ref GetAll() {
        std::vector<python::Ref> all;
        // One that is being freed may be running a callback that has led here.
        for (const Wrapper *wrapper : s_all)
            if (Py_REFCNT(wrapper->GetObject()) > 0) all.push_back(python::Ref::Share(wrapper->GetObject()));
        return python::TupleOf(all);
    }

private:
    using List = std::list<const Wrapper *>;

    static inline List &s_all = *new List;
    std::optional<typename List::iterator> place_;
};

} // namespace kivo::world
