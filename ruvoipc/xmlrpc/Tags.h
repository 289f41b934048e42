#pragma once

#include <string>
#include <string_view>

namespace XmlRpc {

// The few XML functions that these messages need. If they find something, they move `position` behind it; otherwise
// they do not change it.

bool findTag(std::string_view tag, std::string_view xml, size_t &position);   // searches everything after `position`
bool nextTagIs(std::string_view tag, std::string_view xml, size_t &position); // skips white space
// Returns the text between the next such tag and its closing tag. Returns an empty text if one of them is missing.
std::string_view parseTag(std::string_view tag, std::string_view xml, size_t &position);
// Skips white space; returns an empty text if no tag follows.
std::string_view nextTag(std::string_view xml, size_t &position);

// Only support the five predefined XML entities. Any other "&" is not changed.
std::string encodeEntities(std::string_view text);
std::string decodeEntities(std::string_view xml);

} // namespace XmlRpc
