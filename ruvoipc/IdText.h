#pragma once

#include <string>
#include <string_view>

namespace kivo::ruvoipc {

// Converts a channel number to the text that games use. Teams have negative numbers, and are written as "T15". The
// functions below also accept a lower-case "t".

std::string IntToIdText(int number);
int IdTextToInt(std::string_view text); // returns 0 for any other text
// Parses "12-34", which is a room and a channel. Teams do not have a channel. Returns 0. If the text does not start
// with a number greater than 0, returns 1 and sets both results to 0.
int ParseIdPair(std::string_view text, int &first, int &second);

} // namespace kivo::ruvoipc
