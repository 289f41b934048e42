/*
 * Checks how Implements builds the table of types an object can be asked for. It takes the class
 * itself, then its base class, then further interfaces.
 */
#include "engine/common/module/IBase.h"

#include <gtest/gtest.h>

#include <string>

namespace kivo::foundation {
namespace {

class IShape {
public:
    static constexpr uint32_t kTypeId = 12;
    static constexpr const char *kTypeName = "IShape";
    virtual ~IShape() = default;
    virtual int GetCorners() const = 0;
};

class Thing : public Implements<Thing> {
public:
    static constexpr uint32_t kTypeId = 10;
    static constexpr const char *kTypeName = "Thing";
};

class Square : public Implements<Square, Thing, IShape> {
public:
    static constexpr uint32_t kTypeId = 11;
    static constexpr const char *kTypeName = "Square";
    int GetCorners() const override { return 4; }
};

TEST(IBase, FindsItsBaseClassesAndInterfaces) {
    Square square;
    IBase &object = square;
    std::vector<std::string> names;
    for (const InterfaceEntry &entry : object.GetInterfaceTable()) names.push_back(entry.name);
    // The bases come first, up to IBase, and the interfaces follow.
    EXPECT_EQ(names, (std::vector<std::string>{"Square", "Thing", "IBase", "IShape"}));
    EXPECT_EQ(object.GetTypeId(), 11u);

    void *found = nullptr;
    ASSERT_TRUE(object.QueryInterface(12, &found));
    // The pointer must go back to exactly IShape, since that part may lie at another address than
    // the Square.
    EXPECT_EQ(static_cast<IShape *>(found)->GetCorners(), 4);
    EXPECT_FALSE(object.QueryInterface(13, &found));
    // A failed query clears the pointer from the query before.
    EXPECT_EQ(found, nullptr);
}

} // namespace
} // namespace kivo::foundation
