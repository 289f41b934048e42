#pragma once

namespace kivo::world {
class IPyWorld;
}

namespace kivo::zidaruz {

// Makes the script module `zidaruz` and those in it; `worldTypes` may be null. False, with the reason in the log, when
// the interpreter refuses. Under the interpreter's lock.
bool CreateScriptModule(const world::IPyWorld *worldTypes);

} // namespace kivo::zidaruz
