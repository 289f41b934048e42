#include "engine/filesystem/KVFileLoader.h"
#include "engine/filesystem/KVFileLoaderCreatorRegistry.h"
#include "engine/filesystem/KVRealFileOpenerRegistry.h"
#include "tests/engine/filesystem/Support.h"
#include "tests/support/TempFolder.h"

namespace kivo::filesystem {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

std::string EnginePath(std::filesystem::path path) {
    std::string text = path.string();
    std::replace(text.begin(), text.end(), '/', '\\');
    return text;
}

TEST(Openers, AreFoundByTag) {
    auto &registry = KVRealFileOpenerRegistry::Instance();
    EXPECT_TRUE(registry.Find("cfile"));
    EXPECT_EQ(registry.Find("os"), registry.Find("cfile"));
    EXPECT_FALSE(registry.Find("OS"));

    FsLines lines;
    EXPECT_FALSE(registry.Register(nullptr));
    EXPECT_FALSE(registry.Register(registry.Find("mmap")));
    EXPECT_THAT(lines.Take(), ElementsAre("E Cannot register null opener!",
                                          "E KVRealFileOpener with tag mmap has already been registered!"));
}

TEST(Openers, ReturnAbsolutePaths) {
    tests::TempFolder folder;
    FsLines lines;
    auto opener = KVRealFileOpenerRegistry::Instance().Find("os");
    std::string here = EnginePath(folder.Path());
    EXPECT_EQ(opener->GetAbsolutePath("a/./b/"), here + "\\a\\b");
    EXPECT_EQ(opener->GetAbsolutePath("a\\..\\..\\b"), EnginePath(folder.Path().parent_path()) + "\\b");
    EXPECT_EQ(opener->GetAbsolutePath("/x//../Y"), "\\Y");
    EXPECT_EQ(opener->GetAbsolutePath("/"), "\\");
    EXPECT_THAT(lines.Take(), IsEmpty());
    EXPECT_EQ(opener->GetAbsolutePath("/x/../../y"), "");
    EXPECT_THAT(lines.Take(), ElementsAre("E Invalid path /x/../../y!"));
}

TEST(Openers, DescribeFilesAndFolders) {
    tests::TempFolder folder;
    folder.Write("Dir/file", "x");
    std::filesystem::create_symlink("nowhere", "Dir/broken");
    std::filesystem::create_directory_symlink(folder.Path() / "Dir", "link");
    FsLines lines;
    auto opener = KVRealFileOpenerRegistry::Instance().Find("os");
    EXPECT_TRUE(opener->IsDirectory("dir") && opener->IsFile("DIR\\FILE"));
    EXPECT_FALSE(opener->IsFile("Dir") || opener->IsDirectory("Dir/file") || opener->IsFile("Dir/broken"));
    EXPECT_GT(opener->GetLastWriteTime("Dir/file"), 1'500'000'000);
    EXPECT_EQ(opener->GetLastWriteTime("none"), -1);

    // The paths begin with the requested name, even if it is a link.
    std::string link = EnginePath(folder.Path() / "link");
    EXPECT_THAT(opener->ListDirectory("link"), UnorderedElementsAre(link + "\\file", link + "\\broken"));
    EXPECT_THAT(opener->ListDirectory("Dir/file"), IsEmpty());

    folder.Write("dir/other", "");
    folder.Write("dir/file", "y");
    EXPECT_THAT(opener->ListDirectory("DIR"),
                UnorderedElementsAre(EnginePath(folder.Path() / "DIR\\file"), EnginePath(folder.Path() / "DIR\\broken"),
                                     EnginePath(folder.Path() / "DIR\\other")));
    std::filesystem::remove_all("dir");

    EXPECT_TRUE(opener->CreateDirectories("dir\\new\\deep"));
    EXPECT_TRUE(std::filesystem::is_directory("Dir/new/deep"));
    EXPECT_THAT(lines.Take(), IsEmpty());
    EXPECT_FALSE(opener->CreateDirectories("Dir"));
    EXPECT_THAT(lines.Take(), ElementsAre("W Failed to create directories Dir, reason Success"));
}

TEST(LoaderKinds, AreFoundByTag) {
    auto &registry = KVFileLoaderCreatorRegistry::Instance();
    for (const char *tag : {"discrete", "kpk", "wdf", "zip", "ppk"}) {
        ASSERT_TRUE(registry.Find(tag)) << tag;
        EXPECT_EQ(registry.Find(tag)->GetTag(), tag);
    }
    EXPECT_FALSE(registry.Find("os"));
}

TEST(LoaderKinds, CreateLoadersOnlyForValidRoots) {
    struct Kind final : KVFileLoaderCreator {
        struct Loader final : KVFileLoader {
            std::shared_ptr<KVFile> Open(const std::string &, bool) override { return {}; }
            bool Exists(const std::string &) override { return false; }
            int64_t GetLastWriteTime(const std::string &) override { return -1; }
            void Reload() override {}
            void Unload() override {}
            void EnableCache(const std::string &, bool) override {}
            bool DoInit(const std::shared_ptr<KVRealFileOpener> &, std::string &root, int32_t) override {
                root += "!";
                return root != "bad!";
            }
        };
        std::string GetTag() const override { return "test"; }
        std::shared_ptr<KVFileLoader> Create() const override { return std::make_shared<Loader>(); }
    } kind;
    auto opener = KVRealFileOpenerRegistry::Instance().Find("os");
    EXPECT_FALSE(kind.CreateLoader(opener, "bad", 1));
    auto loader = kind.CreateLoader(opener, "good", 1);
    ASSERT_TRUE(loader);
    EXPECT_FALSE(loader->Init(nullptr, "other", 2));
    EXPECT_EQ(loader->GetRoot(), "good!");
    EXPECT_EQ(loader->GetOpener(), opener);
    EXPECT_EQ(loader->GetDepth(), 1);
}

TEST(LogSink, GetsFormattedAndTruncatedText) {
    FsLogError("%s", "nobody listens");
    FsLines lines;
    FsLogWarning("%s", "100%d");
    FsLogError("%s", std::string(2000, 'x').c_str());
    EXPECT_THAT(lines.Take(), ElementsAre("W 100%d", "E " + std::string(1023, 'x')));
}

} // namespace
} // namespace kivo::filesystem
