#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace kivo::filesystem {

class KVFileLoader;
class KVRealFileOpener;

// Makes the loaders of one kind; configurations name the kind by its tag.
class KVFileLoaderCreator {
public:
    virtual ~KVFileLoaderCreator() = default;

    virtual std::string GetTag() const = 0;
    virtual std::shared_ptr<KVFileLoader> Create() const = 0;

    // A loader that serves the root; empty when its kind refuses it.
    std::shared_ptr<KVFileLoader> CreateLoader(const std::shared_ptr<KVRealFileOpener> &opener, const std::string &root,
                                               int32_t depth) const;
};

} // namespace kivo::filesystem
