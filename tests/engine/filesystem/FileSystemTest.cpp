/*
 * Tests KVFileSystem with plain folders, and then KVFileCache alone with a clock that the tests
 * move by hand. A path goes first to the cache, if that is enabled, and then to the loaders in the
 * order in which they were given to Init. Files can therefore outlive a change on the disk until
 * an entry is removed, or until a reload clears the cache. The cache tests cover the limits for
 * age and size, the epoch that keeps outdated files out, and files that are still in use.
 */
#include "engine/filesystem/KVFileCache.h"
#include "engine/filesystem/KVFileLoader.h"
#include "engine/filesystem/KVFileSystem.h"
#include "engine/filesystem/KVMemoryFile.h"
#include "tests/engine/filesystem/Support.h"
#include "tests/support/TempFolder.h"

#include <atomic>
#include <thread>

namespace kivo::filesystem {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

// The file system is declared last and so destroyed first, while its folder still exists.
class FileSystemTest : public testing::Test {
protected:
    tests::TempFolder folder_;
    FsLines lines_;
    KVFileSystem files_;
};

TEST_F(FileSystemTest, OpensFilesFromTheFirstLoaderThatHasThem) {
    folder_.Write("one/both.txt", "first");
    folder_.Write("two/both.txt", "second");
    folder_.Write("two/sub/only.txt", "only");
    // Before Init there are no loaders, so nothing is found, and asking is allowed.
    EXPECT_FALSE(files_.Exists("both.txt"));
    EXPECT_FALSE(files_.Open("both.txt", false));
    ASSERT_TRUE(files_.Init({{.root = "one"}, {.root = "two"}}));

    EXPECT_EQ(Content(files_.Open("both.txt", false)), "first");
    EXPECT_EQ(Content(files_.Open("sub\\only.txt", false)), "only");
    EXPECT_TRUE(files_.Exists("sub\\only.txt"));
    EXPECT_GT(files_.GetLastWriteTime("sub\\only.txt"), 0);
    EXPECT_EQ(files_.GetLastWriteTime("none"), -1);
    // Folders are not files, and neither is a path that ends in a dot.
    for (const char *path : {"sub", "", ".", "none", "sub\\."}) {
        EXPECT_FALSE(files_.Exists(path)) << path;
        EXPECT_FALSE(files_.Open(path, false)) << path;
    }

    auto stream = files_.Open("sub\\only.txt", true);
    ASSERT_TRUE(stream && stream->IsStream());
    EXPECT_EQ(stream->GetName(), "sub\\only.txt");
    EXPECT_EQ(Content(stream), "only");
}

// An entry with an unknown opener or loader is skipped with a warning. Init fails only if no entry
// is left, and after such a failure it can be called again.
TEST_F(FileSystemTest, SkipsUnknownOpenersAndLoaders) {
    EXPECT_FALSE(files_.Init({}));
    EXPECT_FALSE(files_.Init({{.opener = "tape"}, {.loader = "punched"}}));
    EXPECT_THAT(lines_.Take(),
                ElementsAre("W RealFileOpener tape not found!", "W FileLoaderCreator punched not found!"));
    // The first entry is skipped, so the second becomes loader 0 and the count below is 1. Its
    // root does not exist yet and is created.
    EXPECT_TRUE(files_.Init({{.opener = "tape"}, {.root = "new/folder", .depth = 3}}));
    EXPECT_TRUE(std::filesystem::is_directory("new/folder"));
    lines_.Take();
    EXPECT_FALSE(files_.Init({{.root = "other"}}));
    EXPECT_THAT(lines_.Take(), ElementsAre("E KVFileSystem has already been initialized!"));
    EXPECT_EQ(files_.GetLoaderCount(), 1u);
    EXPECT_FALSE(files_.GetLoader(1));
}

// The loader is kept although its root is refused, so Init succeeds, but no file can be reached
// through it.
TEST_F(FileSystemTest, RefusesARootAboveTheTopFolder) {
    EXPECT_TRUE(files_.Init({{.root = "/../etc"}}));
    EXPECT_THAT(lines_.Take(), Contains("0 KVDiscreteFileLoader opener cfile, root /../etc is not existence or "
                                        "directory."));
    // A reload looks at the root again and must come to the same result.
    files_.ReloadAll();
    EXPECT_FALSE(files_.Exists("etc\\passwd"));
    EXPECT_FALSE(files_.Exists("passwd"));
}

TEST_F(FileSystemTest, RefusesARootThatIsAFile) {
    folder_.Write("file", "x");
    EXPECT_TRUE(files_.Init({{.root = "./file"}}));
    std::string root = (folder_.Path() / "file").string();
    // The log shows the full path with '\\', also for a root that was given as "./file".
    std::ranges::replace(root, '/', '\\');
    EXPECT_THAT(lines_.Take(),
                Contains("0 KVDiscreteFileLoader opener cfile, root " + root + " is not existence or directory."));
    EXPECT_FALSE(files_.Open("file", false));
}

TEST_F(FileSystemTest, CacheWorksWithoutTheDisk) {
    folder_.Write("res/f", "old");
    ASSERT_TRUE(files_.Init({{.root = "res"}}));
    files_.EnableFileCache(true);
    EXPECT_EQ(Content(files_.Open("f", true)), "old"); // a stream is not kept
    folder_.Write("res/f", "new");
    auto first = files_.Open("f", false);
    // The first open was a stream and left nothing in the cache, so the changed file is read from
    // the disk. This time it is kept.
    EXPECT_EQ(Content(first), "new");
    folder_.Write("res/f", "newer");
    auto second = files_.Open("f", true);
    // The cache answers a request for a stream too, with a file in memory. It shares the bytes of
    // the first file but has its own position.
    EXPECT_FALSE(second->IsStream());
    EXPECT_EQ(second->GetBuffer(), first->GetBuffer());
    EXPECT_EQ(second->Tell(), 0u);

    // Opens the file with another spelling, which must not leave a second entry behind. Removing
    // "f" has to be enough for both spellings to read the disk again.
    files_.Open("F", false);
    folder_.Write("res/f", "newest");
    EXPECT_TRUE(files_.RemoveCacheEntry("f"));
    EXPECT_FALSE(files_.RemoveCacheEntry("f"));
    for (const char *spelling : {"f", "F"}) EXPECT_EQ(Content(files_.Open(spelling, false)), "newest");
    files_.EnableFileCache(false);
    std::filesystem::remove("res/f");
    // Disabling the cache must also forget its files, or the deleted file would still seem to
    // exist.
    EXPECT_FALSE(files_.Exists("f"));
}

TEST_F(FileSystemTest, ReloadsAndUnloadsByRoot) {
    folder_.Write("a/f", "a");
    folder_.Write("b/g", "b");
    ASSERT_TRUE(files_.Init({{.root = "a"}, {.root = "b"}}));
    files_.EnableFileCache(true);
    // The root was given as "a", and "./a" must lead to the same loader.
    files_.Unload("./a");
    EXPECT_FALSE(files_.Exists("f"));
    EXPECT_TRUE(files_.Open("g", false));
    std::filesystem::remove("b/g");
    EXPECT_TRUE(files_.Exists("g")); // still cached
    // Reloading one root clears the cache for the others too, so the deleted "g" is gone as well.
    files_.Reload("a");
    EXPECT_TRUE(files_.Exists("f"));
    EXPECT_FALSE(files_.Exists("g"));
    // Loaders are numbered in the order of Init, so 0 is the one for "a".
    files_.UnloadLoader(0);
    EXPECT_FALSE(files_.Exists("f"));
    files_.ReloadLoader(0);
    EXPECT_TRUE(files_.Exists("f"));
}

// Other threads read files while the cache and the loaders change. Mainly for the thread sanitizer.
TEST_F(FileSystemTest, ThreadsCanReadDuringChanges) {
    for (int i = 0; i < 20; ++i) folder_.Write("res/" + std::to_string(i), std::string(1000, char('a' + i)));
    ASSERT_TRUE(files_.Init({{.root = "res"}}));
    std::atomic<bool> stop = false;
    std::atomic<int> wrong = 0, found = 0;
    auto read = [&] {
        while (!stop) {
            for (int i = 0; i < 20; ++i) {
                auto file = files_.Open(std::to_string(i), i % 3 == 0);
                if (!file) continue; // unloaded just now
                ++found;
                // A missing file is fine in this test, but a file that was opened must be
                // complete, even if its loader is unloaded during the read.
                if (Content(file) != std::string(1000, char('a' + i))) ++wrong;
            }
        }
    };
    std::thread first(read), second(read);
    // Goes on until the readers have found 1000 files, because 100 quick changes could be over
    // before they have read anything.
    for (int i = 0; i < 100 || found < 1000; ++i) {
        files_.EnableFileCache(i % 4 != 0);
        // A negative age drops even the files that were used just now, unless someone holds them.
        files_.RearrangeCache(-1, 0);
        files_.Unload("res");
        files_.Reload("res");
        std::this_thread::yield();
    }
    stop = true;
    first.join();
    second.join();
    EXPECT_EQ(wrong, 0);
}

class FileCacheTest : public testing::Test {
protected:
    // At 1,048,576 bytes for a megabyte, one file is about 0.57 MB, so the size limits fall
    // between whole files.
    static constexpr uint32_t kSize = 600'000;
    // Static, so that the clock function needs no capture. It is not reset between tests, which is
    // fine because only differences count.
    static inline KVFileCache::Clock::time_point now_;
    FileCacheTest() { cache_.Enable(true); }

    // Adds a file and then lets 10 seconds pass, so files that are added in a row have different
    // ages.
    void Add(const char *path) {
        cache_.Add(path, KVMemoryFile::Create(kSize), cache_.GetEpoch());
        now_ += std::chrono::seconds(10);
    }
    // Lists what is left by removing it, which also empties the cache for the next case.
    std::string Cached() {
        std::string paths;
        for (const char *path : {"a", "b", "c", "d"})
            if (cache_.Remove(path)) paths += path;
        return paths;
    }

    KVFileCache cache_ = KVFileCache([] { return now_; });
    FsLines lines_;
};

TEST_F(FileCacheTest, LimitsAgeAndSize) {
    struct Case {
        int seconds, megabytes;
        const char *left;
    };
    // Last used 40, 30, 20, and 10 seconds ago. One megabyte holds one of the files, and two megabytes hold three.
    const Case cases[] = {{0, 0, "abcd"}, {25, 0, "cd"}, {30, 0, "bcd"}, {0, 2, "bcd"},     {0, 1, "d"},
                          {25, 2, "cd"},  {25, 1, "d"},  {-60, 0, ""},   {0, 4096, "abcd"}, {1000, 5000, "abcd"}};
    for (const Case &c : cases) {
        for (const char *path : {"a", "b", "c", "d"}) Add(path);
        cache_.Rearrange(std::chrono::seconds(c.seconds), c.megabytes);
        EXPECT_EQ(Cached(), c.left) << c.seconds << " s, " << c.megabytes << " MB";
    }
    for (const char *path : {"a", "b"}) Add(path);
    // At this point "b" was used 295 seconds ago, so the default age must lie between the two.
    now_ += std::chrono::seconds(285); // a: 305 seconds ago
    cache_.Rearrange({}, 0);
    EXPECT_EQ(Cached(), "b");
}

// A file that was read before a clear may be outdated when it arrives. The caller takes the epoch
// before reading, and Add refuses the file if a clear came in between.
TEST_F(FileCacheTest, RefusesFilesFromBeforeAClear) {
    KVFileCache::Epoch before = cache_.GetEpoch();
    cache_.Clear();
    EXPECT_FALSE(cache_.Add("a", KVMemoryFile::Create(1), before));
    cache_.Enable(false);
    EXPECT_FALSE(cache_.Add("a", KVMemoryFile::Create(1), cache_.GetEpoch()));
    cache_.Enable(true);
    EXPECT_FALSE(cache_.Find("a"));
}

TEST_F(FileCacheTest, KeepsFilesThatAreInUse) {
    // The test keeps this pointer, which is what locks the entry. The file has exactly 1 MB, as
    // the log shows below.
    auto file = KVMemoryFile::Create(1 << 20);
    EXPECT_TRUE(cache_.Add("a", file, cache_.GetEpoch()));
    // A path that is already cached keeps its first file.
    EXPECT_FALSE(cache_.Add("a", KVMemoryFile::Create(1), cache_.GetEpoch()));
    Add("b");
    auto clone = cache_.Find("b")->Clone(); // a clone does not lock the file in the cache
    // Both files are too old for this limit, but only "b" can go. It frees 600,000 / 1,048,576 =
    // 0.572205 MB.
    cache_.Rearrange(std::chrono::seconds(-1), 1);
    EXPECT_THAT(lines_.Take(),
                ElementsAre("0 File \"a\" is locked!", "0 [FILE CACHE] Locked size: 1.000000(MB)",
                            "0 [FILE CACHE] Cached size: 0.000000(MB)", "0 [FILE CACHE] Freed size: 0.572205(MB)"));
    EXPECT_EQ(cache_.Find("a"), file);
    // The clone shares the bytes and keeps them alive after the entry is gone.
    EXPECT_EQ(clone->GetSize(), kSize);
}

} // namespace
} // namespace kivo::filesystem
