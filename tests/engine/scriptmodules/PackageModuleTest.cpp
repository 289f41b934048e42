#include "engine/game/files/FileSystemMgr.h"
#include "engine/game/files/ResFileSystem.h"
#include "tests/engine/python/Host.h"
#include "tests/support/ScriptThread.h"
#include "tests/support/TempFolder.h"

#include <optional>

using namespace kivo;
using namespace kivo::tests;

namespace {

// The game's file systems, with a single folder.
class PackageModule : public testing::Test {
protected:
    PackageModule() {
        folder_.Write("files/a.txt", std::string_view("one\0two", 7));
        for (const char *name : {"script", "res", "other"})
            files_.Get(name).GetFiles().Init({{.loader = "discrete", .root = "files"}});
        resources_.emplace(files_.Get("res"));
        common::g_interfaces.scriptFileSystem = &files_.Get("script");
        common::g_interfaces.resFileSystem = &*resources_;
        common::g_interfaces.fileSystemMgr = &files_;
        EXPECT_EQ(Execute("import package, C_file, sys"), "");
    }
    ~PackageModule() override {
        common::g_interfaces.scriptFileSystem = nullptr;
        common::g_interfaces.resFileSystem = nullptr;
        common::g_interfaces.fileSystemMgr = nullptr;
    }

    CapturedLog log_;
    TempFolder folder_;
    game::FileSystemMgr files_;
    std::optional<game::ResFileSystem> resources_;
};

} // namespace

TEST_F(PackageModule, ReadsFiles) {
    ExpectResults({
        {"package.find_file('a.txt', ''), package.find_file('a.txt', 'x'), C_file.find_file('b.txt', '')",
         "(True, True, False)"},
        {"package.get_file('a.txt', '')", "'one\\x00two'"},
        {"package.get_res_file('a.txt', '')", "'one\\x00two'"},
        {"C_file.get_file_ex('other', 'a.txt'), C_file.find_file_ex('none', 'a.txt')", "('one\\x00two', False)"},
        {"package.get_file('b.txt', '')", "NameError: get file failed"},
        {"package.get_res_file('b.txt', '')", "NameError: get res file failed"},
        {"package.get_file_ex('none', 'a.txt')", "NameError: get file ex failed"},
        {"package.get_file('a.txt')", "TypeError: function takes exactly 2 arguments (1 given)"},
    });
}

TEST_F(PackageModule, OtherThreadsRunWhileAScriptReadsAFile) {
    struct SlowDisk final : game::IFileListener {
        void OnFileOpened(std::string_view, const game::IFile *) override { isDone = other.IsDone(); }
        ScriptThread other;
        bool isDone = false;
    } disk;
    files_.Get("script").AddListener(&disk);
    disk.other.Start();
    EXPECT_EQ(Evaluate("C_file.get_file('a.txt', '')"), "'one\\x00two'");
    EXPECT_TRUE(disk.isDone);
    files_.Get("script").RemoveListener(&disk);
}

TEST_F(PackageModule, RemovesCachedFiles) {
    files_.Get("script").EnableFileCache(true);
    EXPECT_EQ(Evaluate("package.get_file('a.txt', '') and package.remove_cache('a.txt')"), "True");
    EXPECT_EQ(Evaluate("package.remove_cache('a.txt', ''), package.remove_res_cache('a.txt')"), "(False, False)");
}

TEST_F(PackageModule, CreatesModulesFromCode) {
    EXPECT_EQ(Execute("def load(name, code, *path):\n"
                      "    return package.new_module(name, compile(code, 'from/archive.py', 'exec'), *path)\n"
                      "made = load('made', 'value = 5', ['folder'])"),
              "");
    ExpectResults({
        {"made.value, made.__path__, made.__file__, sys.modules['made'] is made",
         "(5, ['folder'], 'from/archive.py', True)"},
        {"load('broken', 'raise ValueError(1)')", "ValueError: 1"},
        {"'broken' in sys.modules", "False"},
        {"load('replaced', 'import sys; sys.modules[__name__] = 7')", "7"},
        {"load('gone', 'import sys; del sys.modules[__name__]')",
         "ImportError: Loaded module gone not found in sys.modules"},
        {"package.new_module('m', (lambda x: lambda: x)(1).func_code)",
         "TypeError: code object passed to new_module may not contain free variables"},
        {"package.new_module('text', 'value = 5')", "TypeError: a code object is required!"},
    });
}
