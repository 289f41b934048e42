#pragma once

#include <string>
#include <vector>

// The streaming client's message library, libRuvoMsgSdk.so, which is not shipped. While it is missing each call looks
// for it again, and answers nothing. Main thread only.
namespace kivo::ruvolive {

int MsgSdkControl(const char *message, int context);
// The messages that wait.
std::vector<std::string> MsgSdkFetch();

} // namespace kivo::ruvolive
