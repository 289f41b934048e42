#pragma once

#include "engine/zidaruz/script/PythonEngine.h"
#include "tests/support/Script.h"
#include "tests/support/uikit/KitTest.h"

namespace kivo::zidaruz {

// The UI kit without a device, and an interpreter with `cc` and the module `kit`, which replaces the engine:
//
//     kit.tick(seconds)    kit.press(key)    kit.click(x, y)    kit.draw()    kit.restart()
class KitScriptTest : public cocos2d::KitTest {
protected:
    KitScriptTest();
    ~KitScriptTest() override;

    // Runs statements that must not raise an exception. They can use the running scene as `scene`, and an empty list
    // `seen`.
    static void Run(const std::string &code) { EXPECT_EQ(tests::Execute(code), "") << code; }
    // Returns what scripts have written to sys.stderr since the last call.
    static std::string TakePrinted() { return tests::Evaluate("printed.take()"); }
};

} // namespace kivo::zidaruz
