// Rules for all classes that scripts can use. New classes are tested automatically.

#include "tests/engine/zidaruz/script/KitScriptTest.h"
#include "tests/support/TempFolder.h"

namespace kivo::zidaruz {
namespace {

using EveryMethod = KitScriptTest;

std::string EvaluateText(const char *expression) {
    const python::Ref text =
        python::Ref::Take(PyRun_String(expression, Py_eval_input, tests::Globals(), tests::Globals()));
    return text ? PyString_AsString(text.Get()) : tests::TakeError();
}

// The test also fails if it crashes. With KIVO_WALK_TRACE=1, it prints each call before making it.
TEST_F(EveryMethod, SurvivesDeletedWrongAndExtremeArguments) {
    const tests::TempFolder folder;
    cocos2d::setLogHook(nullptr);
    Run("import walk; folder = '" + folder.Path().string() + "'");
    EXPECT_EQ(EvaluateText("'\\n'.join(walk.walk(folder)[:40])"), "");
}

} // namespace
} // namespace kivo::zidaruz
