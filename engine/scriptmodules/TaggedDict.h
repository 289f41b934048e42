#pragma once

namespace kivo::python {

// Creates the module taggeddict: a compact dictionary type for tables that are created once and read often. Scripts can
// lock all such dictionaries at once.
void CreateTaggedDictModule();

} // namespace kivo::python
