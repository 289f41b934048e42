#include "engine/filesystem/KVFileSystem.h"
#include "engine/package/KivoPackage.h"
#include "engine/package/KpkRawWriter.h"
#include "tests/engine/filesystem/ArchiveBuilder.h"
#include "tests/engine/filesystem/Support.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/TempFolder.h"

#include <csignal>
#include <sys/resource.h>

namespace kivo::package {
namespace {

using filesystem::Compression;
using filesystem::TestMembers;

std::span<const uint8_t> AsBytes(const std::string &text) {
    return {reinterpret_cast<const uint8_t *>(text.data()), text.size()};
}
std::string AsText(const ByteBuffer &buffer) { return {buffer.begin(), buffer.end()}; }

std::string GetIndex(const std::string &kpk) {
    return kpk.substr(common::LoadNumber<uint32_t>(reinterpret_cast<const uint8_t *>(&kpk[20])));
}

int64_t CountFiles() { return std::distance(std::filesystem::directory_iterator("."), {}); }

class PackageTest : public testing::Test {
protected:
    tests::TempFolder folder_;
    tests::CapturedLog log_;
    const std::string text_ = std::string(1000, 'a') + std::string(1000, 'b');
    const TestMembers members_ = {
        {"dir\\five", "12345"}, {"zipped", text_, Compression::Zlib}, {"lz4", text_, Compression::Lz4}};
    const std::string index_ = GetIndex(filesystem::BuildKpk(members_));
};

TEST_F(PackageTest, WritesTheExactFormat) {
    const filesystem::TestMember &five = members_[0], &zipped = members_[1];
    std::string packed = Pack(zipped.compression, zipped.data);
    KpkRawWriter writer;
    ASSERT_TRUE(writer.Open(".\\new.kpk", AsBytes(index_)));
    ASSERT_TRUE(writer.Add(five.path, AsBytes(five.data)));
    ASSERT_TRUE(writer.Add(zipped.path, AsBytes(packed)));
    EXPECT_FALSE(std::filesystem::exists("new.kpk"));
    ASSERT_TRUE(writer.Flush());

    common::ByteWriter expected;
    expected.WriteText("KVPK");
    expected.Write<uint32_t>(2);
    expected.WriteZeros(8);
    expected.Write<uint32_t>(1);
    expected.Write<uint32_t>(0);
    expected.WriteText(five.data);
    expected.AlignTo(4);
    expected.WriteText(packed);
    expected.AlignTo(4);
    expected.Overwrite<uint32_t>(20, uint32_t(expected.Size()));
    std::map<uint32_t, std::string> entries; // the index is ordered by hash
    auto describe = [&](const filesystem::TestMember &member, const std::string &bytes, uint32_t offset) {
        common::ByteWriter entry;
        uint32_t hash = common::HashString(member.path.c_str());
        entry.Write<uint32_t>(hash);
        entry.Write<uint32_t>(offset);
        entry.Write<uint32_t>(uint32_t(bytes.size()));
        entry.Write<uint32_t>(uint32_t(member.data.size()));
        entry.Write<uint32_t>(common::HashBytes(bytes.data(), bytes.size()));
        entry.Write<uint32_t>(0);
        entry.Write<Compression>(member.compression);
        entries[hash] = entry.Take();
    };
    describe(five, five.data, 24);
    describe(zipped, packed, 32);
    for (const auto &[hash, entry] : entries) expected.WriteText(entry);
    EXPECT_EQ(folder_.Read("new.kpk"), expected.Bytes());
    EXPECT_EQ(CountFiles(), 1); // no temporary file is left

    filesystem::KVFileSystem files;
    files.Init({{.loader = "kpk", .root = "new"}});
    EXPECT_EQ(Content(files.Open("dir\\five", false)), "12345");
    EXPECT_EQ(Content(files.Open("zipped", false)), text_);
    EXPECT_FALSE(files.Exists("lz4"));
}

TEST_F(PackageTest, WriterAcceptsOnlyFilesInTheIndex) {
    KpkRawWriter writer;
    EXPECT_FALSE(writer.Add("dir\\five", AsBytes("12345")));
    EXPECT_FALSE(writer.Flush());
    EXPECT_FALSE(writer.Open("new.kpk", AsBytes(std::string(30, 0))));
    EXPECT_TRUE(log_.Has("invalid index len! index len: 30"));
    EXPECT_FALSE(writer.Open("no/folder/new.kpk", AsBytes(index_)));
    writer.Close();
    ASSERT_TRUE(writer.Open("new.kpk", AsBytes(index_)));
    EXPECT_FALSE(writer.Open("new.kpk", AsBytes(index_)));
    EXPECT_FALSE(writer.Add("unknown", AsBytes("12345")));
    EXPECT_FALSE(writer.Add("dir\\five", AsBytes("12346")));
    EXPECT_FALSE(writer.Add("dir\\five", AsBytes("1234")));
    EXPECT_TRUE(log_.Has("file does not match index in KpkRawWriter! file: dir\\five"));
    EXPECT_TRUE(writer.Add("dir\\five", AsBytes("12345")));
    EXPECT_TRUE(writer.Add("dir\\five", AsBytes("12345")));
    EXPECT_EQ(writer.GetInfoFromIndex("dir\\five")->offset, 32u);
    EXPECT_EQ(writer.GetInfoFromIndex("dir\\five")->size, 5u);
    EXPECT_FALSE(writer.GetInfoFromIndex("unknown"));
    writer.Close();
    EXPECT_TRUE(std::filesystem::is_empty("."));

    ASSERT_TRUE(writer.Open("new.kpk", {}));
    EXPECT_TRUE(writer.Flush());
    EXPECT_EQ(folder_.Read("new.kpk").size(), 24u);
}

TEST_F(PackageTest, ReplacesAnExistingArchiveInAnyLetterCase) {
    folder_.Write("Patches/Town.kpk", "old");
    KpkRawWriter writer, other;
    ASSERT_TRUE(writer.Open("patches/town.KPK", AsBytes(index_)));
    ASSERT_TRUE(other.Open("patches/town.KPK", AsBytes(index_))); // neither writes into the other's file
    EXPECT_TRUE(writer.Add("dir\\five", AsBytes("12345")));
    EXPECT_EQ(folder_.Read("Patches/Town.kpk"), "old");
    EXPECT_TRUE(writer.Flush());
    other.Close();
    filesystem::KVFileSystem files;
    files.Init({{.loader = "kpk", .root = "Patches/town"}});
    EXPECT_EQ(Content(files.Open("dir\\five", false)), "12345");
    EXPECT_EQ(CountFiles(), 1);
}

TEST_F(PackageTest, FullDiskNeverLeavesABrokenArchive) {
    std::string large(1 << 20, 'x');
    std::string index = GetIndex(filesystem::BuildKpk({{"large", large}, {"small", "x"}}));
    folder_.Write("new.kpk", "old");
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    for (const char *member : {"large", "small"}) {
        KpkRawWriter writer;
        ASSERT_TRUE(writer.Open("new.kpk", AsBytes(index)));
        rlimit few = {member == std::string("large") ? 1000u : 10u, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &few);
        bool added = writer.Add(member, AsBytes(member == std::string("large") ? large : "x"));
        bool addedMore = writer.Add("small", AsBytes("x"));
        bool flushed = writer.Flush();
        setrlimit(RLIMIT_FSIZE, &before);
        // A small member stays in the stream's buffer, so its failure shows only in Flush.
        EXPECT_EQ(added, member == std::string("small"));
        EXPECT_EQ(addedMore, added);
        EXPECT_FALSE(flushed);
        EXPECT_EQ(folder_.Read("new.kpk"), "old");
        EXPECT_EQ(CountFiles(), 1); // no temporary file is left
    }
}

TEST_F(PackageTest, ReadsSingleMembers) {
    folder_.Write("Some/pack.kpk", filesystem::BuildKpk(members_));
    KivoPackage package;
    ByteBuffer buffer = {1};
    EXPECT_EQ(package.Open("Some/pack.kpk"), 0);
    EXPECT_FALSE(package.LoadIntoMemory());
    ASSERT_EQ(package.Open("some\\pack"), 3);
    for (bool inMemory : {false, true}) {
        if (inMemory) std::filesystem::resize_file("Some/pack.kpk", 0);
        EXPECT_FALSE(package.ReadFile("none", buffer));
        EXPECT_FALSE(package.ReadFile("lz4", buffer));
        EXPECT_TRUE(package.ReadFile("dir\\five", buffer));
        EXPECT_EQ(AsText(buffer), "12345");
        EXPECT_TRUE(package.ReadFile("zipped", buffer));
        EXPECT_EQ(AsText(buffer), text_);
        EXPECT_TRUE(package.ReadRawFile("zipped", buffer));
        EXPECT_EQ(AsText(buffer), Pack(Compression::Zlib, text_));
        EXPECT_TRUE(package.LoadIntoMemory());
    }
    EXPECT_TRUE(package.Exists("lz4"));
    EXPECT_FALSE(package.GetInfo("none"));
    EXPECT_TRUE(package.GetInfo("dir\\five")->stored);
    EXPECT_EQ(package.GetInfo("zipped")->size, text_.size());
    package.ReleaseMemory();
    EXPECT_FALSE(package.ReadFile("zipped", buffer));
}

TEST_F(PackageTest, RefusesDamagedArchivesAndAcceptsAnExternalIndex) {
    std::string archive = filesystem::BuildKpk(members_);
    std::string withoutIndex = archive.substr(0, archive.size() - index_.size());
    folder_.Write("pack.kpk", withoutIndex);
    KivoPackage package;
    ByteBuffer buffer;
    EXPECT_EQ(package.Open("pack"), 0);
    EXPECT_FALSE(package.OpenWithIndex("pack", AsBytes(index_).subspan(1)));
    ASSERT_TRUE(package.OpenWithIndex("pack", AsBytes(index_)));
    EXPECT_TRUE(package.ReadFile("zipped", buffer));

    std::string damaged = index_;
    for (size_t entry = 0; entry < damaged.size(); entry += 28)
        for (size_t byte = 8; byte < 16; ++byte) damaged[entry + byte] = '\x7F'; // both sizes
    ASSERT_TRUE(package.OpenWithIndex("pack", AsBytes(damaged)));
    EXPECT_FALSE(package.ReadFile("zipped", buffer) || package.ReadRawFile("zipped", buffer));

    for (const auto &[size, isHeld] : {std::pair((20 << 20) + 1, false), std::pair(20 << 20, true)}) {
        std::filesystem::resize_file("pack.kpk", size);
        ASSERT_TRUE(package.OpenWithIndex("pack", AsBytes(index_)));
        EXPECT_EQ(package.LoadIntoMemory(), isHeld) << size;
    }
}

} // namespace
} // namespace kivo::package
