#pragma once

#include "engine/filesystem/KVFileLoader.h"
#include "engine/filesystem/KVFileLoaderCreator.h"

#include <atomic>

namespace kivo::filesystem {

// Provides the files in a folder and all its subfolders.
class KVDiscreteFileLoader final : public KVFileLoader {
public:
    std::shared_ptr<KVFile> Open(const std::string &path, bool stream) override;
    bool Exists(const std::string &path) override;
    int64_t GetLastWriteTime(const std::string &path) override;
    bool ServesFolder() const override { return available_; }
    void Reload() override;
    void Unload() override { available_ = false; }
    void EnableCache(const std::string &, bool) override {}

protected:
    // Creates the folder if it does not exist. Accepts any root. If the folder is not available, no files are found.
    bool DoInit(const std::shared_ptr<KVRealFileOpener> &opener, std::string &root, int32_t depth) override;

private:
    std::atomic<bool> available_ = false;
};

class KVDiscreteFileLoaderCreator final : public KVFileLoaderCreator {
public:
    std::string GetTag() const override { return "discrete"; }
    std::shared_ptr<KVFileLoader> Create() const override { return std::make_shared<KVDiscreteFileLoader>(); }
};

} // namespace kivo::filesystem
