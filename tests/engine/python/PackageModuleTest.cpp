#include "engine/common/ByteWriter.h"
#include "engine/common/Hash.h"
#include "engine/filesystem/archive/KpkFormat.h"
#include "engine/game/FileSystemMgr.h"
#include "engine/game/ResFileSystem.h"
#include "engine/script/Value.h"
#include "tests/engine/python/Host.h"
#include "tests/support/TempFolder.h"

#include <optional>

using namespace kivo;
using namespace kivo::tests;

namespace {

// The game's file systems over one folder.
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

TEST_F(PackageModule, DropsCachedFiles) {
    files_.Get("script").EnableFileCache(true);
    EXPECT_EQ(Evaluate("package.get_file('a.txt', '') and package.remove_cache('a.txt')"), "True");
    EXPECT_EQ(Evaluate("package.remove_cache('a.txt', ''), package.remove_res_cache('a.txt')"), "(False, False)");
}

TEST_F(PackageModule, MakesModulesOfCode) {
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
        {"package.new_module('text', 'value = 5')", "TypeError: a code object is required!"},
    });
}

TEST_F(PackageModule, WritesAndReadsArchives) {
    common::ByteWriter index;
    filesystem::Write(index, {.nameHash = common::HashString("ui\\main.xml"),
                              .offset = 0,
                              .packedSize = 5,
                              .size = 5,
                              .checksum = common::HashBytes("bytes", 5),
                              .extra = 0,
                              .compression = filesystem::Compression::Stored});
    PyDict_SetItemString(Globals(), "index", python::MakeValue(index.Bytes()).Get());
    EXPECT_EQ(Execute("w = package.kpkrawwriter()"), "");
    ExpectResults({
        {"w, w.get_info_from_index('ui/main.xml')", "(valid, None)"},
        {"w.open('made.kpk', 'x' * 30)", "False"},
        {"w.open('made.kpk')", "TypeError: function takes exactly 2 arguments (1 given)"},
        {"w.open('made.kpk', index), w.add('ui/main.xml', 'bytes'), w.add('other', 'bytes')", "(True, True, False)"},
        {"w.get_info_from_index('ui/main.xml'), w.flush(), w.flush()", "((24, 5), True, False)"},
        {"package.kpkpackage('made').get_file('ui/main.xml')", "'bytes'"},
        {"package.kpkpackage('made').get_raw_file('other')", "None"},
        {"package.kpkpackage()", "TypeError: Invalid arg: need kpk file path!"},
        {"package.kpkpackage('files/a')", "TypeError: Invalid kpk file files/a!"},
    });
}
