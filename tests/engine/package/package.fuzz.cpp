// The stand-alone package reader loads the input as an archive.

#include "engine/package/KivoPackage.h"
#include "tests/engine/filesystem/ArchiveBuilder.h"
#include "tests/support/Fuzz.h"

#include <algorithm>

using namespace kivo;
using namespace kivo::package;
using filesystem::Compression;

namespace {

class InputIO final : public IOProc {
public:
    explicit InputIO(std::span<const uint8_t> input) : input_(input) {}

    int32_t Open(const char *) override { return 1; }
    int32_t Read(int32_t, void *buffer, uint32_t size) override {
        auto rest = input_.subspan(std::min(size_t(position_), input_.size()));
        size_t count = std::min(size_t(size), rest.size());
        std::copy_n(rest.begin(), count, static_cast<uint8_t *>(buffer));
        position_ += int64_t(count);
        return int32_t(count);
    }
    bool Close(int32_t) override { return true; }
    int64_t Seek(int32_t, int64_t offset, SeekOrigin) override { return position_ = offset; }
    int64_t Size(int32_t) override { return int64_t(input_.size()); }

private:
    std::span<const uint8_t> input_;
    int64_t position_ = 0;
};

} // namespace

std::vector<std::string> FuzzSeeds() {
    std::string text(300, 'x');
    return {filesystem::BuildKpk({{"a", text, Compression::Zlib}, {"b", text}}), filesystem::BuildKpk({{"a", "a"}})};
}

void FuzzOne(std::span<const uint8_t> input) {
    InputIO io(input);
    KivoPackage package;
    package.SetIOProc(&io);
    if (package.Open("input") == 0) return;
    ByteBuffer buffer;
    for (bool inMemory : {false, true}) {
        if (inMemory) package.LoadIntoMemory();
        for (const char *name : {"a", "b"}) {
            package.ReadFile(name, buffer);
            package.ReadRawFile(name, buffer);
        }
    }
}
