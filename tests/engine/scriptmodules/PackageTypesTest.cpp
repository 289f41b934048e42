#include "engine/common/ByteWriter.h"
#include "engine/common/Hash.h"
#include "engine/filesystem/archive/KpkFormat.h"
#include "engine/script/Value.h"
#include "tests/engine/python/Host.h"
#include "tests/support/TempFolder.h"

using namespace kivo;
using namespace kivo::tests;

TEST(PackageTypes, WriteAndReadArchives) {
    TempFolder folder;
    folder.Write("files/a.txt", "");
    common::ByteWriter index;
    filesystem::Write(index, {.nameHash = common::HashString("ui\\main.xml"),
                              .offset = 0,
                              .packedSize = 5,
                              .size = 5,
                              .checksum = common::HashBytes("bytes", 5),
                              .extra = 0,
                              .compression = filesystem::Compression::Stored});
    PyDict_SetItemString(Globals(), "index", python::MakeValue(index.Bytes()).Get());
    EXPECT_EQ(Execute("import package\nw = package.kpkrawwriter()"), "");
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
