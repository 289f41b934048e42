/*
 * Attributes allocated bytes to nested loads, separately for each thread. BeginLoad puts a load on
 * the thread's stack with the current allocation count. EndLoad takes it off, computes the
 * difference and moves the load into the enclosing one, or into the thread's finished list if
 * there is none. DumpLoader writes these lists as an XML tree. The mutex guards the map of
 * threads, because loads on several threads change it.
 */
#include "engine/utils/profiling/MemProfiler.h"

#include "engine/common/log/DebugPrintf.h"
#include "engine/framework/Clock.h"
#include "engine/framework/Thread.h"
#include "engine/utils/profiling/IHeapSentry.h"
#include "engine/utils/profiling/PerfSystem.h"
#include "engine/utils/xml/XmlDoc.h"
#include "platform/Input.h"
#include "platform/KeyHook.h"
#include "platform/Library.h"
#include "platform/Message.h"

namespace kivo::utils {

MemProfiler &MemProfiler::Instance() {
    static MemProfiler profiler;
    return profiler;
}

static bool OnKey(const platform::Message &message) {
    constexpr intptr_t released = platform::keybits::AltHeld | platform::keybits::Released;
    // Both bits must be set, so a shortcut runs once, when the key is released with Alt held, and
    // not for the repeated messages of a key that is held down.
    if ((message.lParam & released) != released) return false;
    MemProfiler &profiler = MemProfiler::Instance();
    // F1 gives 1, so each case is the number of its function key.
    switch (int(message.wParam) - platform::key::F1 + 1) {
    case 5:
        profiler.Start("haha");
        return true;
    case 6:
        profiler.DumpLoader();
        return true;
    case 7:
        profiler.Dump("haha");
        return true;
    case 8:
        profiler.PrintStats();
        return true;
    case 9:
        PerfSystem::Instance().GetReports().WriteItems();
        return false;
    default:
        return false;
    }
}

void MemProfiler::Enable(int value, bool measuresLoads) {
    startTime_ = sys::GetTimeMs();
    // Set before the library is looked up, so Alt+F9 writes its report even if there is no sentry.
    platform::SetKeyHook(OnKey);
    auto getSentry = reinterpret_cast<IHeapSentry *(*)()>(platform::FindExport("heapsentry.dll", "GetIntf"));
    IHeapSentry *sentry = getSentry ? getSentry() : nullptr;
    if (!sentry) return;
    sentry->Enable(value);
    // Must be stored before measuresLoads_: a thread that sees the flag uses the pointer without
    // checking it.
    sentry_ = sentry;
    measuresLoads_ = measuresLoads;
    common::DebugPrintf("HeapSentry profiling enabled.\n");
}

void MemProfiler::Notify(const void *scriptThread) {
    if (IHeapSentry *sentry = sentry_) sentry->Notify(scriptThread);
}
void MemProfiler::Dump(const char *name) {
    if (IHeapSentry *sentry = sentry_) sentry->Dump(name);
}
void MemProfiler::ReleaseFreeMemory() {
    if (IHeapSentry *sentry = sentry_) sentry->ReleaseFreeMemory();
}
void MemProfiler::PrintStats() {
    if (IHeapSentry *sentry = sentry_) sentry->PrintStats();
}

void MemProfiler::BeginLoad(const char *name, MemLoadKind kind) {
    if (!measuresLoads_) return;
    const uint32_t thread = sys::CurrentThreadId();
    Load load{.name = name, .kind = kind, .time = uint32_t(sys::GetTimeMs() - startTime_)};
    std::lock_guard lock(mutex_);
    std::vector<Load> &open = threads_[thread].open;
    open.push_back(std::move(load));
    // Read after the load is stored, so that memory allocated for the record itself does not count
    // towards this load.
    open.back().begin = sentry_.load()->GetThreadAllocated(thread);
}

uint32_t MemProfiler::EndLoad() {
    if (!measuresLoads_) return 0;
    const uint32_t id = sys::CurrentThreadId();
    // Read before the bookkeeping below, which may allocate.
    const uint32_t end = sentry_.load()->GetThreadAllocated(id);
    std::lock_guard lock(mutex_);
    Thread &thread = threads_[id];
    if (thread.open.empty()) return 0; // started before the profiler was enabled
    Load load = std::move(thread.open.back());
    thread.open.pop_back();
    // The 32-bit subtraction stays right if the counter wraps once: from 0xFFFFFF00 to 0x100 gives
    // 0x200, or 512 bytes.
    load.size = end - load.begin;
    load.ownSize = int64_t(load.size);
    // A load of 1000 bytes with inner loads of 300 and 200 keeps 500 as its own size.
    for (const Load &inner : load.inner) load.ownSize -= int64_t(inner.size);
    const auto ownSize = uint32_t(load.ownSize);
    (thread.open.empty() ? thread.done : thread.open.back().inner).push_back(std::move(load));
    return ownSize;
}

// Drops the innermost open load together with the inner loads it has collected. The bytes it
// allocated then count as the enclosing load's own size.
void MemProfiler::AbortLoad() {
    if (!measuresLoads_) return;
    std::lock_guard lock(mutex_);
    Thread &thread = threads_[sys::CurrentThreadId()];
    if (!thread.open.empty()) thread.open.pop_back();
}

// Returns the total size in bytes.
uint64_t MemProfiler::WriteLoads(const std::vector<Load> &loads, XmlDoc &parent) {
    // Indexed by MemLoadKind, so the order must follow that enumeration.
    constexpr const char *kinds[] = {"ShareObject", "Model", "SFX", "Texture"};
    uint64_t total = 0;
    for (const Load &load : loads) {
        XmlDoc element = parent->AddChild(kinds[int(load.kind)]);
        element->SetAttributeString("", "name", load.name);
        element->SetAttributeString("", "alloc_size", std::to_string(load.ownSize));
        element->SetAttributeString("", "sum_alloc_size", std::to_string(load.size));
        element->SetAttributeUInt("", "load_time", load.time);
        // The returned total is not added, because load.size already includes the inner loads.
        WriteLoads(load.inner, element);
        total += load.size;
    }
    return total;
}

void MemProfiler::DumpLoader() {
    if (!sentry_) return;
    XmlDoc document;
    document.CreateRoot("Loader_Memory");
    uint64_t total = 0;
    {
        // Other threads that begin or end a load wait until the tree is built. Loads that are
        // still open are not written, nor are the finished loads inside them.
        std::lock_guard lock(mutex_);
        for (const auto &[id, thread] : threads_) {
            XmlDoc root = document->AddChild("Root");
            const uint64_t size = WriteLoads(thread.done, root);
            root->SetAttributeString("", "name", "root");
            root->SetAttributeString("", "sum_alloc_size", std::to_string(size));
            root->SetAttributeUInt("", "thread_id", id);
            total += size;
        }
    }
    document->SetAttributeString("", "all_alloc_size", std::to_string(total));
    document->SaveFile("Loader_Memory.xml");
}

} // namespace kivo::utils
