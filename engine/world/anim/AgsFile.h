#pragma once

#include "engine/world/anim/AnimTypes.h"

#include <map>
#include <optional>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

struct GisFile;

// Additional data for an animation file, which the model editor writes into an XML file (".ags") beside it.
// docs/characters.md lists its entries. The indices of animations are those of the animation file.
struct AgsFile {
    // The elements in "AnimationEventTracks" are named after their animations, with a prefix of this length.
    static constexpr size_t kEventTrackPrefixSize = 11;

    uint16_t initAnim = kNoAnim; // plays when a model enters a scene
    std::map<std::string, AnimSegment, std::less<>> segments;
    std::vector<AnimGroup> groups;
    std::vector<AnimSeq> seqs;

    // Call on a new object. Writes the events and transit times into the animations of `file`. Skips entries whose
    // animation does not exist.
    void Read(const utils::XmlDoc &document, GisFile &file);

    // Null when there is none.
    const AnimSegment *FindAnimSegment(std::string_view name) const;
    // -1 when there is none.
    int FindAnimGroup(std::string_view name) const;
    int FindAnimSeq(std::string_view name) const;
    // Returns how `from` blends into `to`, or nothing if the document does not contain the pair.
    std::optional<AnimTransit> GetTransit(uint16_t from, uint16_t to) const;

private:
    std::optional<AnimSeqItem> ReadSeqItem(const utils::XmlDoc &element, const char *seqName,
                                           const GisFile &file) const;
    void ReadTransits(const utils::XmlDoc &element, GisFile &file);

    std::map<std::pair<uint16_t, uint16_t>, AnimTransit> transits_;
};

} // namespace kivo::world
