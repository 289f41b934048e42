#pragma once

namespace kivo::python {

// The scripts' tools read documentation as GBK; here it is written in UTF-8. The binding layer converts all that it
// registers. The text lives as long as the process. Null for null.
const char *ToGbk(const char *text);

} // namespace kivo::python
