/*
 * Checks the RuvoLib functions against a temporary client folder with stub programs and a stub
 * library. Each test sets up settings and files, calls the functions, and compares their return
 * codes, the recorded calls and the files they leave. Tests that load the library run in a child
 * process, while the others run directly. The order of the steps matters, because settings,
 * environment variables and the loaded library carry over from one call to the next.
 */
#include "engine/ruvolaunch/RuvoLib.h"

#include "engine/ruvolaunch/Installed.h"
#include "platform/Files.h"
#include "tests/support/HttpServer.h"
#include "tests/support/RuvoFolder.h"

#include <gmock/gmock.h>

using namespace kivo::ruvolaunch;
using kivo::tests::RuvoFolder;
using testing::ElementsAre, testing::EndsWith;

namespace {

void Set(const char *name, const std::string &text) { platform::WriteSetting("Ostrel/Ruvo", name, text); }

// Each process can only load the library once, so the test needs its own process.
void InOwnProcess(void (*test)(RuvoFolder &)) {
    // In this style the child starts the test program anew, so it takes over no loaded library
    // from the parent.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto run = [&] {
        {
            // std::exit does not destroy local objects, so the folder needs a scope that ends
            // before it.
            RuvoFolder folder;
            test(folder);
        }
        const testing::TestResult &result = *testing::UnitTest::GetInstance()->current_test_info()->result();
        // The parent cannot see failed checks in the child, so they are printed there, and the
        // exit code of 1 makes the parent fail.
        for (int i = 0; i < result.total_part_count(); ++i) std::cerr << result.GetTestPartResult(i);
        std::exit(result.Failed());
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

TEST(RuvoLib, StartsTheClientWithTheDownloadedVersion) {
    InOwnProcess([](RuvoFolder &folder) {
        // Before anything is loaded, the first three report -1, but the question whether the
        // client is started is answered with 0.
        EXPECT_THAT((std::array{RuvoLibGetVersion(), RuvoLibGetRuvoStatus(), RuvoLibGetMiniStartStatus(),
                                RuvoLibIsStartRuvo()}),
                    ElementsAre(-1, -1, -1, 0));
        EXPECT_FALSE(RuvoLibLoad("") || RuvoLibFetchVersionInfo()) << "nothing is set";
        for (int status : {404, 200}) {
            const kivo::tests::HttpServer server(status, "{}");
            Set("VersionUrl", server.Url() + "/gray/version.json");
            EXPECT_EQ(RuvoLibFetchVersionInfo(), status == 200);
        }
        // The server is gone by now, so the answer has to come from the earlier fetch.
        EXPECT_TRUE(RuvoLibFetchVersionInfo()) << "without its server";

        // The start puts files of the client into this folder. An old file of the same name must
        // not keep the library from loading.
        folder.Write("data/Ruvo/libruvoipc.so", "an old one");
        folder.Write("client/Microsoft.VC80.CRT.manifest", "along");
        EXPECT_EQ(RuvoLibStartRuvo(folder.Client("Ruvo").c_str(), "a", "u", 0, nullptr, 0, 1), 1);
        // 7B7D is the fetched version text "{}" in hexadecimal, one pair of digits for each
        // character.
        EXPECT_THAT(folder.Calls(1), ElementsAre(EndsWith("|-uid|u|-silent|-versionini|7B7D")));
        EXPECT_EQ(folder.Read("data/Ruvo/Microsoft.VC80.CRT.manifest"), "along");
        // Joining may not work at once after the start, so it is tried again until it does.
        EXPECT_TRUE(folder.Until([] { return RuvoLibJoinRuvoChannelByTag(1, "tag"); }));
        EXPECT_TRUE(RuvoLibSetRoomConfig("config"));
        EXPECT_EQ(folder.Calls(3).back(), "SetRoomConfig['config']");
        EXPECT_EQ(RuvoLibPreStartRuvo(folder.Client("any")), 0);
        EXPECT_THAT(folder.Calls(4).back(), EndsWith("|-app|prestart"));
        EXPECT_EQ(RuvoLibCloseRuvoMini(), 0);
        // The expression ends with the closing of the mini client, so that has to stay the last
        // logged call before this check.
        EXPECT_THAT(folder.Read("client/RuvoLib_Log.txt"),
                    testing::ContainsRegex("start ruvo path: .*load library success.*close ruvomini\r\n$"));
    });
}

TEST(RuvoLib, SupportsOlderLibraries) {
    InOwnProcess([](RuvoFolder &folder) {
        const auto start = [&] { return RuvoLibStartRuvo(folder.Client("Ruvo").c_str(), "", "", 0, nullptr, 0, 0); };
        // Without the library in the client folder, the two start functions fail with different
        // codes.
        std::filesystem::remove("client/libruvoipc.so");
        EXPECT_THAT((std::array{start(), RuvoLibStartRuvoMini(folder.Client("RuvoMini").c_str(), "")}),
                    ElementsAre(-2, -3));

        std::filesystem::copy_file(KIVO_RUVO_STUB, "client/libruvoipc.so");
        Set("InstallLocation", '"' + folder.Client() + '"');
        // The stub takes its version from the environment, so this has to come before the load.
        setenv("STUB_VERSION", "500", 1);
        EXPECT_FALSE(RuvoLibLoad("")) << "such a one must have IPCSetRoomConfig";
        EXPECT_TRUE(RuvoLibCloseRuvo());
        EXPECT_FALSE(RuvoLibGetGameRoomList(0));
        // Both versions start, with different results, but with 299 joining a channel by its tag
        // is not possible.
        for (auto [version, started, joins] : {std::tuple("450", 12, true), {"299", 11, false}}) {
            setenv("STUB_VERSION", version, 1);
            EXPECT_EQ(start(), started);
            EXPECT_EQ(RuvoLibJoinRuvoChannelByTag(1, ""), joins);
            EXPECT_EQ(RuvoLibStartRuvoMini("", ""), -1);
        }
    });
}

TEST(RuvoLib, FindsTheInstallationAndRunsItsPrograms) {
    RuvoFolder folder;
    const std::string client = folder.Client();
    char path[4096];
    // Quotes with nothing between them count as no installation, so the starter is then looked up
    // in the folder given by the caller.
    Set("InstallLocation", "\"\"");
    EXPECT_EQ(RuvoLibGetInstallFolder(path, sizeof path), -1);
    EXPECT_TRUE(RuvoLibGetStarterPath(path, sizeof path, "client") == 0 && path == std::string("client/Onset"));
    // Leaves out the final slash, which the returned folder must have again.
    Set("InstallLocation", '"' + client.substr(0, client.size() - 1) + '"');
    // A buffer of just the path's length has no room for the terminating zero, and one byte more
    // is enough.
    EXPECT_EQ(RuvoLibGetInstallFolder(path, int(client.size())), -2);
    EXPECT_TRUE(RuvoLibGetInstallFolder(path, int(client.size()) + 1) == 0 && path == client);
    // Without this program the folder is no longer reported as the installation, but the starter
    // in it is still found and preferred to the folder from the caller.
    std::filesystem::remove("client/PatchRun");
    EXPECT_EQ(RuvoLibGetInstallFolder(path, sizeof path), -1);
    EXPECT_TRUE(RuvoLibGetStarterPath(path, sizeof path, "elsewhere") == 0 && path == client + "Onset");

    EXPECT_FALSE(RuvoLibStartUpdater("x") || RuvoLibRunWithInstallType("missing", "a"));
    EXPECT_TRUE(RuvoLibStartUpdater(client + "Ruvo"));
    EXPECT_THAT(folder.Calls(1), ElementsAre(testing::StartsWith("RuvoUpdater in")));
    // The path still holds the starter found above.
    EXPECT_TRUE(RuvoLibRunWithInstallType(path, "quiet"));
    EXPECT_THAT(folder.Calls(2).back(), testing::StartsWith("Onset in"));
    EXPECT_STREQ(std::getenv("RuvoInstallType"), "quiet");
}

TEST(RuvoLib, DetectsARunningUpdate) {
    RuvoFolder folder;
    // The name is the hash of the program's folder in lower case and with single slashes, so
    // "/Games//é/Ruvo" must lead to "/games/é".
    const std::string marker = "data/Ruvo/Update/" + RuvoLibMd5Hex(u"/games/é", 16) + "/Updating";
    folder.Write(marker, "");
    {
        // A marker counts as a running update only while someone holds its lock.
        const platform::FileLock updater(marker);
        EXPECT_TRUE(RuvoLibIsUpdating("/Games//é/Ruvo"));
        EXPECT_FALSE(RuvoLibIsUpdating("/Games/é/"));
    }
    // The lock is gone, so the marker is only a leftover, and this call also has to delete it.
    EXPECT_FALSE(RuvoLibIsUpdating("/Games/é/Ruvo"));
    EXPECT_FALSE(RuvoLibPathExists(marker));
}

} // namespace
