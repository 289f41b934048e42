/*
 * Turns the marks that readers left in a document into messages about unknown names and wrong
 * values. The document walks its own elements and passes each one to a DiagnosticList, which
 * decides what to report and where to descend. Messages are identified by their text, both to drop
 * duplicates and to match them with rows.
 */
#include "engine/utils/xml/Diagnostics.h"

#include "engine/common/log/LoggedLines.h"
#include "engine/utils/xml/DiagnosticList.h"

#include <algorithm>

namespace kivo::utils {

namespace {

std::string DescribeWrongValue(std::string text, uint32_t marks, const XmlValue &value) {
    text += " cannot be \"";
    value.ReadText([&](std::string_view piece) { text += piece; });
    text += '"';
    // The flags below kNumber add up to at most 31, so the division removes them. For example, 4 +
    // 3 * 32 = 100 gives 3 numbers.
    const uint32_t numbers = marks / kNumber;
    return numbers ? text + ": it needs " + std::to_string(numbers) + " numbers" : text;
}

} // namespace

bool DiagnosticList::EnterChild(std::string_view element, uint32_t marks, bool isEmpty) {
    // This mark overrides kKnown, because Reject looks the element up by its path, and that lookup
    // can mark it as known too.
    const bool isUnknown = marks & kUnknownName;
    if (!isUnknown && marks & (kKnown | kSkipped)) return !(marks & kSkipped);
    // A reader that reached an empty child had nothing to ask for inside it, so the child is not
    // reported.
    if (!isUnknown && isEmpty && marks & kReached) return false;
    std::string name = '<' + std::string(element) + '>';
    if (!std::ranges::count(notNeeded_, name)) Add("unknown element " + name);
    return false;
}

void DiagnosticList::AddAttribute(std::string_view element, std::string_view name, uint32_t marks,
                                  const XmlValue &value) {
    // For the name "Comment", the entry "Light.Comment" leaves "Light.", which matches the element
    // Light. ".Comment" leaves ".", which matches any element. "Light.MyComment" leaves "Light.My"
    // and does not match.
    const auto isThis = [&](std::string_view entry) {
        if (!entry.ends_with(name)) return false;
        entry.remove_suffix(name.size());
        return entry == "." || (entry.ends_with('.') && entry.substr(0, entry.size() - 1) == element);
    };
    const bool isWrong = marks & kWrongValue;
    // A wrong value is reported even if the attribute is listed as not needed.
    if (!isWrong && (marks & kKnown || std::ranges::any_of(notNeeded_, isThis))) return;
    std::string full = std::string(element) + '.' + std::string(name);
    Add(isWrong ? DescribeWrongValue(std::move(full), marks, value) : "unknown attribute " + full);
}

void DiagnosticList::AddValue(std::string_view element, uint32_t marks, const XmlValue &value) {
    if (marks & kWrongValue) Add(DescribeWrongValue(std::string(element), marks, value));
}

void DiagnosticList::Add(std::string text) {
    if (diagnostics_.size() > kMaxCount || std::ranges::count(diagnostics_, text, &Diagnostic::text)) return;
    // After 20 messages, the next new one is replaced by this text. The size is then 21, so the
    // test above drops everything that follows.
    if (diagnostics_.size() == kMaxCount) text = "there are more unknown names";
    diagnostics_.push_back({std::move(text), row_});
}

} // namespace kivo::utils

namespace kivo::xml {

static std::vector<utils::Diagnostic> Collect(const utils::XmlDoc &element, std::span<const std::string_view> notNeeded,
                                              bool withRows) {
    utils::DiagnosticList diagnostics(notNeeded, withRows);
    element->CollectDiagnostics(diagnostics);
    return diagnostics.Take();
}

std::vector<std::string> GetDiagnostics(const utils::XmlDoc &element, std::span<const std::string_view> notNeeded) {
    std::vector<std::string> texts;
    for (utils::Diagnostic &diagnostic : Collect(element, notNeeded, false))
        texts.push_back(std::move(diagnostic.text));
    return texts;
}

std::vector<std::string> TakeNewDiagnostics(std::string_view path, const utils::XmlDoc &element,
                                            std::span<const std::string_view> notNeeded) {
    std::vector<std::string> diagnostics = GetDiagnostics(element, notNeeded);
    common::LoggedLines &logged = common::LoggedLines::ForFiles();
    // This also records the messages, so a caller that discards the result will not get them again
    // for this path.
    std::erase_if(diagnostics,
                  [&](const std::string &diagnostic) { return !logged.Add(std::string(path) + ": " + diagnostic); });
    if (diagnostics.empty()) return diagnostics;
    // The second walk looks only for rows. It can make a text document parse again, so it runs
    // only if something new was found. A row of 0 adds no line number.
    for (const auto &[text, row] : Collect(element, notNeeded, true))
        if (const auto diagnostic = std::ranges::find(diagnostics, text); row && diagnostic != diagnostics.end())
            *diagnostic += " (line " + std::to_string(row) + ')';
    return diagnostics;
}

} // namespace kivo::xml
