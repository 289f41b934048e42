#pragma once

#include "engine/common/CriticalSection.h"
#include "engine/common/Hash.h"
#include "engine/common/memory/Held.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/loading/SharedObject.h"

#include <map>
#include <string_view>
#include <vector>

namespace kivo::game {

inline bool IsAny(const SharedObject &) { return true; }
// For kinds that are tried anew after a failure: their files may have come meanwhile.
inline bool HasNotFailed(const SharedObject &resource) { return resource.GetLoadState() != LoadState::Failed; }

// Where a manager finds its resources by their names, for as long as somebody holds them. A resource enters before it
// is loaded, so nobody waits here for a file. Any thread may call.
template <class Resource>
class ResourceTable {
public:
    using Pointer = common::Held<Resource>;

    // The newest of that name that passes the test. Without one, or while the loader's object cache is off, what
    // `make` gives, which may be null. It is named here, and works outside the lock.
    template <class Make, class Test = bool (*)(const SharedObject &)>
    Pointer FindOrAdd(std::string_view name, Make make, Test isWanted = IsAny) {
        const IAsyncLoader *loader = common::g_interfaces.asyncLoader;
        const bool isShared = !loader || loader->GetResObjectCache();
        if (Pointer known = isShared ? Find(name, isWanted) : nullptr) return known;
        Pointer made = common::Hold<Resource>(make());
        if (!made) return nullptr;
        SharedObject &object = *made;
        object.SetName(common::SharedString(name));
        object.SetNameKey(common::HashString(object.GetName().c_str()));

        common::ScopedLock lock(lock_);
        // Another thread may have been faster.
        if (Pointer known = isShared ? Find(name, isWanted) : nullptr) return known;
        resources_.emplace_hint(resources_.lower_bound(name), object.GetName().View(), made.get());
        return made;
    }
    template <class Test>
    Pointer Find(std::string_view name, Test isWanted) {
        common::ScopedLock lock(lock_);
        for (auto [entry, end] = resources_.equal_range(name); entry != end; ++entry)
            if (isWanted(*entry->second) && entry->second->AddRefIfUsed()) return Pointer(entry->second);
        return nullptr;
    }
    // Nobody finds it any more.
    void Forget(const Resource &resource) {
        common::ScopedLock lock(lock_);
        auto [entry, end] = resources_.equal_range(static_cast<const SharedObject &>(resource).GetName().View());
        while (entry != end && entry->second != &resource) ++entry;
        if (entry != end) resources_.erase(entry);
    }

    // Sorted by name. None can go meanwhile, and the counts are those of its users.
    template <class Visit>
    void ForEach(Visit visit) const {
        common::ScopedLock lock(lock_);
        for (const auto &[name, resource] : resources_) visit(*resource);
    }
    std::vector<Pointer> HoldAll() const {
        std::vector<Pointer> all;
        ForEach([&](Resource &resource) {
            if (resource.AddRefIfUsed()) all.emplace_back(&resource);
        });
        return all;
    }

private:
    mutable common::CriticalSection lock_;
    // By the resources' own texts. A name has several while the cache is off, and after a failure; the newest is first.
    std::multimap<std::string_view, Resource *> resources_;
};

} // namespace kivo::game
