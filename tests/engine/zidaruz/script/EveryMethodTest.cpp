// What holds for all bound classes, whenever they were added.

#include "tests/engine/zidaruz/script/KitScriptTest.h"
#include "tests/support/TempFolder.h"

#include <fstream>

namespace kivo::zidaruz {
namespace {

using EveryMethod = KitScriptTest;

std::string EvaluateText(const char *expression) {
    const python::Ref text =
        python::Ref::Take(PyRun_String(expression, Py_eval_input, tests::Globals(), tests::Globals()));
    return text ? PyString_AsString(text.Get()) : tests::TakeError();
}

// A crash is the other way in which this fails; KIVO_WALK_TRACE=1 prints each call before it is made.
TEST_F(EveryMethod, StandsDeadWrongAndExtremeArguments) {
    const tests::TempFolder folder;
    cocos2d::setLogHook(nullptr);
    Run("import walk; folder = '" + folder.Path().string() + "'");
    EXPECT_EQ(EvaluateText("'\\n'.join(walk.walk(folder)[:40])"), "");
}

// KIVO_UPDATE_README=1 writes the list.
TEST_F(EveryMethod, IsListedInTheReadme) {
    Run("import bound");
    const std::string heading = "\n## What is bound\n\n", list = EvaluateText("bound.listing()");
    std::ifstream file(KIVO_UIKIT_README);
    const std::string page(std::istreambuf_iterator<char>(file), {});
    const size_t start = page.find(heading);
    ASSERT_NE(start, page.npos);
    size_t end = start + heading.size();
    while (page.compare(end, 5, "- `cc") == 0) end = std::min(page.find('\n', end), page.size() - 1) + 1;
    if (std::getenv("KIVO_UPDATE_README"))
        std::ofstream(KIVO_UIKIT_README) << page.substr(0, start) << heading << list << page.substr(end);
    else
        EXPECT_EQ(page.substr(start, end - start), heading + list) << "Run this test with KIVO_UPDATE_README=1";
}

} // namespace
} // namespace kivo::zidaruz
