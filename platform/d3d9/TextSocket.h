#pragma once

#include <string>
#include <string_view>

// Texts on their way between the shader compiler and who asks it: each is its length in 4 bytes and then its bytes.
// False when the other side is gone.

namespace platform::d3d9 {

bool SendText(int socket, std::string_view text);
bool ReceiveText(int socket, std::string &text);

} // namespace platform::d3d9
