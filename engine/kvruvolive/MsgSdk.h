#pragma once

#include <string>
#include <vector>

// The streaming client's message library, libRuvoMsgSdk.so, which is not shipped. While it is missing, each call
// searches for it again, and returns nothing. Main thread only.
namespace kivo::ruvolive {

int MsgSdkControl(const char *message, int context);
// Returns the waiting messages.
std::vector<std::string> MsgSdkFetch();

} // namespace kivo::ruvolive
