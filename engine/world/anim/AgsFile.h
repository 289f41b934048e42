#pragma once

#include "engine/world/anim/AnimTypes.h"

#include <map>
#include <optional>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

struct GisFile;

// What the model editor adds to an animation file, in an XML document ".ags" beside it. docs/characters.md lists its
// entries. Animations are numbered as in that file.
struct AgsFile {
    // An animation's element in "AnimationEventTracks" has its name behind so many characters.
    static constexpr size_t kEventTrackPrefixSize = 11;

    uint16_t initAnim = kNoAnim; // plays when a model enters a scene
    std::map<std::string, AnimSegment, std::less<>> segments;
    std::vector<AnimGroup> groups;
    std::vector<AnimSeq> seqs;

    // Into a new record. The events and transit times go into the animations. What names no animation is left out.
    void Read(const utils::XmlDoc &document, GisFile &file);

    // Null when there is none.
    const AnimSegment *FindAnimSegment(std::string_view name) const;
    // -1 when there is none.
    int FindAnimGroup(std::string_view name) const;
    int FindAnimSeq(std::string_view name) const;
    // Nothing without a document; a pair that it does not name is cut.
    std::optional<AnimTransit> GetTransit(uint16_t from, uint16_t to) const;

private:
    std::optional<AnimSeqItem> ReadSeqItem(const utils::XmlDoc &element, const char *seqName,
                                           const GisFile &file) const;
    void ReadTransits(const utils::XmlDoc &element, GisFile &file);

    bool isRead_ = false;
    std::map<std::pair<uint16_t, uint16_t>, AnimTransit> transits_;
};

} // namespace kivo::world
