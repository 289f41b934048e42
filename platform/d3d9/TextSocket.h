#pragma once

#include <string>
#include <string_view>

// Exchange strings between the shader compiler and the process that uses it. Each string is sent as its length in 4
// bytes, followed by its bytes. False if the other side is gone.

namespace platform::d3d9 {

bool SendText(int socket, std::string_view text);
bool ReceiveText(int socket, std::string &text);

} // namespace platform::d3d9
