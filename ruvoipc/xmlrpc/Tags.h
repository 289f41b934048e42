#pragma once

#include <string>
#include <string_view>

namespace XmlRpc {

// Just enough XML for these messages. Each moves the position behind what it has found, and else leaves it alone.

bool findTag(std::string_view tag, std::string_view xml, size_t &position);   // anywhere from here on
bool nextTagIs(std::string_view tag, std::string_view xml, size_t &position); // behind white space
// What stands between the next such tag and its closing form; empty without either.
std::string_view parseTag(std::string_view tag, std::string_view xml, size_t &position);
std::string_view nextTag(std::string_view xml, size_t &position); // behind white space; empty when none begins there

// The five entities that XML knows by itself. Any other "&" is read as it stands.
std::string encodeEntities(std::string_view text);
std::string decodeEntities(std::string_view xml);

} // namespace XmlRpc
