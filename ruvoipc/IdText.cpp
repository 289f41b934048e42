#include "ruvoipc/IdText.h"

#include "engine/common/NumberText.h"

#include <algorithm>
#include <cstdlib>

namespace kivo::ruvoipc {

using common::ReadClamped;

static bool TakeTeamMark(std::string_view &text) {
    const bool isTeam = text.starts_with('T') || text.starts_with('t');
    text.remove_prefix(isTeam);
    return isTeam;
}

std::string IntToIdText(int number) { return (number < 0 ? "T" : "") + std::to_string(std::llabs(number)); }

int IdTextToInt(std::string_view text) {
    const int sign = TakeTeamMark(text) ? -1 : 1;
    return text.find_first_not_of("0123456789") == text.npos ? sign * ReadClamped(text) : 0;
}

int ParseIdPair(std::string_view text, int &first, int &second) {
    const bool isTeam = TakeTeamMark(text);
    first = std::max(ReadClamped(text), 0);
    second = 0;
    if (first == 0) return 1;
    if (isTeam)
        first = -first;
    else if (const size_t dash = text.find('-'); dash != text.npos)
        second = ReadClamped(text.substr(dash + 1));
    return 0;
}

} // namespace kivo::ruvoipc
