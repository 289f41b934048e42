// Bindings that would read the wrong memory. Each must fail to compile, with the words that CMakeLists.txt expects.
#include "engine/script/Type.h"
#include "engine/script/WeakWrapper.h"

using namespace kivo::python;

struct Named {
    int GetId() const;
    int id;
};
struct Other {
    int count;
};
struct Thing : Other, Named {};

#if defined(ForeignMethod)
constexpr Methods<Other> kMethods = {Method<&Named::GetId>("get_id", "")};
auto *type = RegisterType<Other>({.name = "other", .methods = kMethods});
#elif defined(BaseBehind)
auto *type = RegisterType<Thing, Named>({.name = "thing"});
#elif defined(ParsesWithBareReceiver)
void Parse(Named &self, Arguments arguments);
constexpr Methods<WeakWrapper<Named>> kMethods = {Method<Parse>("parse", "")};
auto *type = RegisterType<WeakWrapper<Named>>({.name = "named", .methods = kMethods});
#endif
