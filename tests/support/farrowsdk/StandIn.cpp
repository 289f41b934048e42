// A fake of the publishing channel's library. It stores properties, and calls back on its own thread. It writes what it
// receives to sdk.txt, and at the very end how many of its memory blocks have not been freed. After exitApp it keeps
// calling back until the process ends.
#include "engine/social/farrowsdk/QzFarrowSdk.h"

#include <atomic>
#include <cstring>
#include <fstream>
#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <thread>

using namespace QzFarrowSDK;

namespace {

// Guards the set and the counter below, as blocks are made and freed on the calling thread and on
// the answering threads.
std::mutex s_blockLock;
// The blocks that were handed out and not yet freed.
std::set<void *> s_blocks;
int s_wrongFrees = 0;

// Makes a block with 4 bytes for the count, the text and its final zero, so "c1" takes 7 bytes.
// The count of 1 belongs to the receiver, who has to give it back.
QzString Make(const std::string &text) {
    auto *block = static_cast<QzString>(FarrowSDKMalloc(text.size() + 5));
    block->count = 1;
    std::memcpy(reinterpret_cast<char *>(block) + 4, text.c_str(), text.size() + 1);
    return block;
}

// Uses up one reference of the block, which must not be null. The text is copied first because the
// block may be gone afterwards.
std::string Take(QzString block) {
    std::string text = block->text;
    if (--block->count == 0) FarrowSDKFree(block);
    return text;
}

class FakeFarrowSdk final : public IQzFarrowSdk {
public:
    ~FakeFarrowSdk() {
        // Has to be set before the join: the loop started by exitApp runs until then, and the join
        // would never return.
        isEnding_ = true;
        if (last_.joinable()) last_.join();
        // Needs no lock, since joining the last thread means that the ones before it have ended
        // too.
        notes_ << "blocks left: " << s_blocks.size() << ", wrong frees: " << s_wrongFrees << '\n';
    }

    // The answers use the delegate and the log function without checking them, so both have to be
    // set before initSdk.
    void setDelegate(IQzFarrowSdkDelgate *delegate) override { delegate_ = delegate; }
    void setLogCallback(void (*log)(const char *)) override { log_ = log; }
    const char *getChannel() override { return "stand-in"; }
    const char *getAppChannel() override { return "store"; }
    const char *getSdkVersion() override { return "1.2"; }
    const char *getPlatform() override { return "pc"; }
    const char *getUdid() override { return nullptr; }
    const char *getPayChannelByPid(const char *id) override {
        return std::strcmp(id, "gold") == 0 ? "wallet" : nullptr;
    }

    int32_t getPropInt(QzString key, int32_t otherwise) override {
        // A key that is read for the first time is stored with the given default. Asking with 5
        // and later with 7 returns 5 both times.
        return numbers_.try_emplace(Take(key), otherwise).first->second;
    }
    void setPropInt(QzString key, int32_t value) override { numbers_[Take(key)] = value; }
    QzString getPropStr(QzString key) override {
        const auto found = texts_.find(Take(key));
        // The caller gets a new block that it has to free, or null for an unknown key.
        return found == texts_.end() ? nullptr : Make(found->second);
    }
    void setPropStr(QzString key, QzString value) override { texts_[Take(key)] = Take(value); }

    bool initSdk() override {
        // The first call is answered with 3, later ones with 0. The count is taken here, so the
        // answering thread does not touch inits_.
        Later([this, isFirst = ++inits_ == 1] {
            // Arrives unchanged only if the receiver does not use it as a format.
            if (isFirst) log_("100%d broken");
            delegate_->onInitFinished(isFirst ? 3 : 0);
        });
        return true;
    }
    bool hasLogin() override { return isSignedIn_; }
    void login() override {
        // The flag is set first, so that hasLogin is already true inside the callback.
        Later([this] { isSignedIn_ = true, delegate_->onLoginFinished(0); });
    }
    void logout() override {
        notes_ << "logout\n";
        // After exitApp no answer is queued, as it would have to wait for the endless loop.
        if (!isTalking_) Later([this] { isSignedIn_ = false, delegate_->onLogoutFinished(0); });
    }
    void checkOrder(const QzOrderData *order) override {
        notes_ << "order " << order->productId->text << ' ' << order->orderId->text << ' ' << order->productCount
               << " '" << order->orderDesc->text << "' '" << order->orderEtc->text << "'\n";
        // Copies the values, because the order belongs to the caller and may be gone when the
        // thread runs.
        Later([this, id = std::string(order->orderId->text), count = order->productCount] { Report(id, count); });
    }
    void share(const QzShareData *share) override {
        notes_ << "share";
        for (QzString text : {share->type, share->title, share->text, share->link, share->image})
            notes_ << " '" << text->text << "'";
        notes_ << '\n';
    }
    void openManager() override { notes_ << "manager\n"; }
    void openWebView(const char *url) override { notes_ << "page " << url << '\n'; }
    void update(float) override {}
    void exitApp() override {
        isTalking_ = true;
        Later([this] {
            // Holds up the queue: answers requested after this one wait until the destructor sets
            // isEnding_.
            for (; !isEnding_; std::this_thread::sleep_for(std::chrono::milliseconds(1)))
                log_("still here"), Report("late", 1);
        });
    }

private:
    void Report(const std::string &id, uint32_t count) {
        // Too long for the buffer inside a usual std::string, so it lives on the heap. The pointer
        // in the order is valid only during the callback.
        std::string reason = "no reason that fits a short string";
        const QzOrderData order = {.orderId = Make(id),
                                   .productCount = count,
                                   .productCurrentPrice = 6.5,
                                   .orderErrReason = reason.c_str(),
                                   .channelProductId = Make("c1"),
                                   .orderStatus = 2};
        delegate_->onOrderCheckDone(&order);
        // Gives up the references made above. A receiver that wants to keep a text has to copy it
        // or raise its count.
        Take(order.orderId), Take(order.channelProductId);
    }
    // Runs each answer on a new thread, after the one before has ended.
    void Later(std::function<void()> answer) {
        // The thread before is moved into the new one, which joins it first. This also leaves
        // last_ empty, and assigning to a thread that is still joinable would end the process.
        last_ = std::thread([before = std::move(last_), answer]() mutable {
            if (before.joinable()) before.join();
            answer();
        });
    }

    IQzFarrowSdkDelgate *delegate_ = nullptr;
    void (*log_)(const char *) = nullptr;
    std::ofstream notes_{"sdk.txt"};
    std::map<std::string, int32_t> numbers_;
    std::map<std::string, std::string> texts_;
    int inits_ = 0;
    bool isTalking_ = false;
    // Atomic because one thread writes them while another reads.
    std::atomic<bool> isSignedIn_ = false, isEnding_ = false;
    std::thread last_;
};

} // namespace

IQzFarrowSdk *getFarrowSdkInstance(int32_t) {
    // Created by the first call. If that comes after the globals above are set up, it is destroyed
    // before them, and its destructor can still read them.
    static FakeFarrowSdk sdk;
    return &sdk;
}

void *FarrowSDKMalloc(size_t size) {
    const std::lock_guard lock(s_blockLock);
    return *s_blocks.insert(std::malloc(size)).first;
}

void FarrowSDKFree(void *block) {
    const std::lock_guard lock(s_blockLock);
    // Only known blocks are freed. A foreign pointer, or a block that is freed twice, is counted
    // instead.
    s_blocks.erase(block) ? std::free(block) : void(++s_wrongFrees);
}
