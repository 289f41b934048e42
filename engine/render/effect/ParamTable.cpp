/*
 * Keeps parameter values as raw bytes in one block, at offsets that a shared schema gives. An
 * owner holds the whole schema and can add parameters; CopyFrom makes a table a copy, which shares
 * the schema but holds only the values at the front. Values attached at run time do not go into
 * this block: GetEffectiveBlock merges them into a second one when a reader asks for it. Changes
 * raise version_, and the merged block and the hash are made anew once the total from GetVersion
 * differs from the one they were made at.
 */
#include "engine/render/effect/ParamTable.h"

#include "engine/common/ByteWriter.h"
#include "engine/common/memory/ObjectPool.h"
#include "engine/render/effect/ParamSchema.h"
#include "engine/utils/Random.h"

#include <cmath>
#include <cstdlib>
#include <utility>

namespace kivo::render {
namespace {

// Never destroyed, because the tables of global objects are released at the very end of the process.
common::ObjectPool<ParamTable> &GetPool() {
    static auto &pool = *new common::ObjectPool<ParamTable>;
    return pool;
}

std::byte *ResizeBlock(std::byte *block, size_t size) {
    void *resized = block ? std::realloc(block, size + 1) : std::malloc(size + 1); // + 1: never an empty block
    if (!resized) throw std::bad_alloc();
    return static_cast<std::byte *>(resized);
}

ITexture *ReadTexture(const std::byte *value) {
    ITexture *texture;
    // Copies the pointer out of the bytes instead of casting, so the offset need not be aligned
    // for a pointer.
    std::memcpy(&texture, value, sizeof texture);
    return texture;
}

// djb2 and sdbm. Both take bytes as signed.
uint32_t HashSigned(std::span<const std::byte> bytes, uint32_t hash, uint32_t factor) {
    // A byte of 0xFF subtracts 1: Djb2 of this single byte is 5381 * 33 - 1 = 177572.
    for (std::byte byte : bytes) hash = hash * factor + uint32_t(int8_t(byte));
    return hash;
}
uint32_t Djb2(std::span<const std::byte> bytes) { return HashSigned(bytes, 5381, 33); }
uint32_t Sdbm(std::span<const std::byte> bytes) { return HashSigned(bytes, 0, 65599); }

// Writes an attached value over a table's own. If the types do not match, nothing changes. A value that is too long is
// cut.
void WriteAttachedValue(const ParamValue &value, const ParamItem &item, std::byte *target) {
    uint64_t version = 0;
    // The setters get a local version, so that a merge or a trial write does not touch the counter
    // of the table.
    ParamValue parameter(item.type, item.count, target, &version);
    const std::span<const std::byte> bytes = value.GetBytes();
    const bool areTextures = value.GetType() == ParamValueType::Texture && item.type == ParamValueType::Texture;
    // Texture pointers are copied without AddRef, so the holder of the target must not release
    // them. A value that is shorter than the target leaves the rest of it as it was.
    if (areTextures || (HoldsFloats(value.GetType()) && HoldsFloats(item.type))) {
        std::memcpy(target, bytes.data(), std::min(bytes.size(), parameter.GetBytes().size()));
    } else if (bool flag; value.GetBool(flag)) {
        if (!parameter.SetBool(flag)) parameter.SetInt(flag); // effects store `bool` as an integer
    } else if (const std::optional<double> number = GetNumber(value)) {
        SetNumber(parameter, *number);
    }
}

// Objects that differ only in their position on a light map are drawn together, so it does not count.
bool IsHashed(const ParamItem &item) {
    using enum ParamValueType;
    // Textures stay out, so tables that differ only in their textures have the same hash.
    return item.type != None && item.type != Texture && item.type != String && item.name != "lightmapTrans" &&
           item.name != "LightMapScale";
}

} // namespace

common::Held<ParamTable> ParamTable::Create() { return common::Held<ParamTable>(GetPool().Alloc()); }

void ParamTable::Release() { GetPool().Free(this); }

// Calls `action` with the offset of each texture value.
template <class Action>
void ParamTable::ForEachTexture(Action action) const {
    if (!schema_) return;
    for (uint32_t offset : schema_->frontTextures) action(offset);
    // In a copy, count_ equals frontCount and the loop ends at once. An owner goes on through the
    // engine's parameters, whose texture offsets are not listed.
    for (int32_t position = schema_->frontCount; position < count_; ++position)
        if (const auto &entry = schema_->entries[position]; entry.item.type == ParamValueType::Texture)
            action(entry.offset);
}

ParamTable::~ParamTable() {
    ForEachTexture([&](uint32_t offset) {
        if (ITexture *texture = ReadTexture(values_ + offset)) texture->Release();
    });
    std::free(values_);
}

void ParamTable::ReleaseTextures() {
    ForEachTexture([&](uint32_t offset) {
        ParamValue(ParamValueType::Texture, 1, values_ + offset, &version_).SetTexture(nullptr);
    });
}

// --- Entries

int32_t ParamTable::AddParam(ParamItem item) {
    // A copy has no values for the engine's part of the schema, so it cannot grow.
    if (!owner_ || item.count > RuntimeParamValue::kMaxCount) return -1;
    // If copies share the schema, they keep it, and this table gets a new one.
    if (schema_.use_count() != 1)
        schema_ = schema_ ? std::make_shared<ParamSchema>(*schema_) : std::make_shared<ParamSchema>();
    // Only this table holds the schema now, and it was created as a non-const object, so it can
    // change in place.
    auto &schema = const_cast<ParamSchema &>(*schema_);
    const int32_t position = schema.Add(std::move(item));
    if (position < 0) return -1;

    const ParamSchema::Entry &added = schema.entries[position];
    values_ = ResizeBlock(values_, schema.size);
    std::byte *target = values_ + added.offset;
    // Moves the values behind the new one up. If 4 bytes are added at offset 8 to a block of 20,
    // then 24 - 8 - 4 = 12 bytes move from 8 to 12. The gap is then zeroed, because a new texture
    // must read as null before anything releases it.
    std::memmove(target + added.GetSize(), target, schema.size - added.offset - added.GetSize());
    std::memset(target, 0, added.GetSize());
    ++count_;
    ++version_;
    return position;
}

// Adds the parameters at the front first, because they would move the ones behind them.
void ParamTable::AddParams(std::vector<ParamItem> items) {
    std::ranges::stable_partition(items, [](const ParamItem &item) { return !IsEngineSemantic(item.semantic); });
    auto schema = std::make_shared<ParamSchema>();
    for (ParamItem &item : items)
        if (item.count <= RuntimeParamValue::kMaxCount) schema->Add(std::move(item));
    values_ = ResizeBlock(nullptr, schema->size);
    std::memset(values_, 0, schema->size);
    // Counted in the schema, not in the list, because duplicate names and items with too many
    // elements are left out.
    count_ = int32_t(schema->entries.size());
    schema_ = std::move(schema);
    ++version_;
}

void ParamTable::Clear() {
    // Needs both the schema and the block, so it must run before they are dropped.
    ReleaseTextures();
    std::free(std::exchange(values_, nullptr));
    schema_.reset();
    count_ = 0;
    // Raises the version too, so that the hash and the merged block count as outdated.
    SetAttached({});
}

int32_t ParamTable::Find(ParamKey key) const {
    if (!schema_) return -1;
    if (key.bySemantic) {
        const auto slot = uint32_t(key.semantic);
        // Only copies can be searched by semantic; an owner finds nothing this way.
        return owner_ || slot >= kMaterialSemanticCount ? -1 : schema_->semanticSlots[slot];
    }
    const auto found = schema_->nameIndex.find(key.name);
    // The index covers the whole schema. In a copy, the engine's parameters lie at count_ and
    // above and must stay hidden, because the block has no bytes for them.
    return found != schema_->nameIndex.end() && found->second < count_ ? found->second : -1;
}

const ParamItem *ParamTable::GetItem(int32_t position) const {
    return position >= 0 && position < count_ ? &schema_->entries[position].item : nullptr;
}

ParamValue ParamTable::GetValue(int32_t position) {
    const ParamItem *item = GetItem(position);
    if (!item) return {};
    return {item->type, item->count, values_ + schema_->entries[position].offset, &version_};
}

const ParamValue ParamTable::GetEffectiveValue(int32_t position) const {
    const ParamItem *item = GetItem(position);
    if (!item) return {};
    // ParamValue takes writable pointers, so only the const return type keeps callers from
    // writing. With attached values, the result points into the merged block, which a later merge
    // may move.
    std::byte *target = const_cast<std::byte *>(GetEffectiveBlock()) + schema_->entries[position].offset;
    return {item->type, item->count, target, const_cast<uint64_t *>(&version_)};
}

// Also returns `absent` if the parameter is not a Float, and for an owner, where Find knows no
// semantics.
float ParamTable::GetFloatOr(ShaderSemantic semantic, float absent) const {
    const int32_t position = Find(semantic);
    if (position >= 0 && schema_->entries[position].item.type == ParamValueType::Float)
        std::memcpy(&absent, GetEffectiveBlock() + schema_->entries[position].offset, sizeof absent);
    return absent;
}

// --- Copies

void ParamTable::CopyFrom(const IParamTable &table) {
    const auto &source = static_cast<const ParamTable &>(table);
    // Without this check, Clear would destroy the values that are to be copied.
    if (&source == this) return;
    if (schema_ || !attached_.empty()) Clear();
    owner_ = false;
    ++version_;
    if (!source.schema_) return;

    const ParamSchema &schema = *source.schema_;
    // Takes only the front part, even from an owner that has more. Attached values are not taken
    // over.
    const uint32_t size = schema.GetBlockSize(schema.frontCount);
    values_ = ResizeBlock(nullptr, size);
    std::memcpy(values_, source.values_, size);
    schema_ = source.schema_;
    count_ = schema.frontCount;
    // The memcpy duplicated the pointers, and the destructor releases each of them, so each needs
    // a reference of its own. This relies on schema_ and count_ being set already.
    ForEachTexture([&](uint32_t offset) {
        if (ITexture *texture = ReadTexture(values_ + offset)) texture->AddRef();
    });

    if (const int32_t seed = schema.semanticSlots[size_t(ShaderSemantic::MaterialSeed)]; seed >= 0) {
        utils::Random random;
        // Seeded with the address of this table, so that the copies of one source do not all get
        // the same number.
        random.Seed(uint32_t(reinterpret_cast<uintptr_t>(this)));
        GetValue(seed).SetFloat(random.NextFloat(0, 1));
    }
}

ParamTablePtr ParamTable::Clone() const {
    common::Held<ParamTable> copy = Create();
    if (copy) copy->CopyFrom(*this);
    return copy;
}

void ParamTable::CopyValuesFrom(const IParamTable &table, bool withAttached) {
    const auto &other = static_cast<const ParamTable &>(table);
    for (int32_t position = 0; position < count_; ++position) {
        // With a shared schema the positions agree. Otherwise, the names decide.
        const int32_t source = other.schema_ == schema_ ? position : other.Find(GetItem(position)->name);
        GetValue(position).Assign(other.GetValue(source));
    }
    if (withAttached) SetAttached(other.attached_);
}

// --- Attached values

// The version must increase even if values with a high version are removed.
void ParamTable::SetAttached(std::vector<RuntimeParamValuePtr> attached) {
    // Takes in the versions of the old values before they go. With version_ 5 and one value at
    // version 7, the total is 12; version_ becomes 13, so the total grows even if nothing is
    // attached afterwards.
    version_ = GetVersion() + 1;
    attached_ = std::move(attached);
}

void ParamTable::AttachValue(const RuntimeParamValuePtr &value) {
    // A value that is in the list twice would count twice in GetVersion, and DetachValue would
    // remove only one of the two.
    if (!value || std::ranges::find(attached_, value) != attached_.end()) return;
    attached_.push_back(value);
    ++version_;
}

void ParamTable::DetachValue(const RuntimeParamValue *value) {
    const auto found = std::ranges::find(attached_, value, &RuntimeParamValuePtr::get);
    if (found == attached_.end()) return;
    // Keeps the share of this value in the total, plus 1. Must come before the erase, which may
    // drop the last reference to the value.
    version_ += value->GetVersion() + 1;
    attached_.erase(found);
}

const std::byte *ParamTable::MergeAttachedValues() const {
    const uint64_t version = GetVersion();
    // effectiveVersion_ starts at 0 and version_ at 1, so the first call builds the block.
    if (std::exchange(effectiveVersion_, version) == version) return effective_.data();
    effective_.assign(values_, values_ + (schema_ ? schema_->GetBlockSize(count_) : 0));
    // Goes in the order of attaching, so if two values have the same key, the later one is written
    // last.
    for (const RuntimeParamValuePtr &value : attached_)
        if (const int32_t position = Find(value->GetKey()); position >= 0)
            WriteAttachedValue(*value, schema_->entries[position].item, &effective_[schema_->entries[position].offset]);
    return effective_.data();
}

uint64_t ParamTable::GetVersion() const {
    uint64_t version = version_;
    // With a sum, a change of one attached value shows in the total, as long as the versions of
    // the values only grow.
    for (const RuntimeParamValuePtr &value : attached_) version += value->GetVersion();
    return version;
}

// --- Comparing

bool ParamTable::IsSameAs(const ParamTable &other) const {
    // The same schema means the same offsets, and only then does memcmp compare like with like.
    // Attached values are compared by pointer and in order. Tables with equal values but separate
    // schemas give false here; HasValuesOf compares those by name.
    return schema_ == other.schema_ && count_ == other.count_ && attached_ == other.attached_ &&
           (!count_ || std::memcmp(values_, other.values_, schema_->GetBlockSize(count_)) == 0);
}

bool ParamTable::IsEffective(const RuntimeParamValue &value) const {
    const int32_t position = Find(value.GetKey());
    // The table lacks this parameter, so a merge would skip the value.
    if (position < 0) return true;
    const ParamSchema::Entry &entry = schema_->entries[position];
    std::byte changed[16];
    if (entry.GetSize() > sizeof changed) return false;
    const std::byte *own = GetEffectiveBlock() + entry.offset;
    std::memcpy(changed, own, entry.GetSize());
    // Tries the value on a copy of the bytes, with the same conversion that a merge uses.
    WriteAttachedValue(value, entry.item, changed);
    return std::memcmp(changed, own, entry.GetSize()) == 0;
}

bool ParamTable::HasValuesOf(const ParamTable &other) const {
    // Names are unique in a schema. So if the counts are equal and each own name is found in the
    // other table, both have the same parameters.
    if (count_ != other.count_) return false;
    const std::byte *values = GetEffectiveBlock(), *others = other.GetEffectiveBlock();
    for (int32_t position = 0; position < count_; ++position) {
        const ParamSchema::Entry &own = schema_->entries[position];
        const int32_t found = other.schema_ == schema_ ? position : other.Find(own.item.name);
        if (found < 0) return false;
        const ParamSchema::Entry &entry = other.schema_->entries[found];
        const bool isSame = own.item.type == entry.item.type && own.GetSize() == entry.GetSize() &&
                            std::memcmp(values + own.offset, others + entry.offset, own.GetSize()) == 0;
        if (!isSame && own.item.semantic != ShaderSemantic::MaterialSeed) return false;
    }
    return true;
}

uint64_t ParamTable::GetHash() {
    if (IsDirty()) {
        hash_ = ComputeHash();
        hashedVersion_ = GetVersion();
    }
    return hash_;
}

// Reads the table's own block, so attached values do not enter the hash.
uint64_t ParamTable::ComputeHash() const {
    if (!count_) return 0;
    std::vector<std::pair<uint32_t, uint32_t>> pairs;
    for (int32_t position = 0; position < count_; ++position) {
        const ParamSchema::Entry &entry = schema_->entries[position];
        // Only the first byte of a Bool counts, whatever the rest of its storage holds.
        const uint32_t size = entry.item.type == ParamValueType::Bool ? 1 : entry.GetSize();
        if (IsHashed(entry.item)) pairs.emplace_back(entry.nameHash, Djb2({values_ + entry.offset, size}));
    }
    // Makes the hash independent of the order in which the parameters were added.
    std::ranges::sort(pairs);
    common::ByteWriter writer;
    for (const auto &[name, value] : pairs) {
        writer.Write<uint32_t>(name);
        writer.Write<uint32_t>(value);
    }
    const auto bytes = std::as_bytes(std::span(writer.Bytes()));
    // Two hashes of the same bytes: Djb2 in the upper half, Sdbm in the lower. A table that has
    // only textures yields no pairs, and its hash is 5381 << 32, not 0.
    return uint64_t(Djb2(bytes)) << 32 | Sdbm(bytes);
}

bool Equals(const ParamValue &a, const ParamValue &b) {
    using enum ParamValueType;
    const ParamValueType type = a.GetType();
    // An absent value equals nothing, not even another absent one.
    if (!a || !b || type != b.GetType() || a.GetCount() != b.GetCount()) return false;
    if (type == Matrix || type == Vector4Array) return false;
    if (!HoldsFloats(type)) return std::ranges::equal(a.GetBytes(), b.GetBytes());
    for (size_t offset = 0; offset < a.GetBytes().size(); offset += sizeof(float)) {
        float x, y;
        std::memcpy(&x, &a.GetBytes()[offset], sizeof x);
        std::memcpy(&y, &b.GetBytes()[offset], sizeof y);
        // Negated so that NaN counts as different. 0.50005 equals 0.5, but 0.5002 does not.
        if (!(std::abs(x - y) <= 0.0001f)) return false;
    }
    return true;
}

} // namespace kivo::render
