#pragma once

namespace kivo::python {

// taggeddict: a compact dictionary for tables that are made once and read often. All of them can be locked at once.
void CreateTaggedDictModule();

} // namespace kivo::python
