/*
 * Starts the file systems from a short XML configuration over a temporary folder and reads the
 * files back through the interfaces that end up in the directory. The helper Start wraps a section
 * in the root element and returns the script folder. After that, a test asks the directory for
 * each interface by its name and version.
 */
#include "engine/game/files/GameFileSystems.h"
#include "engine/game/modules/InterfaceMgr.h"
#include "engine/utils/xml/XmlDoc.h"
#include "tests/engine/filesystem/ArchiveBuilder.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

namespace kivo::game {
namespace {

class GameFileSystemsTest : public testing::Test {
protected:
    std::string Start(const std::string &section) {
        utils::XmlDoc config;
        EXPECT_TRUE(config.LoadFromMemory("<kivo>" + section + "</kivo>"));
        return services_.Start(directory_, config, 1);
    }

    // Declared first and so destroyed last: the folder outlives the services that read from it.
    tests::TempFolder folder_;
    tests::CapturedLog log_;
    InterfaceMgr directory_;
    GameFileSystems services_;
};

TEST_F(GameFileSystemsTest, FollowsTheConfiguration) {
    folder_.Write("res/ui/a.txt", "loose");
    folder_.Write("res.kpk", filesystem::BuildKpk({{"ui\\a.txt", "packed"}, {"ui\\b.txt", "packed"}}));
    folder_.Write("top.txt", "top");
    folder_.Write("empty/x", "");
    folder_.Write("Script/init.py", "pass");
    folder_.Write("Documents/save", "saved");

    // The file ui/a.txt exists both in the folder and in the package. The folder's loader comes
    // first, so "loose" is expected. The file ui/b.txt exists only in the package, so the search
    // has to go on to the second loader.
    std::string scripts = Start(R"(<filesystems>
            <fs name="res"><loader root="%WORK_DIR%/res"/><loader name="kpk" opener="mmap" root="res"/><loader/></fs>
            <fs name="script"><loader root="empty"/><loader root="%WORK_DIR%\script"/></fs>
            <fs name="user"><loader opener="sys" root="%DOC_DIR%"/></fs>
        </filesystems>)");
    // The configuration writes this root in lower case, but the result has the spelling of the
    // folder on disk.
    EXPECT_EQ(scripts, (folder_.Path() / "Script").string());

    auto *resources = directory_.Get<IResFileSystem>("IResFileSystem_1.3");
    auto *files = directory_.Get<IFileSystem>("IFileSystem_1.8");
    auto *scriptFiles = directory_.Get<IFileSystem>("IScriptFileSystem_1.3");
    auto *mgr = directory_.Get<IFileSystemMgr>("IFileSystemMgr");
    ASSERT_TRUE(resources && files && scriptFiles && mgr);
    EXPECT_STREQ(resources->Open("ui/a.txt")->GetData(), "loose");
    EXPECT_STREQ(files->Open("ui/b.txt")->GetData(), "packed");
    EXPECT_TRUE(files->Exists("top.txt"));
    EXPECT_TRUE(scriptFiles->Exists("init.py"));
    EXPECT_TRUE(mgr->Exists("user", "save"));
    EXPECT_TRUE(mgr->Exists("res", "ui/b.txt"));
    EXPECT_FALSE(mgr->Exists("none", "save"));
    EXPECT_FALSE(mgr->Open("none", "save"));
}

TEST_F(GameFileSystemsTest, ReportsMissingFileSystems) {
    // A file system without loaders counts as not initialized. Without a script file system, the
    // result is a relative default.
    EXPECT_EQ(Start("<filesystems><fs name='res'/></filesystems>"), "script");
    EXPECT_TRUE(log_.Has("Res FileSystem is not initialized!"));
    EXPECT_TRUE(log_.Has("Script FileSystem is not initialized!"));
    // The interface is there all the same, and opening a file gives null.
    EXPECT_FALSE(directory_.Get<IResFileSystem>("IResFileSystem_1.3")->Open("a"));
}

} // namespace
} // namespace kivo::game
