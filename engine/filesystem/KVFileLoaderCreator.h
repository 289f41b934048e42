#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace kivo::filesystem {

class KVFileLoader;
class KVRealFileOpener;

// Creates loaders of one type. Configurations refer to the type by its tag.
class KVFileLoaderCreator {
public:
    virtual ~KVFileLoaderCreator() = default;

    virtual std::string GetTag() const = 0;
    virtual std::shared_ptr<KVFileLoader> Create() const = 0;

    // Creates and initializes a loader. Null if the loader does not support the root.
    std::shared_ptr<KVFileLoader> CreateLoader(const std::shared_ptr<KVRealFileOpener> &opener, const std::string &root,
                                               int32_t depth) const;
};

} // namespace kivo::filesystem
