/*
 * Serves memory from slabs, which are pages cut into equal slots, and keeps the bookkeeping
 * outside the pages. A request picks a size class, takes a slot from a slab with room, and adds a
 * page if there is none; a request that no class serves gets a slab of its own. Freeing goes the
 * other way, from the address to the slab and its cache. The exported functions share one Slabs
 * object and hold its lock through Locked. Five of them can be redirected to another table, which
 * has to happen before the first use.
 */
#include "netbase/memory/Kmem.h"

#include "netbase/Inside.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <list>
#include <map>
#include <mutex>
#include <string>
#include <vector>

namespace kivo::netbase {

namespace {

// The address sanitizer only detects overruns of a heap block. So in sanitizer builds, each object has its own page.
#ifdef __SANITIZE_ADDRESS__
constexpr bool kOneObjectAPage = true;
#else
constexpr bool kOneObjectAPage = false;
#endif

// Works for any step, not just powers of two: RoundUp(13, 8) is 20 / 8 * 8 = 16. The sum must not
// overflow, so callers limit huge sizes first.
constexpr size_t RoundUp(size_t size, size_t step) { return (size + step - 1) / step * step; }

// How a page is divided into slots for objects of one size.
struct Layout {
    // The 40 bytes for a record are only counted, because the Slab itself lives in byAddress_. For
    // 100-byte objects in a page of 65664 bytes, the unit is 104, perPage is 65624 / 104 = 631,
    // and waste is 40.
    Layout(size_t objectSize, size_t pageSize) : unit(RoundUp(objectSize + 4, 8)) {
        constexpr size_t kRecordRoom = 40, kRecordSize = 32;
        // Large units give up the room in the page if the remainder is too small for it. An object
        // of 65656 bytes has a unit of 65664, which fills the default page exactly, so perPage is
        // 1 instead of 0.
        const bool isRecordApart = unit >= pageSize / 8 && !(unit > kRecordSize && pageSize % unit >= kRecordRoom);
        perPage = (isRecordApart ? pageSize : pageSize - std::min(pageSize, kRecordRoom)) / unit;
        waste = pageSize - unit * perPage + (isRecordApart ? kRecordSize : 0);
    }
    size_t unit, perPage, waste;
};

// A page of a cache. If `cache` is null, a single large block.
struct Slab {
    KmemCache *cache;
    char *page;
    // The first is the size reported to callers, the second the distance between slots.
    size_t objectSize, unit;
    // One flag for each slot. Find uses it to reject a block that is already free.
    std::vector<bool> isTaken;
    // A stack of the slots whose flag is false. The slot freed last is reused first.
    std::vector<uint32_t> freeSlots;

    bool IsEmpty() const { return freeSlots.size() == isTaken.size(); }
};

} // namespace

struct KmemCache {
    std::string name;
    size_t objectSize;
    std::vector<Slab *> roomy; // slabs with free slots
    int allocations = 0, releases = 0;
    // emptySlabs counts the slabs without a taken slot. It must be adjusted whenever a slab
    // becomes empty, stops being empty, or is dropped.
    size_t inUse = 0, emptySlabs = 0;
};

namespace {

// The state of the allocator. It does no locking itself, so it must be reached through Locked.
class Slabs {
public:
    bool IsReady() const { return pageSize != 0; }

    void Init(int shift) {
        // The extra 128 bytes let two objects of half the nominal size share a page: with shift
        // 16, two units of 32776 bytes take 65552 of 65664.
        pageSize = (size_t(1) << shift) + 128;
        // The largest class comes first, so that the near test below sees it. With shift 16 it
        // holds 65656 bytes, which is close enough to 65536 that no class of 65536 is added; 32768
        // down to 8 follow.
        AddClass(pageSize - 8, false);
        for (; shift >= 3; --shift) AddClass(size_t(1) << shift, true);
    }

    void AddClass(size_t size, bool near) {
        for (const KmemCache &cache : classes)
            if (cache.objectSize >= size && cache.objectSize - size <= (near ? size / 8 : 0)) return;
        classes.push_back({"kmem_" + std::to_string(size), size});
    }

    // Searches the size classes as well, so a new cache cannot take the name of an existing class.
    KmemCache *FindCache(std::string_view name) {
        for (std::list<KmemCache> *caches : {&classes, &named})
            for (KmemCache &cache : *caches)
                if (cache.name == name) return &cache;
        return nullptr;
    }

    void *Allocate(size_t size) {
        // If a class exists but has no memory left, the request fails; it is not retried as a
        // large block.
        if (KmemCache *cache = threshold && size > threshold ? nullptr : ClassFor(size)) return Take(*cache);
        Slab *large = AddSlab(nullptr, size, size, 1);
        return large ? TakeSlot(*large) : nullptr;
    }

    void *Take(KmemCache &cache) {
        if (cache.roomy.empty() && !Grow(cache)) {
            // Empty pages of other caches may free enough memory for a second attempt.
            Shrink();
            if (!Grow(cache)) return nullptr;
        }
        Slab &slab = *cache.roomy.back();
        // Must run before TakeSlot, while the slab still counts as empty.
        cache.emptySlabs -= slab.IsEmpty();
        void *object = TakeSlot(slab);
        // A full slab leaves the list but stays in byAddress_, where Free finds it again.
        if (slab.freeSlots.empty()) cache.roomy.pop_back();
        ++cache.inUse;
        Count(cache.allocations);
        return object;
    }

    void Free(const void *block) {
        const auto [slab, slot] = Find(block);
        if (!slab) return;
        KmemCache *cache = slab->cache;
        if (!cache) return Drop(*slab);
        // A full slab is not in the list. This test must come before the slot is returned, or the
        // slab would not be listed again.
        if (slab->freeSlots.empty()) cache->roomy.push_back(slab);
        slab->isTaken[slot] = false;
        slab->freeSlots.push_back(slot);
        --cache->inUse;
        Count(cache->releases);
        // Keep one empty page. Otherwise a block that is allocated and freed repeatedly would need a new page each
        // time.
        if (slab->IsEmpty() && ++cache->emptySlabs > (kOneObjectAPage ? 0 : 1)) Drop(*slab);
    }

    // Returns the size of the class, not of the request: with the default classes, a block
    // requested with 100 bytes reports 128.
    size_t SizeOf(const void *block) {
        const Slab *slab = Find(block).first;
        return slab ? slab->objectSize : 0;
    }

    void Shrink() {
        DropIf([](const Slab &slab) { return slab.IsEmpty(); });
    }

    template <class Test>
    void DropIf(Test test) {
        // The iterator moves on before Drop erases the element it pointed to. Other iterators of a
        // map stay valid.
        for (auto next = byAddress_.begin(); next != byAddress_.end();)
            if (Slab &slab = next++->second; test(slab)) Drop(slab);
    }

    size_t pageSize = 0, threshold = 0;
    // These count pages of caches, including named ones, but not large blocks.
    int pagesInUse = 0, pagesHandedOut = 0, pagesReturned = 0;
    // Lists, because slabs and callers hold pointers to the caches, which must stay valid when
    // others are added.
    std::list<KmemCache> classes, named;

private:
    // Counts in unsigned arithmetic, so that passing INT_MAX wraps instead of being undefined.
    static void Count(int &counter) { counter = int(unsigned(counter) + 1); }

    // Sizes up to 1 KiB are rounded up to a multiple of 4 bytes, and sizes up to 255 KiB to a multiple of 1 KiB, if
    // there is a class for the rounded size.
    KmemCache *ClassFor(size_t size) {
        const size_t rounded = size <= 1024 ? RoundUp(size, 4) : size <= 255 * 1024 ? RoundUp(size, 1024) : size;
        // The second pass helps when rounding overshoots the largest class. 65600 is rounded to
        // 66560, which no default class holds, but the unrounded size fits the class of 65656.
        for (size_t wanted : {rounded, size}) {
            KmemCache *best = nullptr;
            for (KmemCache &cache : classes)
                if (cache.objectSize >= wanted && (!best || cache.objectSize < best->objectSize)) best = &cache;
            if (best) return best;
        }
        return nullptr;
    }

    bool Grow(KmemCache &cache) {
        // perPage can be 0 for an object just below the page size, because the unit is rounded up
        // past the page. One object still fits at the start.
        const size_t slots = kOneObjectAPage ? 1 : std::max<size_t>(Layout(cache.objectSize, pageSize).perPage, 1);
        Slab *slab = AddSlab(&cache, cache.objectSize, kOneObjectAPage ? cache.objectSize : pageSize, slots);
        if (!slab) return false;
        cache.roomy.push_back(slab);
        ++cache.emptySlabs;
        ++pagesInUse;
        Count(pagesHandedOut);
        return true;
    }

    Slab *AddSlab(KmemCache *cache, size_t objectSize, size_t bytes, size_t slots) {
        // Asks for at least one byte, so that null means failure even for an empty object. The
        // limit also keeps the rounding in Layout from overflowing.
        char *page = bytes <= PTRDIFF_MAX ? static_cast<char *>(std::malloc(std::max<size_t>(bytes, 1))) : nullptr;
        if (!page) return nullptr;
        try {
            // The slots are pushed in descending order, so slot 0 is handed out first. If the
            // bookkeeping runs out of memory, the page is freed and the caller sees null instead
            // of an exception.
            Slab slab{cache, page, objectSize, Layout(objectSize, bytes).unit, std::vector<bool>(slots)};
            while (slots > 0) slab.freeSlots.push_back(uint32_t(--slots));
            return &byAddress_.emplace(uintptr_t(page), std::move(slab)).first->second;
        } catch (const std::bad_alloc &) {
            std::free(page);
            return nullptr;
        }
    }

    // The slab must have a free slot.
    static void *TakeSlot(Slab &slab) {
        const uint32_t slot = slab.freeSlots.back();
        slab.freeSlots.pop_back();
        slab.isTaken[slot] = true;
        return slab.page + slot * slab.unit;
    }

    // Only compares addresses, and never reads from the block, because the pointer may be invalid.
    std::pair<Slab *, uint32_t> Find(const void *block) {
        // Finds the first page that starts after the block. The page before it is the only one
        // that can contain the block.
        const auto after = byAddress_.upper_bound(uintptr_t(block));
        if (after == byAddress_.begin()) return {};
        auto &[start, slab] = *std::prev(after);
        const size_t offset = uintptr_t(block) - start, slot = offset / slab.unit;
        // With a unit of 104, offset 208 is slot 2, while offset 210 is rejected because it is
        // inside a slot. Offsets past the last slot and free slots are rejected too.
        if (offset % slab.unit || slot >= slab.isTaken.size() || !slab.isTaken[slot]) return {};
        return {&slab, uint32_t(slot)};
    }

    void Drop(Slab &slab) {
        if (KmemCache *cache = slab.cache) {
            // The list and the counters must be updated while the slab still exists; erasing the
            // map entry destroys it.
            std::erase(cache->roomy, &slab);
            cache->emptySlabs -= slab.IsEmpty();
            --pagesInUse;
            Count(pagesReturned);
        }
        char *page = slab.page;
        byAddress_.erase(uintptr_t(page));
        std::free(page);
    }

    // Ordered by page address for the search in Find. Map elements do not move, so the lists of
    // roomy slabs can point to them.
    std::map<uintptr_t, Slab> byAddress_;
};

constexpr int kDefaultShift = 16;
// Initialized at compile time, so that constructors of static objects in other files can already
// allocate.
constinit std::mutex s_lock;
// A null entry means that this function is not redirected.
constinit KmemTable s_replacement = {};

// Locks the allocator during an expression or a scope.
class Locked {
public:
    // Pass false if an allocator that is not set up needs no work, as when freeing, or if the call
    // must come before the setup.
    explicit Locked(bool setUp = true) {
        if (setUp && !slabs_.IsReady()) slabs_.Init(kDefaultShift);
    }
    Slabs *operator->() const { return &slabs_; }
    Slabs &operator*() const { return slabs_; }

private:
    static Slabs &Instance() {
        static Slabs &slabs = *new Slabs; // never deleted, because blocks are still freed while the process ends
        return slabs;
    }
    // Must be declared before slabs_, so that the lock is held while the instance is created and
    // set up.
    std::lock_guard<std::mutex> lock_{s_lock};
    Slabs &slabs_ = Instance();
};

// Must run without the lock: the entries of kOwn take it themselves, and std::mutex is not
// recursive.
void *Reallocate(const KmemTable &table, void *block, size_t size) {
    if (!block) return table.allocate(size);
    const size_t usable = table.size(block);
    // A usable size of 128 is kept for 97 bytes (384 < 388) but not for 96 (384 < 384 is false).
    // Size 0 frees the block and returns null.
    if (size && usable >= size && usable * 3 < size * 4) return block;
    void *moved = size ? table.allocate(size) : nullptr;
    if (moved) std::memcpy(moved, block, std::min(usable, size));
    table.free(block);
    return moved;
}

// The size of a plain block is stored in the word before it, with bit 0 set.
void *PlainAllocate(size_t size) {
    // Sizes are multiples of 4, which leaves bit 0 free for the mark: a request for 10 bytes
    // stores 12 | 1 = 13, and PlainSize returns 12.
    auto *header =
        size < PTRDIFF_MAX - 16 ? static_cast<size_t *>(std::malloc(sizeof(size_t) + RoundUp(size, 4))) : nullptr;
    if (!header) return nullptr;
    *header = RoundUp(size, 4) | 1;
    return header + 1;
}

void PlainFree(void *block) {
    if (block) std::free(static_cast<size_t *>(block) - 1);
}

size_t PlainSize(const void *block) {
    const size_t header = block ? static_cast<const size_t *>(block)[-1] : 0;
    return header & 1 ? header - 1 : 0;
}

const KmemTable kPlain = {PlainAllocate, PlainFree,
                          [](void *block, size_t size) { return Reallocate(kPlain, block, size); }, PlainSize, [] {}};
const KmemTable kOwn = {netbase_kmem_malloc, netbase_kmem_free, netbase_kmem_realloc, netbase_kmem_size,
                        netbase_kmem_shrink};

// A null name becomes NONAME, so a second unnamed cache cannot be created while the first exists.
std::string CacheName(const char *name) { return std::string(name ? name : "NONAME").substr(0, 31); }

} // namespace

void *netbase_kmem_malloc(size_t size) {
    return s_replacement.allocate ? s_replacement.allocate(size) : Locked()->Allocate(size);
}
void netbase_kmem_free(void *block) { s_replacement.free ? s_replacement.free(block) : Locked(false)->Free(block); }
size_t netbase_kmem_size(const void *block) {
    return s_replacement.size ? s_replacement.size(block) : Locked(false)->SizeOf(block);
}
void netbase_kmem_shrink() { s_replacement.shrink ? s_replacement.shrink() : Locked(false)->Shrink(); }

void *netbase_kmem_realloc(void *block, size_t size) {
    return s_replacement.reallocate ? s_replacement.reallocate(block, size) : Reallocate(kOwn, block, size);
}

Allocator *netbase_kmem_allocator() {
    // Goes through the exported functions, so containers follow an installed table too.
    static Allocator allocator = {[](Allocator *, size_t size) { return netbase_kmem_malloc(size); },
                                  [](Allocator *, void *block) { netbase_kmem_free(block); }};
    return &allocator;
}

int netbase_kmem_init(int shift, int, const size_t *extraSizes) {
    const Locked slabs(false);
    // If the allocator is already set up, this succeeds but keeps the old page size and ignores
    // the extra sizes.
    if (slabs->IsReady()) return 0;
    if (shift > 30) return -1;
    slabs->Init(shift > 0 ? shift : kDefaultShift);
    for (; extraSizes && *extraSizes; ++extraSizes)
        if (*extraSizes < slabs->pageSize) slabs->AddClass(*extraSizes, false);
    return 0;
}

// Also forgets the threshold and the named caches, whose pointers become invalid. The next use
// sets up the default page size, unless netbase_kmem_init is called first. An installed table
// stays.
void netbase_kmem_shutdown() {
    const Locked slabs(false);
    slabs->DropIf([](const Slab &) { return true; });
    *slabs = {};
}

int netbase_kmem_add_size(size_t size, int near) {
    const Locked slabs;
    if (size == 0 || size >= slabs->pageSize) return -1;
    slabs->AddClass(size, near);
    return 0;
}

void netbase_kmem_set_threshold(size_t bytes) { Locked(false)->threshold = bytes; }

int netbase_kmem_install(const KmemTable *table) {
    const Locked slabs(false);
    const KmemTable wanted = !table ? KmemTable() : intptr_t(table) == -1 ? kPlain : *table;
    // An entry of kOwn would make the exported function call itself without end.
    if (slabs->IsReady() || wanted.allocate == kOwn.allocate || wanted.free == kOwn.free ||
        wanted.reallocate == kOwn.reallocate || wanted.size == kOwn.size || wanted.shrink == kOwn.shrink)
        return -1;
    s_replacement = wanted;
    return 0;
}

const KmemTable *netbase_kmem_table(int plain) { return plain ? &kPlain : &kOwn; }

KmemCache *netbase_kmem_cache_create(const char *name, size_t size) {
    const Locked slabs;
    if (size >= slabs->pageSize || slabs->FindCache(CacheName(name))) return nullptr;
    return &slabs->named.emplace_back(KmemCache{CacheName(name), size});
}

void netbase_kmem_cache_delete(KmemCache *cache) {
    const Locked slabs(false);
    // Compares addresses without reading from the cache, so a size class or an unknown pointer is
    // ignored.
    const auto found = std::ranges::find_if(slabs->named, [&](const KmemCache &named) { return &named == cache; });
    if (found == slabs->named.end()) return;
    // Must come before the erase, because Drop still updates the cache.
    slabs->DropIf([&](const Slab &slab) { return slab.cache == cache; });
    slabs->named.erase(found);
}

KmemCache *netbase_kmem_cache_find(const char *name) { return Locked(false)->FindCache(CacheName(name)); }
void *netbase_kmem_cache_alloc(KmemCache *cache) { return cache ? Locked()->Take(*cache) : nullptr; }
// The cache argument is not needed, because the slab found by address knows its cache.
void netbase_kmem_cache_free(KmemCache *, void *object) { Locked(false)->Free(object); }

int netbase_kmem_cache_info(int index, int *inUse, int *allocations, int *releases, int *cached) {
    const Locked slabs(false);
    // A negative index becomes a huge size_t, so one comparison covers both ends.
    if (size_t(index) >= slabs->classes.size()) return -1;
    const KmemCache &cache = *std::next(slabs->classes.begin(), index);
    size_t freeSlots = 0;
    for (const Slab *slab : cache.roomy) freeSlots += slab->freeSlots.size();
    StoreResult(inUse, cache.inUse);
    StoreResult(allocations, cache.allocations);
    StoreResult(releases, cache.releases);
    StoreResult(cached, freeSlots);
    return int(cache.objectSize);
}

int netbase_kmem_page_info(int *inUse, int *handedOut, int *returned) {
    const Locked slabs(false);
    StoreResult(inUse, slabs->pagesInUse);
    StoreResult(handedOut, slabs->pagesHandedOut);
    StoreResult(returned, slabs->pagesReturned);
    return int(slabs->pageSize);
}

// The bytes cover the size classes alone, while the page memory also includes pages of named
// caches.
size_t netbase_kmem_usage(size_t *bytesInUse, size_t *pageMemory) {
    const Locked slabs(false);
    size_t bytes = 0;
    for (const KmemCache &cache : slabs->classes) bytes += cache.inUse * cache.objectSize;
    StoreResult(bytesInUse, bytes);
    StoreResult(pageMemory, slabs->pagesInUse * slabs->pageSize);
    return bytes;
}

size_t netbase_kmem_waste(size_t objectSize, size_t pageSize) {
    // For sizes where the rounding could overflow, the whole page counts as waste.
    return objectSize < PTRDIFF_MAX ? Layout(objectSize, pageSize).waste : pageSize;
}

} // namespace kivo::netbase
