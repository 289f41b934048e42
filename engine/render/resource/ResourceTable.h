#pragma once

#include "engine/common/CriticalSection.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/loading/SharedObject.h"

#include <map>
#include <string>

namespace kivo::render {

// Resources by name, for as long as somebody holds them. Any thread may ask.
template <class Resource>
class ResourceTable {
public:
    // With a reference for the caller. A new one is made of the arguments and has not been loaded yet.
    template <class... Arguments>
    Resource *Get(const std::string &name, const Arguments &...arguments) {
        const game::IAsyncLoader *loader = common::g_interfaces.asyncLoader;
        common::ScopedLock lock(lock_);
        Resource *&entry = resources_[name];
        if (entry && (!loader || loader->GetResObjectCache()) && entry->AddRefIfUsed()) return entry;
        entry = new Resource(arguments...);
        entry->SetName(common::SharedString(std::string_view(name)));
        entry->AddRef();
        return entry;
    }
    // The last reference has gone. Another one may have taken the place by now.
    void Forget(const Resource &resource) {
        common::ScopedLock lock(lock_);
        const auto found = resources_.find(static_cast<const SharedObject &>(resource).GetName().c_str());
        if (found != resources_.end() && found->second == &resource) resources_.erase(found);
    }
    // What is still held; `report` gets name and count of each.
    template <class Report>
    void ReportHeld(Report report) {
        common::ScopedLock lock(lock_);
        for (const auto &[name, resource] : resources_) report(name.c_str(), resource->GetRefCount());
    }

private:
    common::CriticalSection lock_;
    std::map<std::string, Resource *> resources_;
};

} // namespace kivo::render
