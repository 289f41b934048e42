#include "engine/filesystem/KVFileLoader.h"
#include "engine/framework/Thread.h"
#include "engine/game/files/FileSystemMgr.h"
#include "engine/game/files/ResFileSystem.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

namespace kivo::game {
namespace {

std::string Content(const FilePtr &file) {
    if (!file) return "<none>";
    std::string content(file->GetSize(), '?');
    content.resize(file->Read(content.data(), uint32_t(content.size())));
    return content;
}

class GameFileSystemTest : public testing::Test {
protected:
    void SetUp() override {
        folder_.Write("res/ui/a.txt", "hello");
        folder_.Write("secret.txt", "outside");
        ASSERT_TRUE(files_.GetFiles().Init({{.root = "res"}, {.root = "more"}}));
    }

    tests::TempFolder folder_;
    tests::CapturedLog log_;
    FileSystemMgr mgr_;
    FileSystem &files_ = mgr_.Get("res");
    ResFileSystem resources_ = ResFileSystem(files_);
};

TEST_F(GameFileSystemTest, OpensAnyFormOfAPathInsideTheRoot) {
    for (const char *path : {"ui/a.txt", "ui\\a.txt", "./ui//x/../a.txt", "/UI/A.txt"}) {
        EXPECT_TRUE(files_.Exists(path)) << path;
        EXPECT_EQ(Content(files_.Open(path)), "hello") << path;
    }
    for (const char *path : {"../secret.txt", "ui/../../secret.txt", "..\\secret.txt", "", "ui", "c:ui/a.txt"}) {
        EXPECT_FALSE(files_.Exists(path)) << path;
        EXPECT_FALSE(files_.Open(path)) << path;
        EXPECT_FALSE(mgr_.Open("res", path)) << path;
    }
    EXPECT_FALSE(resources_.Open((folder_.Path() / "secret.txt").string()));
    const std::string absolute = (folder_.Path() / "res/ui/a.txt").string();
    EXPECT_EQ(Content(resources_.Open(absolute)), "hello");
    std::string normal;
    resources_.NormalizePath(normal, absolute);
    EXPECT_EQ(normal, "ui\\a.txt");
    FileSystem &capitals = mgr_.Get("capitals"); // kivo.xml may use another letter case
    ASSERT_TRUE(capitals.GetFiles().Init({{.root = "RES"}}));
    EXPECT_EQ(Content(capitals.Open(absolute)), "hello");

    FilePtr stream = files_.Open("ui/a.txt", true);
    EXPECT_TRUE(stream->IsStream());
    EXPECT_EQ(stream->GetData(), nullptr);
    EXPECT_TRUE(stream->Seek(-2, SeekOrigin::End));
    EXPECT_EQ(stream->Tell(), 3u);
    FilePtr whole = files_.Open("ui/a.txt");
    std::shared_ptr<const char> data = whole->GetSharedData();
    whole.reset();
    EXPECT_STREQ(data.get(), "hello");
}

TEST_F(GameFileSystemTest, LogsOnceThatAPathCannotContainSpaces) {
    folder_.Write("res/ui/my panel.txt", "hello");
    log_.Clear();
    EXPECT_FALSE(files_.Exists("ui/your panel.txt"));
    for (int i = 0; i < 2; ++i) EXPECT_FALSE(files_.Exists("ui/my panel.txt") || files_.Open("ui\\my panel.txt"));
    ASSERT_EQ(log_.Lines().size(), 1u);
    EXPECT_TRUE(log_.Has("res/ui/my panel.txt: a path cannot contain spaces"));
}

TEST_F(GameFileSystemTest, ClearsCachedFilesThatAreNotInUse) {
    files_.EnableFileCache(true);
    FilePtr held = files_.Open("ui/a.txt");
    folder_.Write("res/b", "b");
    files_.Open("b");
    std::filesystem::remove_all("res");
    EXPECT_TRUE(files_.Exists("b") && files_.Exists("ui/a.txt"));
    resources_.ClearResourceCache();
    EXPECT_FALSE(files_.Exists("b"));
    EXPECT_TRUE(files_.Exists("ui/a.txt"));
    EXPECT_TRUE(resources_.RemoveResCache("a.txt", "ui"));
    EXPECT_FALSE(resources_.RemoveResCache("../../a.txt", "ui"));
    EXPECT_FALSE(files_.Exists("ui/a.txt"));
}

TEST_F(GameFileSystemTest, AcceptsPackageNamesWithOrWithoutExtension) {
    folder_.Write("more/x", "x");
    for (const char *path : {"more", "more.kpk", "./more.kpk"}) {
        EXPECT_TRUE(mgr_.UnloadPackage(path)) << path;
        EXPECT_FALSE(files_.Exists("x")) << path;
        EXPECT_TRUE(mgr_.ReloadPackage(path)) << path;
        EXPECT_TRUE(files_.Exists("x")) << path;
    }
    EXPECT_FALSE(mgr_.UnloadPackage("mor"));
    EXPECT_FALSE(files_.UnloadPackage("more.d/x"));
}

TEST_F(GameFileSystemTest, NotifiesListenersOfEachOpen) {
    struct Listener final : IFileListener {
        void OnFileOpened(std::string_view path, const IFile *file) override {
            events += std::string(path) + (file ? "+" : "-");
        }
        std::string events;
    } listener;
    resources_.AddFileListener(&listener);
    files_.Open("ui/a.txt");
    resources_.Open("none");
    resources_.RemoveFileListener(&listener);
    files_.Open("ui/a.txt");
    EXPECT_EQ(listener.events, "ui/a.txt+none-");
}

TEST_F(GameFileSystemTest, AListenerMayRemoveItself) {
    struct Listener final : IFileListener {
        void OnFileOpened(std::string_view, const IFile *) override {
            ++events;
            if (left) std::exchange(left, nullptr)->RemoveListener(this);
        }
        IFileSystem *left = nullptr;
        int events = 0;
    } listeners[3];
    for (Listener &listener : listeners) files_.AddListener(&listener);
    listeners[0].left = &files_;
    files_.Open("ui/a.txt");
    files_.Open("ui/a.txt");
    EXPECT_EQ(listeners[0].events, 1);
    EXPECT_EQ(listeners[1].events, 2);
    EXPECT_EQ(listeners[2].events, 2);
    for (Listener &listener : listeners) files_.RemoveListener(&listener);
}

TEST_F(GameFileSystemTest, ConvertsPathsRelativeToTheResourceRoot) {
    std::string here = folder_.Path().string();
    EXPECT_TRUE(resources_.IsInResourceRoot("/anywhere"));
    EXPECT_EQ(resources_.GetWritePath("ec\\list"), here + "/res/ec/list"); // the first root
    std::string out;
    EXPECT_TRUE(resources_.MakeRelativePath(out, here + "/res/ui/a"));
    EXPECT_EQ(out, "ui\\a");
    resources_.SetResourceRoot("x\\..\\res");
    EXPECT_TRUE(log_.Has("Resource root directory changed: \"\" -> \"" + here + "/res\"!"));

    EXPECT_TRUE(resources_.GetAbsolutePath(out, ".d\\./a"));
    EXPECT_EQ(out, here + "/res/.d/a");
    EXPECT_EQ(resources_.GetWritePath("a"), here + "/res/a");
    EXPECT_TRUE(resources_.MakeRelativePath(out, here + "/res/ui/a"));
    EXPECT_EQ(out, "ui\\a");
    EXPECT_TRUE(resources_.MakeRelativePath(out, here + "/res"));
    EXPECT_EQ(out, "");
    EXPECT_TRUE(resources_.MakeRelativePath(out, "ui/a"));
    EXPECT_EQ(out, "ui/a");
    resources_.NormalizePath(out, "a/../b");
    EXPECT_EQ(out, "b");
    resources_.NormalizePath(out, "../b");
    EXPECT_EQ(out, "../b");

    for (const std::string &path : {std::string("a"), here + "/res", here + "\\res\\a"})
        EXPECT_TRUE(resources_.IsInResourceRoot(path)) << path;
    for (const std::string &path : {std::string("../a"), here + "/res2/a", here, std::string("/")})
        EXPECT_FALSE(resources_.IsInResourceRoot(path)) << path;

    EXPECT_STREQ(resources_.GetResourceRoot(1), files_.GetFiles().GetLoader(1)->GetRoot().c_str());
    EXPECT_EQ(resources_.GetResourceRoot(-1), nullptr);
    EXPECT_EQ(resources_.GetResourceRoot(2), nullptr);
}

TEST_F(GameFileSystemTest, LogsSlowFileAccessOnTheMainThread) {
    resources_.SetIoWarningThreshold(-1); // every open takes longer
    resources_.Open("ui/a.txt");
    EXPECT_FALSE(log_.Has("Main thread IO"));
    resources_.SetMainThreadId(sys::CurrentThreadId());
    resources_.Open("ui/a.txt");
    EXPECT_TRUE(log_.Has(" ms for ui/a.txt"));
    resources_.SetIoWarningThreshold(1e9);
    resources_.Open("none");
    EXPECT_FALSE(log_.Has(" ms for none"));
}

} // namespace
} // namespace kivo::game
