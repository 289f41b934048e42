#pragma once

#include "tests/support/Script.h"
#include "tests/support/world/FakeModel.h"
#include "tests/support/world/WorldFixture.h"

namespace kivo::tests {

// A world with the Python interpreter. __main__ contains the modules world, game3d, gc and weakref, `vector` and
// `matrix`, and:
//
//     scene                    the scene of the fixture
//     model(name, scene)       creates a FakeModel, which scripts see as "Model"
//     xyz(v)                   returns a vector as a rounded tuple
//     errors                   names of the exceptions that callbacks have raised
//     Evil(action)             a number whose conversion calls `action` first
//
// All other names that a test defines there are deleted at its end.
class WorldScriptTest : public WorldTest {
protected:
    WorldScriptTest();
    ~WorldScriptTest() override;

    void Run(const std::string &code) { ASSERT_EQ(Execute(code), "") << code; }
    // Like ExpectResults, one row after the other. If the result is "" or an exception's text, the row can be a
    // statement.
    void Expect(std::initializer_list<ScriptCase> rows);
    // Returns the native object of a global variable.
    world::ISpaceObject &ObjectOf(const char *name);
};

} // namespace kivo::tests
