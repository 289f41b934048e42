#pragma once

#include <string>
#include <string_view>

namespace kivo::ruvoipc {

// A channel's number as the game sees it: a team's is negative, and written "T15". Readers also take a small "t".

std::string IntToIdText(int number);
int IdTextToInt(std::string_view text); // 0 for any other text
// "12-34" is a room and its channel; a team has none. 0; 1, with two zeros, when it begins with no number above 0.
int ParseIdPair(std::string_view text, int &first, int &second);

} // namespace kivo::ruvoipc
