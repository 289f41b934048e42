// Every kind of archive reader loads the input as an archive, and opens the files in it.

#include "engine/filesystem/KVFile.h"
#include "engine/filesystem/KVRealFileOpenerRegistry.h"
#include "engine/filesystem/archive/KVKpk.h"
#include "engine/filesystem/archive/KVPpk.h"
#include "engine/filesystem/archive/KVWdf.h"
#include "engine/filesystem/archive/KVZip.h"
#include "tests/engine/filesystem/ArchiveBuilder.h"
#include "tests/support/Fuzz.h"

using namespace kivo;
using namespace kivo::filesystem;

namespace {

const char *const kPaths[] = {"a", "ui\\b", "c"};

class InputFile final : public KVRealFile {
public:
    InputFile(std::string bytes, bool mapped) : bytes_(std::move(bytes)), mapped_(mapped) {}

    uint32_t ReadAt(uint64_t offset, void *buffer, uint32_t size) const override {
        if (offset >= bytes_.size()) return 0;
        return uint32_t(bytes_.copy(static_cast<char *>(buffer), size, size_t(offset)));
    }
    // Copies the input to a block of exactly its size, so that the sanitizer finds any read beyond its end.
    std::shared_ptr<const char> GetView() const override {
        if (!mapped_ || bytes_.empty()) return {};
        std::shared_ptr<char[]> view(new char[bytes_.size()]);
        bytes_.copy(view.get(), bytes_.size());
        return {view, view.get()};
    }
    uint32_t GetSize() const override { return uint32_t(bytes_.size()); }
    void Close() override {}
    bool IsClosed() const override { return false; }
    std::string GetPath() const override { return "\\input"; }
    std::string GetOpenerTag() const override { return "fuzz"; }

private:
    std::string bytes_;
    bool mapped_;
};

// Returns the same content for each sub-file of a .ppk archive.
class InputOpener final : public KVRealFileOpener {
public:
    std::shared_ptr<KVRealFile> Open(const std::string &) const override {
        return std::make_shared<InputFile>(subFile, true);
    }
    std::string GetTag() const override { return "fuzz"; }
    bool IsFile(const std::string &) const override { return true; }
    bool IsDirectory(const std::string &) const override { return false; }
    std::vector<std::string> ListDirectory(const std::string &) const override { return {}; }
    std::string GetAbsolutePath(const std::string &path) const override { return path; }
    int64_t GetLastWriteTime(const std::string &) const override { return 0; }
    bool CreateDirectories(const std::string &) const override { return false; }

    std::string subFile;
};

std::shared_ptr<InputOpener> GetOpener() {
    static auto opener = [] {
        auto made = std::make_shared<InputOpener>();
        KVRealFileOpenerRegistry::Instance().Register(made);
        return made;
    }();
    return opener;
}

void ReadAll(KVPackage &package, const std::string &bytes, bool mapped) {
    if (!package.Load(std::make_shared<InputFile>(bytes, mapped))) return;
    for (const char *path : kPaths) {
        for (bool stream : {false, true}) {
            std::shared_ptr<KVFile> file = package.Open(path, stream);
            if (!file) continue;
            std::string content(file->GetSize(), 0);
            file->Read(content.data(), file->GetSize());
            // Reads all bytes, so that a sanitizer finds those that were never written.
            common::HashBytes(content.data(), content.size());
        }
    }
}

} // namespace

std::vector<std::string> FuzzSeeds() {
    std::string text;
    for (int i = 0; i < 60; ++i) text += "text " + std::to_string(i * i);
    std::vector<std::string> seeds;
    for (uint32_t code = 0; code <= 11; ++code) {
        TestMembers members = {{"a", text, Compression(code)}, {"ui\\b", "plain"}, {"c", text, Compression(code)}};
        seeds.push_back(BuildKpk(members));
    }
    TestMembers members = {{"a", text}, {"ui\\b", text, Compression::Deflate}, {"c", ""}};
    for (uint16_t flags : {0, 8}) seeds.push_back(BuildZip(members, flags)); // 8: packed as a stream
    seeds.push_back(BuildWdf({{"a", text}, {"c", ""}}));
    seeds.push_back(BuildPpkSubFile({{"a", text}, {"ui\\b", text, Compression::Zlib}}));
    seeds.push_back(BuildPpkHead({1, 2}));
    return seeds;
}

void FuzzOne(std::span<const uint8_t> input) {
    std::string bytes(input.begin(), input.end());
    for (bool mapped : {false, true}) {
        KVKpk kpk;
        KVWdf wdf;
        KVZip zip;
        ReadAll(kpk, bytes, mapped);
        ReadAll(wdf, bytes, mapped);
        ReadAll(zip, bytes, mapped);
    }
    // Loads the input as a sub-file, and then as a header with the right hash.
    GetOpener()->subFile = bytes;
    KVPpk members;
    ReadAll(members, BuildPpkHead({1, 2}), false);
    if (bytes.size() > 2044) bytes.resize(2044);
    uint32_t hash = common::HashBytes(bytes.data(), bytes.size());
    KVPpk head;
    ReadAll(head, bytes.append(reinterpret_cast<const char *>(&hash), 4), false);
}
