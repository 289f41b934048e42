/*
 * Runs the clock of an animation, and loads and saves the settings that tracks and color effects
 * have in common. A derived class supplies its keys, flags, and names through virtual methods,
 * which LoadFromDoc and SaveToDoc call in a fixed order. During playback, Advance handles ordinary
 * steps in the header and comes here near the end of the range, where ends are counted and the
 * cycle type decides what follows.
 */
#include "engine/world2d/anim/Animation2D.h"

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Text.h"
#include "engine/world2d/XmlFiles.h"

#include <algorithm>

namespace kivo::world2d {

using common::LogError;
using utils::XmlDoc;

// The index of a word is the number of its CycleType, and is converted in both directions. Both
// lists must keep the same order.
static constexpr std::string_view kCycleWords[] = {"none", "loop", "turn_back"};
static constexpr char kUnknownCycle[] = "unsupport cicle type";

Animation2D::Animation2D(const char *name, int32_t attachAll)
    : attachType(attachAll), name_(name ? new std::string(name) : nullptr) {}

// Goes through the other constructor, so the copy has its own name, no node, no counted ends, and
// one reference.
Animation2D::Animation2D(const Animation2D &other)
    : Animation2D(other.name_ ? other.name_->c_str() : nullptr, other.attachType) {
    cycleType = other.cycleType;
    isPlaying = other.isPlaying;
}

// --- Clock. It always loops, and reports when another step like the last one would pass the end

void Animation2D::RestartClock(float firstTime, float lastTime) {
    // Leaves `reverse` and the end count as they are. Track2D sets its direction in OnReset, which
    // runs before this.
    clock_.SetLength(lastTime);
    clock_.SetRange(firstTime, lastTime);
    clock_.SetPosition(firstTime);
    clock_.Play();
    isEndCounted_ = false;
}

bool Animation2D::AdvanceNearEnd() {
    // Must be read before the clock moves, as a changed count is the sign that it has wrapped.
    const int32_t loops = clock_.GetLoopCount();
    if (!clock_.Update()) return false;
    const bool hasWrapped = clock_.GetLoopCount() != loops;
    const bool isAtEnd = clock_.GetEvent() == utils::PlayClock::Event::RangeEnd;
    if (hasWrapped || isAtEnd) CountEnds(hasWrapped, isAtEnd);
    return hasWrapped && cycleType == CycleType::Loop;
}

// Frames differ in length: a longer one may pass the end without a report, and after shorter ones the end may be
// reported again.
void Animation2D::CountEnds(bool hasWrapped, bool isAtEnd) {
    if (cycleType == CycleType::None) {
        ++endCount_;
        // The clock loops by itself, so after a wrap it is put back on the end that it has just
        // passed. When stopped, IsRunning is false until the next restart.
        if (hasWrapped) clock_.SetPosition(clock_.reverse ? clock_.GetRangeStart() : clock_.GetRangeEnd());
        clock_.Stop();
        return;
    }
    // With a range of 0 to 100 and steps of 30, the end is reported at 90 and counted. The next
    // step wraps, finds the flag set, and clears it without counting again. The wrap is handled
    // before the report, because a report in the same step belongs to the new loop.
    if (hasWrapped && !std::exchange(isEndCounted_, false)) ++endCount_;
    if (isAtEnd && !std::exchange(isEndCounted_, true)) ++endCount_;
    // With a range of 0 to 100, a step that ends 10 past the end has wrapped to 10. It continues
    // backward from 0 + 100 - 10 = 90.
    if (!hasWrapped || cycleType != CycleType::TurnBack) return;
    // Continue in the other direction, at the mirrored position.
    clock_.SetPosition(clock_.GetRangeStart() + clock_.GetRangeEnd() - clock_.GetPosition());
    clock_.reverse = !clock_.reverse;
}

// --- Files

// There need not be a separator between the words.
int32_t Animation2D::ReadFlagWords(const XmlDoc &element, const char *attribute, std::span<const FlagWord> words,
                                   const char *fallback) {
    // Each known word is cut out and replaced by a separator, so the text on both sides cannot
    // join into another word. "positionscale" becomes "|scale" and then "||", and sets both flags.
    std::string text = xml::String(element, attribute, fallback);
    int32_t flags = 0;
    for (const auto &[word, bits] : words) {
        std::string rest = sys::ReplaceAllCopy(text, word, "|");
        if (rest != text) flags |= bits;
        text = std::move(rest);
    }
    // Anything left besides separators is an unknown word. The attribute is rejected for the
    // diagnostics, but the flags that were recognized still count.
    if (text.find_first_not_of("| ,") != text.npos) element->Reject({}, attribute);
    return flags;
}

// Each word is followed by a separator, as in "alpha|color|", which ReadFlagWords accepts. Bits
// without a word are not written.
std::string Animation2D::FlagsToText(std::span<const FlagWord> words, int32_t flags) {
    std::string text;
    for (const auto &[word, bits] : words)
        if (flags & bits) text.append(word).append("|");
    return text;
}

bool Animation2D::LoadFromDoc(const XmlDoc &element, const char *path) {
    // Comes before the check, so a wrong element leaves the animation without keys, and it then
    // does nothing.
    DropKeys();
    if (xml::Name(element) != GetFormat().element) {
        LogError("%s", GetFormat().wrongElement);
        return false;
    }
    ReadKeys(element);
    const std::string word = xml::String(element, "CycleType", "none");
    const auto cycle = std::ranges::find(kCycleWords, word);
    // The new keys stay after an unknown word, together with the previous cycle type and flags.
    if (cycle == std::end(kCycleWords)) {
        LogError("%s \"%s\" (%s %s)", kUnknownCycle, word.c_str(), GetFormat().noun, path);
        return false;
    }
    cycleType = CycleType(cycle - kCycleWords);
    ReadFlags(element);
    // Comes last, because it reports what has not been read by now.
    LogDiagnostics(GetFormat().noun, path, element);
    return true;
}

bool Animation2D::SaveToDoc(const XmlDoc &element) const {
    // The unsigned comparison also catches negative numbers from scripts. It comes before the
    // first attribute is written.
    if (uint32_t(cycleType) >= std::size(kCycleWords)) {
        LogError(kUnknownCycle);
        return false;
    }
    element->SetAttributeString("", "Version", "0.0");
    if (name_) element->SetAttributeString("", "Name", *name_);
    element->SetAttributeString("", "CycleType", kCycleWords[size_t(cycleType)]);
    WriteFlags(element);
    WriteKeys(element);
    return true;
}

bool Animation2D::LoadFromFile(const char *path) {
    const XmlDoc element = ReadElementOfFile(path, GetFormat().element, GetFormat().noun);
    return element && LoadFromDoc(element, path);
}

bool Animation2D::LoadFromString(const char *text) { return LoadFromDoc(ReadElementOfText(text), kText); }

bool Animation2D::SaveToFile(const char *path) const {
    const XmlDoc element = MakeElementOfFile(GetFormat().element);
    // The file is not touched if the element could not be filled.
    return SaveToDoc(element) && element->SaveFile(path);
}

std::optional<std::string> Animation2D::SaveToString() const {
    const XmlDoc element = MakeElementOfText(GetFormat().element);
    return SaveToDoc(element) ? std::optional(element->GetXmlText()) : std::nullopt;
}

} // namespace kivo::world2d
