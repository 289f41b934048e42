// Builds the tree of records from an effect file's XML document.

#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"
#include "engine/world/sfx/data/ControlFxData.h"
#include "engine/world/sfx/data/Fields.h"
#include "engine/world/sfx/data/ForceFxData.h"
#include "engine/world/sfx/data/GpuParticleSfxData.h"
#include "engine/world/sfx/data/ModelFxData.h"
#include "engine/world/sfx/data/ParticleFxData.h"
#include "engine/world/sfx/data/RibbonFxData.h"
#include "engine/world/sfx/data/SoundFxData.h"
#include "engine/world/sfx/data/SpriteFxData.h"
#include "engine/world/sfx/data/TrackRecords.h"

namespace kivo::world {

using utils::XmlDoc;

namespace {

// Gives all record classes a creator with one common signature, so that kKinds can hold plain
// function pointers. The result is owned through the base class, whose destructor is virtual.
template <class Record>
std::unique_ptr<SfxBaseData> New() {
    return std::make_unique<Record>();
}

// Element names are compared by their hashes.
constexpr struct Kind {
    uint32_t nameHash;
    std::unique_ptr<SfxBaseData> (*create)();
} kKinds[] = {
    {0xDB3F68F2, New<ParticlePolyFxData>},      // ParticleSystem
    {0x028C56CE, New<ParticleModelFxData>},     // ParticleModel
    {0x40E4E85F, New<ParticleResData>},         // ParticleRes
    {0x7765F4E8, New<ParticlePolyTubeFxData>},  // ParticlePolyTube
    {0x6CD00B9B, New<ModelFxData>},             // Model
    {0x4B58906F, New<VegCollisionSfxData>},     // VegCollision
    {0xF6B41839, New<SpriteFxData>},            // Sprite
    {0x37180E6A, New<LeadingFxData>},           // Leading
    {0x1A076019, New<LeadingExFxData>},         // LeadingEx
    {0x00446F00, New<LightingFxData>},          // LightingFx
    {0x4BFD9245, New<SoundWavFxData>},          // FxSound
    {0xC79CE6F3, New<SoundFmodFxData>},         // name unknown; "Zrigvjdy" has the same hash
    {0x133296D5, New<PolytubeFxData>},          // PolyTube
    {0x511984AD, New<PolytubeExFxData>},        // PolyTubeEx
    {0xF29CF5B0, New<DummyFxData>},             // Dummy
    {0xAFAC588D, New<FxGroupData>},             // FxGroup
    {0x9CFB45D6, New<SpeedFxData>},             // SpeedRate
    {0xF2A8D161, New<MtlCtrlFxData>},           // MtlCtrl
    {0x02562B46, New<ShaderCtrlFxData>},        // ShaderCtrl
    {0xC27D1C12, New<CameraShakeSfxData>},      // FxCamera
    {0x6F274B51, New<LensFlareSfxData>},        // LensFlare
    {0x1F95FDD5, New<PostProcessFxData>},       // PostProcess
    {0x4E646C07, New<GpuParticleSfxData>},      // GpuParticle
    {0x3A4290CF, New<WanderClusterData>},       // WanderCluster
    {0xE02BAA46, New<GroupClusterData>},        // GroupCluster
    {0x15A7B138, New<ParticleForceMagnetData>}, // PForceMagnet
    {0xA88E3017, New<ParticleForceVortexData>}, // PForceVortex
    {0x33B2E4D8, New<ParticleForceWaveData>},   // PForceWave
    {0x9A978599, New<ParticleForceScaleData>},  // PForceScale
    {0x2A8F7F0F, New<PhyExplodeSfxData>},       // PhyExplodeSfx
};
// Stops the build when a kind is added to the enumeration but not to the table, or the reverse. It
// compares only the counts, so it does not notice a repeated or mistaken hash.
static_assert(std::size(kKinds) == kSfxTypeCount);

// Returns null for an element that is not a kind of effect, such as a track; LoadChildren then
// skips it.
const Kind *FindKind(const XmlDoc &parent, int child) {
    char name[256];
    parent->GetChildName({}, child, name, {});
    const Kind *kind = std::ranges::find(kKinds, common::HashString(name), &Kind::nameHash);
    return kind == std::end(kKinds) ? nullptr : kind;
}

} // namespace

// Walks a document depth first and attaches a record for each effect element. One reader serves
// both documents of a file, so that the record limit and the single log message cover them
// together.
class SfxTreeReader {
public:
    // The result of Load is ignored on purpose: a record whose resource is missing stays in the
    // tree, and its children are still read.
    void LoadTree(SfxBaseData &record, const XmlDoc &element, int depth) {
        record.Load(element);
        LoadChildren(record, element, depth);
    }

    // Appends to what the record already has, which lets LoadFile call it a second time on the
    // root for the companion.
    void LoadChildren(SfxBaseData &record, const XmlDoc &element, int depth) {
        const int count = element->GetChildCount();
        if (count == 0) return;
        record.billboardType = fields::ReadField<int32_t>(element, "BillboardType");
        // The first track found is kept, so a companion cannot replace the one from the main
        // document.
        if (!record.track) record.track = ReadTrackRecord(element);

        // Find all children before reading the first: a document finds them fastest in one go.
        std::vector<std::pair<const Kind *, XmlDoc>> found;
        // HasRoom must be asked last, because it also counts the record. Elements of other kinds
        // therefore use up none of the limit.
        for (int i = 0; i < count; ++i)
            if (const Kind *kind = FindKind(element, i); kind && HasRoom(depth))
                found.emplace_back(kind, element.GetChild({}, i));
        for (const auto &[kind, childElement] : found) {
            SfxBaseData &child = *record.children.emplace_back(kind->create());
            // The child's whole subtree is read first, so its renderLevel already includes its
            // descendants. With levels 2, 3 and 1 for parent, child and grandchild, the child
            // drops to 1 and then so does the parent.
            LoadTree(child, childElement, depth + 1);
            // A child can only exist at levels where its parent does.
            if (!child.ignore) record.renderLevel = std::min(record.renderLevel, child.renderLevel);
        }
    }

private:
    // Reserves a place for one child of a parent at this depth. A parent at depth 63 can still
    // have children, at 64, but those cannot have any. The incremented count is at least 1, so it
    // converts to true.
    bool HasRoom(int parentDepth) {
        if (parentDepth < SfxBaseData::kMaxDepth && records_ < SfxBaseData::kMaxRecords) return ++records_;
        // The flag limits the message to one for each reader, however many records are dropped.
        if (!std::exchange(hasDropped_, true))
            common::LogError("Sfx records deeper than %d, or more than %d, are dropped!", SfxBaseData::kMaxDepth,
                             SfxBaseData::kMaxRecords);
        return false;
    }

    // Excludes the root, which LoadFile creates itself.
    int records_ = 0;
    bool hasDropped_ = false;
};

// The root element is read as a group whatever its name is. Of the companion only the children are
// used, not the attributes of its root element as group fields, and they follow those of the main
// document.
std::unique_ptr<FxGroupData> FxGroupData::LoadFile(const XmlDoc &document, const XmlDoc &companion) {
    auto root = std::make_unique<FxGroupData>();
    SfxTreeReader reader;
    reader.LoadTree(*root, document, 0);
    reader.LoadChildren(*root, companion, 0);
    return root;
}

} // namespace kivo::world
