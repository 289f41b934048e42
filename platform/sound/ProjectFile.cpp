#include "platform/sound/ProjectFile.h"

#include "platform/sound/Channel.h"
#include "platform/sound/Room.h"

#include <map>
#include <pugixml.hpp>

#include <charconv>
#include <limits>
#include <set>
#include <unordered_set>

namespace platform::sound {

namespace {

using Node = pugi::xml_node;
using Names = std::set<std::string>;

constexpr size_t kMaxPathLength = 4096; // of an event; it also bounds how deep groups nest
constexpr int kMaxGroupDepth = 64;

// Continues after an error, but keeps only the first one.
class Reader {
public:
    explicit Reader(std::string_view text) : text_(text) {}

    std::optional<ProjectData> Read(std::string &remark) {
        pugi::xml_document document;
        const pugi::xml_parse_result parsed =
            document.load_buffer(text_.data(), text_.size(), pugi::parse_default, pugi::encoding_utf8);
        if (parsed)
            ReadRoot(document.document_element());
        else
            Fail(parsed.offset, parsed.description());
        remark = fault_;
        if (!fault_.empty()) return {};
        for (const auto &[name, offset] : ListUnknownAttributes(document.document_element()))
            remark += (remark.empty() ? "" : ", ") + name + " (line " + std::to_string(GetLine(offset)) + ')';
        return std::move(project_);
    }

private:
    static bool Is(Node node, std::string_view name) { return node.name() == name; }

    pugi::xml_attribute Find(Node node, const char *name) {
        const pugi::xml_attribute attribute = node.attribute(name);
        asked_.insert(attribute.hash_value());
        return attribute;
    }
    // Returns the attributes that were never read, each with the position of the first element that has it.
    std::map<std::string, ptrdiff_t> ListUnknownAttributes(Node node) const {
        std::map<std::string, ptrdiff_t> names;
        for (const pugi::xml_attribute attribute : node.attributes())
            if (!asked_.contains(attribute.hash_value()))
                names.emplace(node.name() + ('.' + std::string(attribute.name())), node.offset_debug());
        for (Node child : node) names.merge(ListUnknownAttributes(child));
        return names;
    }

    ptrdiff_t GetLine(ptrdiff_t offset) const {
        return 1 + std::ranges::count(text_.substr(0, size_t(std::max<ptrdiff_t>(offset, 0))), '\n');
    }
    void Fail(ptrdiff_t offset, const std::string &what) {
        if (fault_.empty()) fault_ = "line " + std::to_string(GetLine(offset)) + ": " + what;
    }
    void Fail(Node node, const std::string &what) { Fail(node.offset_debug(), node.name() + (" " + what)); }
    void Refuse(Node node) {
        if (node.type() == pugi::node_element) Fail(node, "does not belong here");
    }

    std::string ReadText(Node node, const char *attribute) {
        std::string text = Find(node, attribute).value();
        if (text.empty()) Fail(node, std::string("has no ") + attribute);
        return text;
    }
    // Reads the name of a group or an event, which becomes a part of event paths.
    std::string ReadStep(Node node) {
        std::string name = ReadText(node, "Name");
        if (name.find_first_of("/\\") != name.npos) Fail(node, "has a slash in its Name");
        return name;
    }
    void Claim(Node node, Names &names, const std::string &name) {
        if (!names.insert(name).second) Fail(node, name + " exists twice");
    }

    // These two leave the value unchanged if the attribute is missing.
    template <class Number>
    void ReadNumber(Node node, const char *attribute, Number &value,
                    std::type_identity_t<Number> min = std::numeric_limits<Number>::lowest(),
                    std::type_identity_t<Number> max = std::numeric_limits<Number>::max()) {
        if (!Find(node, attribute)) return;
        const std::string_view text = Find(node, attribute).value();
        Number number{};
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
        if (error == std::errc() && end == text.data() + text.size() && number >= min && number <= max)
            value = number;
        else
            Fail(node, std::string("has an invalid ") + attribute);
    }
    void ReadFlag(Node node, const char *attribute, bool &value) {
        if (!Find(node, attribute)) return;
        const std::string_view text = Find(node, attribute).value();
        value = text == "true";
        if (!value && text != "false") Fail(node, std::string("has an invalid ") + attribute);
    }

    void ReadRoot(Node root) {
        if (!Is(root, "EventProject")) return Fail(root, "is not an EventProject");
        for (Node next = root.next_sibling(); next; next = next.next_sibling()) Refuse(next);
        project_.name = ReadStep(root);
        for (Node child : root) {
            if (Is(child, "Cue"))
                ReadCue(child);
            else if (Is(child, "Reverb"))
                ReadReverb(child);
            else
                ReadMember(child, "", 0);
        }
    }

    void ReadMember(Node node, const std::string &prefix, int depth) {
        if (!Is(node, "Event") && !Is(node, "Group")) return Refuse(node);
        const std::string path = prefix + ReadStep(node);
        if (depth > kMaxGroupDepth || path.size() > kMaxPathLength) return Fail(node, "is nested too deeply");
        if (Is(node, "Event")) return ReadEvent(node, path);
        for (Node child : node) ReadMember(child, path + '/', depth + 1);
    }

    void ReadEvent(Node node, const std::string &path) {
        Claim(node, eventNames_, path);
        ClipData event{.name = path};
        ReadClip(node, event);
        ReadFlag(node, "Is3D", event.is3D);
        ReadNumber(node, "MinDistance", event.distances.min, 0);
        ReadNumber(node, "MaxDistance", event.distances.max, 0);
        if (event.distances.max < event.distances.min) Fail(node, "has a MaxDistance below its MinDistance");
        ReadNumber(node, "Priority", event.priority, 0, Playback::kLowestPriority);
        if (node.attribute("Category")) event.category = ReadText(node, "Category");
        project_.events.push_back(std::move(event));
    }

    void ReadCue(Node node) {
        ClipData cue{.name = ReadText(node, "Name"), .isLooped = true, .priority = 0}; // nothing replaces music
        std::ranges::replace(cue.name, '\\', '/');
        Claim(node, cueNames_, cue.name);
        ReadClip(node, cue);
        project_.cues.push_back(std::move(cue));
    }

    void ReadClip(Node node, ClipData &clip) {
        clip.file.name = ReadText(node, "File");
        ReadNumber(node, "Offset", clip.file.offset);
        ReadNumber(node, "Size", clip.file.size);
        ReadNumber(node, "Volume", clip.volume, 0);
        ReadFlag(node, "Loop", clip.isLooped);
        Names names;
        for (Node child : node) {
            if (Is(child, "Parameter"))
                Claim(child, names, clip.parameters.emplace_back(ReadParameter(child)).name);
            else
                Refuse(child);
        }
    }

    ParameterData ReadParameter(Node node) {
        ParameterData parameter{.name = ReadText(node, "Name")};
        ReadNumber(node, "Min", parameter.min);
        ReadNumber(node, "Max", parameter.max);
        if (parameter.max < parameter.min) Fail(node, "has a Max below its Min");
        parameter.value = Bound(parameter.value, parameter.min, parameter.max);
        ReadNumber(node, "Value", parameter.value, parameter.min, parameter.max);
        const std::string_view drives = Find(node, "Drives").value();
        if (drives == "Volume")
            parameter.drives = ParameterData::Drives::Volume;
        else if (drives == "Pitch")
            parameter.drives = ParameterData::Drives::Pitch;
        else if (!drives.empty())
            Fail(node, "has an invalid Drives");
        return parameter;
    }

    void ReadReverb(Node node) {
        ReverbData reverb{.name = ReadText(node, "Name")};
        Claim(node, reverbNames_, reverb.name);
        ReadNumber(node, "Preset", reverb.preset, 0, kReverbPresetCount - 1);
        project_.reverbs.push_back(std::move(reverb));
    }

    const std::string_view text_;
    ProjectData project_;
    Names eventNames_, cueNames_, reverbNames_;
    std::unordered_set<size_t> asked_; // attributes, by their hashes
    std::string fault_;
};

} // namespace

std::optional<ProjectData> ParseProject(std::string_view text, std::string &remark) {
    return Reader(text).Read(remark);
}

} // namespace platform::sound
