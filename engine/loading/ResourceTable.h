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
// For types that are loaded again after a failure, because the file may exist by now.
inline bool HasNotFailed(const SharedObject &resource) { return resource.GetLoadState() != LoadState::Failed; }

// Finds the resources of a manager by name, as long as they are referenced. A resource is added before it is loaded, so
// no thread waits for a file here. Thread-safe.
template <class Resource>
class ResourceTable {
public:
    using Pointer = common::Held<Resource>;

    // Returns the newest resource with this name that passes the test. If there is none, or if the loader's object
    // cache is off, adds the result of `make`, which may be null, and sets its name. `make` is called without holding
    // the lock.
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
        // Another thread may have added the resource in the meantime.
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
    // Removes the resource from the table. Existing references stay valid.
    void Remove(const Resource &resource) {
        common::ScopedLock lock(lock_);
        auto [entry, end] = resources_.equal_range(static_cast<const SharedObject &>(resource).GetName().View());
        while (entry != end && entry->second != &resource) ++entry;
        if (entry != end) resources_.erase(entry);
    }

    // Visits all resources, sorted by name. They cannot be deleted during this call. It does not add references, so the
    // reference counts are those of the users.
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
    // The keys refer to the names in the resources. A name can have several entries, if the cache is off or after a
    // failure. The newest is the first.
    std::multimap<std::string_view, Resource *> resources_;
};

} // namespace kivo::game
