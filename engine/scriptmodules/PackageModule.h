#pragma once

namespace kivo::python {

// Files of the game's file systems, and modules from their code: what a game needs to import scripts from archives. The
// functions stand in two modules; `package` also has the types for single archives.
void CreateCFileModule();
void CreatePackageModule();

} // namespace kivo::python
