#pragma once

namespace kivo::world {
class IPyWorld;
}

namespace kivo::zidaruz {

// Creates the script module `zidaruz` and the modules in it. `worldTypes` may be null. If the interpreter refuses, logs
// the reason and returns false. Call under the interpreter's lock.
bool CreateScriptModule(const world::IPyWorld *worldTypes);

} // namespace kivo::zidaruz
