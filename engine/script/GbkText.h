#pragma once

namespace kivo::python {

// Converts documentation from UTF-8 to GBK, which the tools of script authors expect. The binding layer calls this for
// everything that it registers. The result exists as long as the process. Null for null.
const char *ToGbk(const char *text);

} // namespace kivo::python
