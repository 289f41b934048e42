#include "engine/utils/xml/Slips.h"

#include "engine/common/log/LoggedLines.h"
#include "engine/utils/xml/SlipList.h"

#include <algorithm>

namespace kivo::utils {

namespace {

std::string TellUnfit(std::string text, const XmlValue &value) {
    text += " cannot be \"";
    value.ReadText([&](std::string_view piece) { text += piece; });
    return text + '"';
}

} // namespace

bool SlipList::EnterChild(std::string_view element, uint32_t marks, bool isEmpty) {
    const bool isStrange = marks & kStrange;
    if (!isStrange && marks & (kKnown | kSkipped)) return !(marks & kSkipped);
    if (!isStrange && isEmpty && marks & kReached) return false;
    std::string name = '<' + std::string(element) + '>';
    if (!std::ranges::count(notNeeded_, name)) Add("unknown element " + name);
    return false;
}

void SlipList::AddAttribute(std::string_view element, std::string_view name, uint32_t marks, const XmlValue &value) {
    const auto isThis = [&](std::string_view entry) {
        if (!entry.ends_with(name)) return false;
        entry.remove_suffix(name.size());
        return entry == "." || (entry.ends_with('.') && entry.substr(0, entry.size() - 1) == element);
    };
    const bool isUnfit = marks & kUnfit;
    if (!isUnfit && (marks & kKnown || std::ranges::any_of(notNeeded_, isThis))) return;
    std::string full = std::string(element) + '.' + std::string(name);
    Add(isUnfit ? TellUnfit(std::move(full), value) : "unknown attribute " + full);
}

void SlipList::AddValue(std::string_view element, uint32_t marks, const XmlValue &value) {
    if (marks & kUnfit) Add(TellUnfit(std::string(element), value));
}

void SlipList::Add(std::string text) {
    if (slips_.size() > kMaxCount || std::ranges::count(slips_, text, &Slip::text)) return;
    if (slips_.size() == kMaxCount) text = "there are more unknown names";
    slips_.push_back({std::move(text), row_});
}

} // namespace kivo::utils

namespace kivo::xml {

static std::vector<utils::Slip> Collect(const utils::XmlDoc &element, std::span<const std::string_view> notNeeded,
                                        bool withRows) {
    utils::SlipList slips(notNeeded, withRows);
    element->CollectSlips(slips);
    return slips.Take();
}

std::vector<std::string> ListSlips(const utils::XmlDoc &element, std::span<const std::string_view> notNeeded) {
    std::vector<std::string> texts;
    for (utils::Slip &slip : Collect(element, notNeeded, false)) texts.push_back(std::move(slip.text));
    return texts;
}

std::vector<std::string> TakeNewSlips(std::string_view path, const utils::XmlDoc &element,
                                      std::span<const std::string_view> notNeeded) {
    std::vector<std::string> slips = ListSlips(element, notNeeded);
    common::LoggedLines &told = common::LoggedLines::ForFiles();
    std::erase_if(slips, [&](const std::string &slip) { return !told.Add(std::string(path) + ": " + slip); });
    if (slips.empty()) return slips;
    for (const auto &[text, row] : Collect(element, notNeeded, true))
        if (const auto slip = std::ranges::find(slips, text); row && slip != slips.end())
            *slip += " (line " + std::to_string(row) + ')';
    return slips;
}

} // namespace kivo::xml
