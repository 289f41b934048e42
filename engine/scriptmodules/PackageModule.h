#pragma once

namespace kivo::python {

// Functions that read from the game's file systems and create modules from code, which games use to import scripts from
// archives. Two modules have these functions; `package` also has the types for single archives.
void CreateCFileModule();
void CreatePackageModule();

} // namespace kivo::python
