#pragma once

#include "tests/support/Script.h"
#include "tests/support/world/FakeModel.h"
#include "tests/support/world/WorldFixture.h"

namespace kivo::tests {

// A world with the interpreter. __main__ has the modules world, game3d, gc and weakref, `vector` and `matrix`, and:
//
//     scene                    the fixture's
//     model(name, scene)       a FakeModel, as scripts' objects of the kind "Model"
//     xyz(v)                   a vector as a rounded tuple
//     errors                   the names of the exceptions that callbacks have raised
//     Evil(action)             a number whose conversion calls action first
//
// All that a test leaves there goes with it.
class WorldScriptTest : public WorldTest {
protected:
    WorldScriptTest();
    ~WorldScriptTest() override;

    void Run(const std::string &code) { ASSERT_EQ(Execute(code), "") << code; }
    // As ExpectResults, one after the other; a row whose result is "" or an exception's text may be a statement.
    void Expect(std::initializer_list<ScriptCase> rows);
    // The native object of a global.
    world::ISpaceObject &ObjectOf(const char *name);
};

} // namespace kivo::tests
