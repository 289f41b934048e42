/*
 * Mounts archives made by the builders through KVFileSystem and compares what comes out with what
 * went in. The fixture writes into a temporary folder, mounts "res" with one loader, and reads the
 * log through FsLines, whose lines start with a letter or digit for the level. Taking the lines
 * also empties the log, so a test has to take them before the step it wants to observe. The tests
 * go from plain reading over mounting, reloading and the special features of each format to
 * damaged archives and parallel reading.
 */
#include "engine/filesystem/KVFileLoader.h"
#include "engine/filesystem/KVFileSystem.h"
#include "tests/engine/filesystem/ArchiveBuilder.h"
#include "tests/engine/filesystem/Support.h"
#include "tests/support/TempFolder.h"

#include <atomic>
#include <thread>

namespace kivo::filesystem {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

// Puts the square of the counter after each copy, so the text packs well without being a plain
// repetition. Repeat("x", 3) gives "x0x1x4".
std::string Repeat(std::string_view text, int times) {
    std::string repeated;
    for (int i = 0; i < times; ++i) repeated.append(text).append(std::to_string(i * i));
    return repeated;
}

// Holds the folder and the log for one test. The relative paths in the tests rely on the temporary
// folder being the current directory.
class ArchiveTest : public testing::Test {
protected:
    // Creates a file system with the archives of one kind, in "res" and below.
    std::unique_ptr<KVFileSystem> Mount(const char *kind, int depth = 0, const char *opener = "os") {
        auto files = std::make_unique<KVFileSystem>();
        files->Init({{.opener = opener, .loader = kind, .root = "res", .depth = depth}});
        // Drops the lines about mounting, so that a test sees only what its own calls log.
        lines_.Take();
        return files;
    }
    // Opens the file "a" in the archive, and returns the log.
    std::vector<std::string> OpenDamaged(const char *kind, const std::string &archive) {
        // The name of the loader is also the extension of the archive.
        folder_.Write(std::string("res.") + kind, archive);
        auto files = std::make_unique<KVFileSystem>();
        files->Init({{.loader = kind, .root = "res"}});
        EXPECT_FALSE(files->Open("a", false));
        std::vector<std::string> errors = lines_.Take();
        // Mounting may also log notes and warnings, so only the error lines are kept for counting.
        std::erase_if(errors, [](const std::string &line) { return !line.starts_with('E'); });
        return errors;
    }

    tests::TempFolder folder_;
    FsLines lines_;
};

// All kinds of archives must give the same files as the folder, with every opener, from the disk and from memory.
class EveryArchive : public ArchiveTest, public testing::WithParamInterface<std::tuple<const char *, const char *>> {};
INSTANTIATE_TEST_SUITE_P(KindsAndOpeners, EveryArchive,
                         testing::Combine(testing::Values("kpk", "wdf", "zip", "ppk"),
                                          testing::Values("cfile", "mmap", "sys")));

// Writes the same members as all four kinds of archive, but mounts only the one under test.
TEST_P(EveryArchive, OpensItsMembers) {
    auto [kind, opener] = GetParam();
    std::string text = Repeat("some text to be packed ", 500);
    TestMembers members = {{"ui\\main.xml", text, Compression::Stored}, {"a", "plain", Compression::Stored}};
    if (kind != std::string("wdf")) {
        // A zip holds bare deflate data, and the other two kinds hold zlib data. A wdf cannot hold
        // packed members, so it gets none.
        auto packed = kind == std::string("zip") ? Compression::Deflate : Compression::Zlib;
        members.push_back({"packed.txt", text, packed});
    }
    folder_.Write("res.kpk", BuildKpk(members));
    folder_.Write("res.wdf", BuildWdf(members));
    folder_.Write("res.zip", BuildZip(members));
    // The head names one sub-file. Its id has four different bytes, so a wrong byte order would
    // look for "04030201" and fail.
    folder_.Write("res.ppk", BuildPpkHead({0x04030201}));
    folder_.Write("01020304", BuildPpkSubFile(members));

    auto files = Mount(kind, 0, opener);
    // Reads without the cache, with it, and again after it was dropped. The results must not
    // differ.
    for (bool cached : {false, true, false}) {
        files->EnablePackageCache("./res." + std::string(kind), cached);
        for (const TestMember &member : members) {
            for (bool stream : {false, true}) {
                EXPECT_TRUE(files->Exists(member.path));
                auto file = files->Open(member.path, stream);
                ASSERT_TRUE(file) << member.path;
                // A packed member has to be unpacked into memory, so it is no stream even if one
                // was asked for.
                EXPECT_EQ(file->IsStream(), stream && member.compression == Compression::Stored);
                EXPECT_EQ(file->GetName(), member.path);
                // Comparing outside of the macro keeps a failure from printing the long text
                // twice.
                EXPECT_TRUE(Content(file) == member.data) << member.path;
            }
        }
    }
    // Members are found by their exact path: letter case and the separator count, even in a zip,
    // which stores "ui/main.xml". A folder such as "ui" is not a member.
    for (const char *path : {"A", "ui", "ui/main.xml", "ui\\MAIN.xml", "", "x\\a"}) {
        EXPECT_FALSE(files->Exists(path)) << path;
        EXPECT_FALSE(files->Open(path, false)) << path;
    }
    // Members of an archive have no time of their own, and -1 says so.
    EXPECT_EQ(files->GetLastWriteTime("a"), -1);
}

TEST_F(ArchiveTest, MountsArchivesAtTheirPath) {
    // Each member contains the path of its archive, so the content tells which archive has
    // answered.
    auto archive = [&](const std::string &path, const std::string &member) {
        folder_.Write(path, BuildKpk({{member, path}, {"same", path}}));
    };
    archive("res.kpk", "maps\\town\\x");
    archive("res/maps.kpk", "y");
    archive("res/maps/town.kpk", "x");
    archive("res/maps/my town.kpk", "x");
    archive("res/a/b/c.kpk", "z");
    archive("res/no.KPK", "x");
    // The link makes the archives of "maps" reachable under a second path. The other link leads
    // nowhere and must not disturb the search for archives.
    std::filesystem::create_directory_symlink(folder_.Path() / "res/maps", "res/link");
    std::filesystem::create_symlink("nowhere", "res/broken.kpk");

    struct Case {
        const char *path;
        int depth; // smallest depth at which the file is found
        const char *archive;
    };
    // The depth counts the parts of the path below "res": a/b/c.kpk needs 3. The member x of
    // town.kpk would also match the first path from depth 2 on, but the archive of the root goes
    // first. The extension in no.KPK has the wrong case, so its depth of 9 is never reached.
    const Case cases[] = {
        {"maps\\town\\x", 0, "res.kpk"},
        {"same", 0, "res.kpk"},
        {"maps\\y", 1, "res/maps.kpk"},
        {"maps\\same", 1, "res/maps.kpk"},
        {"maps\\town\\same", 2, "res/maps/town.kpk"},
        {"link\\town\\x", 2, "res/maps/town.kpk"},
        {"a\\b\\c\\z", 3, "res/a/b/c.kpk"},
        {"no\\x", 9, ""},
    };
    for (int depth = 0; depth <= 3; ++depth) {
        auto files = Mount("kpk", depth);
        for (const Case &c : cases) {
            bool found = depth >= c.depth;
            EXPECT_EQ(Content(files->Open(c.path, false)), found ? c.archive : "<none>") << c.path << " " << depth;
            EXPECT_EQ(files->Exists(c.path), found) << c.path << " " << depth;
        }
    }
    // A negative depth leaves out even the archive of the root itself.
    EXPECT_FALSE(Mount("kpk", -1)->Exists("same"));
}

TEST_F(ArchiveTest, ReloadReadsTheNewArchive) {
    folder_.Write("res.kpk", BuildKpk({{"a", "old"}}));
    for (const char *opener : {"os", "mmap"}) {
        auto files = Mount("kpk", 0, opener);
        auto stream = files->Open("a", true);
        folder_.Write("new", BuildKpk({{"a", "new!"}, {"b", "b"}}));
        // Renaming replaces the name in the folder but leaves the old file intact for those who
        // have it open. Writing into the archive in place could change the bytes under an open
        // handle or mapping.
        std::filesystem::rename("new", "res.kpk");
        // Until the reload, the loader keeps using the archive that it opened at the start.
        EXPECT_EQ(Content(files->Open("a", false)), "old") << opener;
        EXPECT_TRUE(files->Reload("res"));
        EXPECT_EQ(Content(files->Open("a", false)), "new!") << opener;
        // The stream was opened before the reload and has to keep the old archive alive by itself.
        EXPECT_EQ(Content(stream), "old") << opener;
        EXPECT_TRUE(files->Unload("res"));
        EXPECT_FALSE(files->Exists("a"));
        // Puts the old archive back for the next opener.
        folder_.Write("new", BuildKpk({{"a", "old"}}));
        std::filesystem::rename("new", "res.kpk");
    }
}

// Reload and Unload also accept the path of one archive, without its extension.
TEST_F(ArchiveTest, ReloadsAndUnloadsASingleArchive) {
    folder_.Write("res/Maps/Town.kpk", BuildKpk({{"a", "old"}}));
    folder_.Write("res/other.kpk", BuildKpk({{"a", "other"}}));
    auto files = Mount("kpk", 2);
    folder_.Write("res/Maps/Town.kpk", BuildKpk({{"a", "new!"}}));
    // This archive did not exist when the folder was mounted, so the reload has to add it.
    folder_.Write("res/Maps/Came.kpk", BuildKpk({{"a", "came"}}));
    // The letter case differs from the names on disk here, but the members below need the case of
    // the folder, as in "Maps\\Town\\a".
    for (const char *path : {"res/maps/town", "res/maps/came"}) EXPECT_TRUE(files->Reload(path)) << path;
    EXPECT_EQ(Content(files->Open("Maps\\Town\\a", false)), "new!");
    EXPECT_EQ(Content(files->Open("Maps\\Came\\a", false)), "came");
    EXPECT_TRUE(files->Unload("res/maps/town"));
    // Nothing is left to unload the second time, which is reported as false.
    EXPECT_FALSE(files->Unload("res/maps/town"));
    EXPECT_FALSE(files->Exists("Maps\\Town\\a"));
    EXPECT_TRUE(files->Exists("other\\a"));
    // None of these leads to an archive: the first does not exist, the second lies at depth 3
    // while 2 were mounted, and the third is outside of the root.
    for (const char *path : {"res/maps/none", "res/too/deep/town", "elsewhere"})
        EXPECT_FALSE(files->Reload(path)) << path;
}

TEST_F(ArchiveTest, KpkSupportsAllCompressions) {
    std::string noise;
    // A linear congruential generator that wraps at 32 bits. The top byte is taken because the low
    // bits of such a generator repeat quickly. The first value is 1664525 + 1013904223 =
    // 1015568748, whose top byte is 60.
    for (uint32_t i = 0, x = 1; i < 3000; ++i) noise += char((x = x * 1664525 + 1013904223) >> 24);
    // Joins text that packs well, noise that does not, a very long run, and a repetition of the
    // noise from 103,000 bytes before. That is further back than LZ4 (65,535) and deflate (32,768)
    // can refer to.
    std::string text = Repeat("<node/>", 3000) + noise + std::string(100'000, 'x') + noise.substr(0, 300);
    TestMembers members;
    // The decimal code is the name of the member, so a failure shows which compression it was.
    for (uint32_t code = 0; code <= 11; ++code) members.push_back({std::to_string(code), text, Compression(code)});
    members.push_back({"12", "x", Compression::Stored});
    std::string archive = BuildKpk(members);
    // Sets an unknown compression in the index entry of the last member.
    uint32_t hash = common::HashString("12");
    // The index comes after the data, so the last place with these bytes is the entry and not a
    // chance match in the packed data.
    size_t entry = archive.rfind(std::string(reinterpret_cast<const char *>(&hash), 4));
    // The code follows six fields of 4 bytes. Changing its lowest byte is enough.
    archive[entry + 24] = 12;
    folder_.Write("res.kpk", archive);

    auto files = Mount("kpk");
    for (uint32_t code = 0; code <= 11; ++code)
        EXPECT_TRUE(Content(files->Open(std::to_string(code), false)) == text) << code;
    EXPECT_THAT(lines_.Take(), IsEmpty());
    EXPECT_FALSE(files->Open("12", false));
    EXPECT_THAT(lines_.Take(), ElementsAre("E Unsupported compress type 12"));
}

// With the coded flag at 0, the loader has to compare the sizes: equal ones mean stored data, and
// different ones mean zlib.
TEST_F(ArchiveTest, KpkWithoutCodesDetectsCompressionBySize) {
    std::string text = Repeat("text", 100);
    folder_.Write("res.kpk", BuildKpk({{"z", text, Compression::Zlib}, {"s", text}}, 0));
    auto files = Mount("kpk");
    EXPECT_EQ(Content(files->Open("z", false)), text);
    EXPECT_EQ(Content(files->Open("s", false)), text);
}

TEST_F(ArchiveTest, ReadsStreamedZips) {
    const std::string text = Repeat("text ", 99);
    // Flag 8 leaves the sizes in the local headers at zero, so "a" and "b" can be read only with
    // the help of the directory.
    const std::string zip = BuildZip({{"folder/", ""}, {"a", text, Compression::Deflate}, {"b", "stored"}}, 8);
    folder_.Write("res.zip", zip);
    auto files = Mount("zip", 0);
    EXPECT_EQ(Content(files->Open("a", false)), text);
    EXPECT_EQ(Content(files->Open("b", true)), "stored");

    lines_.Take();
    // Without the record at the end.
    folder_.Write("res.zip", BuildZip({{"whole", "x"}}).substr(0, 39) + zip.substr(0, zip.size() - 22));
    // The 39 bytes are one complete member: a header of 30, "whole" with 5, "ext" with 3 and "x"
    // with 1. The end record of 22 bytes is cut off, so the loader has to go from header to
    // header. It gets past "whole", whose sizes are known, and stops at "folder/", whose sizes are
    // zero.
    files->Reload("res");
    EXPECT_THAT(lines_.Take(), Contains(HasSubstr("does not tell the size of folder/")));
    EXPECT_TRUE(files->Exists("whole"));
}

TEST_F(ArchiveTest, ZipRefusesUnsupportedMembers) {
    folder_.Write("res.zip", BuildZip({{"a", "x"}}, 1));
    auto files = Mount("zip");
    // The member is listed in spite of its flag, and is refused only when it is opened.
    EXPECT_TRUE(files->Exists("a"));
    EXPECT_FALSE(files->Open("a", true));
    EXPECT_THAT(lines_.Take(),
                ElementsAre(testing::MatchesRegex("E File a in package .*res.zip opener cfile is encrypted!")));

    folder_.Write(
        "res.zip",
        BuildZip({{"first", "1"}, {"ui\\a", Repeat("x", 99), Compression::Lz4}, {"empty", ""}, {"last", "2"}}));
    files = Mount("zip");
    EXPECT_FALSE(files->Open("ui\\a", false));
    // The message has the name as the zip stores it, with '/', although it was opened with '\\'.
    EXPECT_THAT(lines_.Take(), ElementsAre("E Compress method 12 is not available for file ui/a"));
    EXPECT_TRUE(files->Exists("first") && files->Exists("last"));
    // A member without data is left out of the index, and the members around it are still found.
    EXPECT_FALSE(files->Exists("empty"));
}

TEST_F(ArchiveTest, PpkUsesTheNewestSubFile) {
    // Later ids win: both sub-files have an "a", and the one in the second must be used.
    folder_.Write("res.ppk", BuildPpkHead({1, 0xAB000000}));
    // The hash of one name is negative, because the index is sorted by signed values.
    folder_.Write("01000000", BuildPpkSubFile({{"a", "old"}, {"b", "b"}, {"c", "c"}, {"d", "d"}}));
    folder_.Write("000000ab", BuildPpkSubFile({{"a", "new"}, {"e", Repeat("e", 50), Compression::Zlib}}));
    auto files = std::make_unique<KVFileSystem>();
    files->Init({{.loader = "ppk", .root = "res"}});
    // The sub-files have 4 + 2 = 6 records, but only 5 different names.
    EXPECT_THAT(lines_.Take(), Contains("0 GetPPK indice: 6:5"));
    std::string all;
    for (const char *path : {"a", "b", "c", "d"}) all += Content(files->Open(path, false));
    EXPECT_EQ(all, "newbcd");
    EXPECT_EQ(Content(files->Open("e", true)), Repeat("e", 50));
    files->EnablePackageCache("res.ppk", true);
    EXPECT_THAT(lines_.Take(), Contains("W PPK package do not support cache"));

    std::filesystem::remove("000000ab");
    EXPECT_THAT(OpenDamaged("ppk", BuildPpkHead({1, 0xAB000000})), ElementsAre(HasSubstr("000000ab open failed")));
    // As a little-endian count this is 2147483519 records, in a file of only 4 bytes.
    folder_.Write("000000ab", "\x7F\xFF\xFF\x7F");
    EXPECT_THAT(OpenDamaged("ppk", BuildPpkHead({1, 0xAB000000})), ElementsAre(StartsWith("E Read ppk subfile ")));
    // The magic is right, so the head is refused because of its checksum.
    EXPECT_THAT(OpenDamaged("ppk", "KVPP" + std::string(100, 0)), ElementsAre(HasSubstr(" verify failed!")));
}

// A damaged archive must cause one line in the log, either when the archive is opened, or when the file in it is.
TEST_F(ArchiveTest, LogsDamagedArchivesOnce) {
    std::string text = Repeat("text", 500);
    std::string kpk = BuildKpk({{"a", text, Compression::Zlib}});
    std::string wdf = BuildWdf({{"a", text}});
    std::string zip = BuildZip({{"a", text, Compression::Deflate}});
    std::string storedZip = BuildZip({{"a", text}});
    // Both archives have a single member, so the index is their last entry: 28 bytes in a kpk and
    // 16 in a wdf.
    size_t kpkEntry = kpk.size() - 28, wdfEntry = wdf.size() - 16;
    // The largest positive signed number, 2147483647, in little-endian order. Adding an offset or
    // a header to it overflows 32 signed bits.
    const std::string big = "\xFF\xFF\xFF\x7F";

    struct Case {
        const char *what, *kind;
        std::string archive;
        size_t at;
        std::string bytes;
    };
    // The offsets follow the layouts of the builders. The packed data of the kpk starts at 24 and
    // that of the zip at 30 + 1 + 3 = 34, so 60 and 40 lie inside of it. In the zip, 18 and 22 are
    // the packed size and the size in the local header.
    const Case cases[] = {
        {"magic", "kpk", kpk, 0, "X"},
        {"no members", "kpk", kpk, 4, std::string(4, 0)},
        {"too many members", "kpk", kpk, 4, big},
        {"index outside", "kpk", kpk, 20, big},
        {"member outside", "kpk", kpk, kpkEntry + 4, big},
        {"packed size outside", "kpk", kpk, kpkEntry + 8, big},
        {"huge size", "kpk", kpk, kpkEntry + 12, big},
        {"size too small", "kpk", kpk, kpkEntry + 12, std::string("\1\0\0\0", 4)},
        {"damaged data", "kpk", kpk, 60, "XXXX"},
        {"stored with two sizes", "kpk", kpk, kpkEntry + 24, std::string(1, 0)},
        {"too many members", "wdf", wdf, 4, big},
        {"member outside", "wdf", wdf, wdfEntry + 8, big},
        {"not a zip", "zip", zip, 0, "X"},
        {"member outside", "zip", zip, 18, big},
        {"huge size", "zip", zip, 22, big},
        {"damaged data", "zip", zip, 40, "XXXX"},
        {"stored with two sizes", "zip", storedZip, 22, std::string("\1\0\0\0", 4)},
    };
    // Each case is copied, because the replacement changes its archive. It overwrites as many
    // bytes as it inserts, so the later offsets stay valid.
    for (Case c : cases) {
        c.archive.replace(c.at, c.bytes.size(), c.bytes);
        EXPECT_THAT(OpenDamaged(c.kind, c.archive), testing::SizeIs(1)) << c.kind << ": " << c.what;
    }
    // One byte less than the header of 24 bytes.
    EXPECT_THAT(OpenDamaged("kpk", kpk.substr(0, 23)), testing::SizeIs(1));
}

// Several threads read an archive while its cache is created and deleted. Mainly for the thread sanitizer.
TEST_F(ArchiveTest, ThreadsCanReadTheSameArchive) {
    TestMembers members;
    // Odd members are packed and even ones are stored, so both ways of reading run at the same
    // time.
    for (int i = 0; i < 20; ++i)
        members.push_back(
            {std::to_string(i), Repeat(std::to_string(i), 200), i % 2 ? Compression::Zlib : Compression::Stored});
    folder_.Write("res.kpk", BuildKpk(members));
    auto files = Mount("kpk");
    std::atomic<int> rounds = 0, wrong = 0;
    auto read = [&] {
        for (int round = 0; round < 50; ++round, ++rounds)
            for (const TestMember &member : members)
                if (Content(files->Open(member.path, round % 2)) != member.data) ++wrong;
    };
    std::thread first(read), second(read);
    // Two threads with 50 rounds each make 100, so the changes go on until both have finished
    // reading.
    for (bool on = true; rounds < 100; on = !on) {
        files->EnablePackageCache("res.kpk", on);
        files->Reload("res");
    }
    first.join();
    second.join();
    EXPECT_EQ(wrong, 0);
}

} // namespace
} // namespace kivo::filesystem
