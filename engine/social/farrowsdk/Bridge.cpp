/*
 * Loads the publishing library at run time and is the only path to it for the rest of this code.
 * GetSdk() returns the library, or an object that does nothing if it cannot be loaded, so callers
 * need no null test. The library reports results to a delegate, possibly on its own threads;
 * PushEvent queues them under a lock, and TakeEvents hands them to the main thread. Disconnect
 * ends both the log and the queue.
 */
#include "engine/social/farrowsdk/Bridge.h"

#include "platform/Library.h"

#include <atomic>
#include <cstring>
#include <mutex>
#include <utility>

namespace kivo::farrowsdk {

using namespace QzFarrowSDK;

namespace {

// Strings of type QzString are handed over to the function that receives them, so even these empty
// versions must release them or they would leak.
class NoSdk final : public IQzFarrowSdk {
    void setDelegate(IQzFarrowSdkDelgate *) override {}
    bool hasLogin() override { return false; }
    const char *getChannel() override { return ""; }
    const char *getAppChannel() override { return ""; }
    const char *getSdkVersion() override { return ""; }
    const char *getPlatform() override { return ""; }
    const char *getPayChannelByPid(const char *) override { return ""; }
    void setLogCallback(void (*)(const char *)) override {}
    const char *getUdid() override { return ""; }
    int32_t getPropInt(QzString key, int32_t) override { return ReleaseText(key), 0; }
    void setPropInt(QzString key, int32_t) override { ReleaseText(key); }
    QzString getPropStr(QzString key) override { return ReleaseText(key), nullptr; }
    void setPropStr(QzString key, QzString value) override { ReleaseText(key), ReleaseText(value); }
    bool initSdk() override { return false; }
    void login() override {}
    void logout() override {}
    void checkOrder(const QzOrderData *) override {}
    void openManager() override {}
    void openWebView(const char *) override {}
    void share(const QzShareData *) override {}
    void update(float) override {}
    void exitApp() override {}
};

// Everything that the library's threads can access. Never destroyed, because they may run longer than static objects
// exist.
struct QzFarrowSdkDelgate final : IQzFarrowSdkDelgate {
    void onInitFinished(int32_t code) override {
        // Set before the event is queued, so that is_init is already true when the script's
        // callback runs.
        if (code == 0) isInitialised = true;
        PushEvent({SdkEvent::Init, code});
    }
    void onLoginFinished(int32_t code) override { PushEvent({SdkEvent::Login, code}); }
    void onLogoutFinished(int32_t code) override { PushEvent({SdkEvent::Logout, code}); }
    void onOrderCheckDone(const QzOrderData *order) override {
        // The order is turned into an OrderInfo at once, because the event is handled later, after
        // this call has returned. A null order produces no event.
        if (order) PushEvent({SdkEvent::Order, std::make_shared<OrderInfo>(*order)});
    }

    // Atomic because the main thread reads it without taking eventLock.
    std::atomic<bool> isInitialised = false;

    std::mutex eventLock;
    std::vector<SdkEvent> events;
    bool isConnected = true;

    std::mutex logLock; // held while a line is written, so that Disconnect waits for it
    LogInterface log = nullptr;
};

QzFarrowSdkDelgate &GetDelegate() {
    static auto &delegate = *new QzFarrowSdkDelgate;
    return delegate;
}

void SdkLogLine(const char *line) {
    constexpr size_t longest = 1023;
    const std::lock_guard lock(GetDelegate().logLock);
    // Lines are cut to 1023 bytes, and strnlen never looks further than that for the end. A null
    // line is logged as an empty one.
    if (GetDelegate().log) GetDelegate().log(line ? std::string(line, strnlen(line, longest)).c_str() : "");
}

template <class Function>
Function *FindExport(const char *name) {
    return reinterpret_cast<Function *>(platform::FindExport("QzFarrowSdkFacebookGameroom.dll", name));
}

// Any missing export, or a null instance, leads to the object that does nothing. The instance is
// requested only if both memory functions were found, since strings cannot be exchanged without
// them.
IQzFarrowSdk &LoadSdk() {
    static NoSdk none;
    const auto getInstance = FindExport<decltype(getFarrowSdkInstance)>("getFarrowSdkInstance");
    if (!getInstance) return none;
    const auto allocate = FindExport<decltype(FarrowSDKMalloc)>("FarrowSDKMalloc");
    const auto free = FindExport<decltype(FarrowSDKFree)>("FarrowSDKFree");
    IQzFarrowSdk *sdk = allocate && free ? getInstance(0) : nullptr;
    if (!sdk) return none;
    // The allocator comes first: once the delegate is set, the library can report an order, and
    // the delegate then creates an OrderInfo.
    BindAllocator(allocate, free);
    sdk->setDelegate(&GetDelegate());
    sdk->setLogCallback(SdkLogLine);
    return *sdk;
}

} // namespace

// The library is loaded on the first call, and the outcome is final: after a failure, later calls
// return the same substitute and do not try again.
IQzFarrowSdk &GetSdk() {
    static IQzFarrowSdk &sdk = LoadSdk();
    return sdk;
}

bool IsSdkInited() { return GetDelegate().isInitialised; }

// GetSdk() is evaluated before the arguments, so the library is loaded before their strings are created.
int32_t GetPropInt(std::string_view key, int32_t otherwise) { return GetSdk().getPropInt(MakeText(key), otherwise); }
void SetPropInt(std::string_view key, int32_t value) { GetSdk().setPropInt(MakeText(key), value); }
void SetPropStr(std::string_view key, std::string_view value) { GetSdk().setPropStr(MakeText(key), MakeText(value)); }

std::string GetPropStr(std::string_view key) {
    // The returned string belongs to the caller. Its text is copied before the release, and the
    // key is given away to the library.
    QzString value = GetSdk().getPropStr(MakeText(key));
    std::string text = ReadText(value);
    ReleaseText(value);
    return text;
}

std::unique_ptr<OrderInfo> CreateOrderInfo(std::string_view productId) {
    // Called only for its effect: loading the library binds the allocator, which must happen
    // before the order's strings are created.
    GetSdk();
    return std::make_unique<OrderInfo>(productId);
}

std::unique_ptr<ShareInfo> CreateShareInfo() {
    GetSdk();
    return std::make_unique<ShareInfo>();
}

// Can be called from the library's threads. After Disconnect, events are dropped.
void PushEvent(SdkEvent event) {
    const std::lock_guard lock(GetDelegate().eventLock);
    if (GetDelegate().isConnected) GetDelegate().events.push_back(std::move(event));
}

std::vector<SdkEvent> TakeEvents() {
    // Must stay before the lock. The library can call the delegate from within update, and
    // PushEvent would then wait for a mutex that this thread already holds.
    GetSdk().update(0);
    const std::lock_guard lock(GetDelegate().eventLock);
    return std::exchange(GetDelegate().events, {});
}

// Taking logLock means that this waits for a line in progress. Once it returns, the previous sink
// is no longer called.
void SetLogInterface(LogInterface sink) {
    const std::lock_guard lock(GetDelegate().logLock);
    GetDelegate().log = sink;
}

void Disconnect() {
    SetLogInterface(nullptr);
    std::vector<SdkEvent> unheard; // destroyed after unlocking, because that calls the library
    // Declared after unheard, so it is destroyed first and the lock is free when the events are.
    // Clearing the flag and taking the events under one lock leaves no gap in which an event could
    // still be queued.
    const std::lock_guard lock(GetDelegate().eventLock);
    GetDelegate().isConnected = false;
    unheard.swap(GetDelegate().events);
}

} // namespace kivo::farrowsdk
