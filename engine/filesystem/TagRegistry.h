#pragma once

#include "engine/filesystem/FileSystemLog.h"

#include <map>
#include <memory>
#include <string>

namespace kivo::filesystem {

// Objects of one type, identified by the tags that configurations use ("os", "kpk"). Must be filled before other
// threads use it.
template <class T>
class TagRegistry {
public:
    // `noun` and `className` are names of the type for messages.
    TagRegistry(const char *noun, const char *className) : noun_(noun), className_(className) {}

    // Returns null if the tag does not exist.
    std::shared_ptr<T> Find(const std::string &tag) const {
        auto found = objects_.find(tag);
        return found == objects_.end() ? nullptr : found->second;
    }

    // If the object is null or its tag already exists, logs an error and returns false.
    bool Register(std::shared_ptr<T> object) {
        if (!object) {
            FsLogError("Cannot register null %s!", noun_);
            return false;
        }
        std::string tag = object->GetTag();
        if (objects_.try_emplace(tag, std::move(object)).second) return true;
        FsLogError("%s with tag %s has already been registered!", className_, tag.c_str());
        return false;
    }

    void Unregister(const std::string &tag) { objects_.erase(tag); }
    void Unregister(const std::shared_ptr<T> &object) {
        if (object) Unregister(object->GetTag());
    }

private:
    const char *noun_;
    const char *className_;
    std::map<std::string, std::shared_ptr<T>> objects_;
};

} // namespace kivo::filesystem
