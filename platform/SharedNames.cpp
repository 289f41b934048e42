#include "platform/SharedNames.h"

#include "platform/SystemName.h"

#include <filesystem>
#include <unistd.h>

namespace platform {

static std::string PathOf(std::string_view name) { return std::string(SystemName::kFolder) + SystemName(name).CStr(); }

void RemoveSharedName(std::string_view name) { unlink(PathOf(name).c_str()); }

void RemoveSharedNames(std::string_view prefix) {
    const std::string start = PathOf(prefix);
    std::error_code error;
    for (std::filesystem::directory_iterator entry(SystemName::kFolder, error), end; !error && entry != end;
         entry.increment(error))
        if (entry->path().native().starts_with(start)) unlink(entry->path().c_str());
}

} // namespace platform
