#pragma once

#include <cstddef>
#include <cstdint>

// Everything that you need to write an account and payment library. The client loads libQzFarrowSdkFacebookGameroom.so
// from its own folder, or from the search path of the loader. The order of the virtual functions is part of the
// interface, so nothing here has a virtual destructor.
namespace QzFarrowSDK {

// Allocated with FarrowSDKMalloc, with room for the whole text and its zero. The code that reduces the count to 0 has
// to call FarrowSDKFree. The count is not atomic, so only one thread at a time may use a block.
struct QzStringBlock {
    int32_t count;
    char text[1];
};
// Null means an empty text. An argument or a result passes one reference to the receiver.
using QzString = QzStringBlock *;

struct QzOrderData {
    QzString orderId, productId;
    uint32_t productCount;
    double productCurrentPrice;
    const char *orderErrReason; // not reference-counted; null if there is none
    QzString productName, channelProductId;
    int32_t orderStatus;
    QzString sdkOrderId, orderDesc, orderEtc, signature, orderChannel, orderCurrency, userData;
    int32_t orderErrCode;
};
static_assert(sizeof(QzOrderData) == 128);

struct QzShareData {
    QzString type, unused1, title, text, furtherText, link, image, unused2;
};
static_assert(sizeof(QzShareData) == 64);

// Implemented by the client. Any thread may call these functions, at any time. Code 0 means success.
class IQzFarrowSdkDelgate {
public:
    virtual void onInitFinished(int32_t code) = 0;
    virtual void onLoginFinished(int32_t code) = 0;
    virtual void onLogoutFinished(int32_t code) = 0;
    virtual void onOrderCheckDone(const QzOrderData *order) = 0; // the client makes a copy
    virtual void unused4(int32_t, int32_t) {}
    virtual void unused5(int32_t, int32_t) {}
    virtual void unused6(int32_t, int32_t, int32_t, int32_t, int32_t, int32_t) {}

protected:
    ~IQzFarrowSdkDelgate() = default;
};

// Implemented by the library, and called on the client's main thread. The library owns the C strings that it returns.
// Records are only valid during the call.
class IQzFarrowSdk {
public:
    virtual void setDelegate(IQzFarrowSdkDelgate *delegate) = 0;
    virtual void unused1() {}
    virtual bool hasLogin() = 0;
    virtual const char *getChannel() = 0;
    virtual const char *getAppChannel() = 0;
    virtual const char *getSdkVersion() = 0;
    virtual const char *getPlatform() = 0;
    virtual const char *getPayChannelByPid(const char *productId) = 0;
    virtual void setLogCallback(void (*log)(const char *line)) = 0;
    virtual void unused9() {}
    virtual const char *getUdid() = 0;
    virtual void unused11() {}
    virtual int32_t getPropInt(QzString key, int32_t otherwise) = 0;
    virtual void setPropInt(QzString key, int32_t value) = 0;
    virtual QzString getPropStr(QzString key) = 0;
    virtual void setPropStr(QzString key, QzString value) = 0;
    virtual bool initSdk() = 0;
    virtual void login() = 0;
    virtual void logout() = 0;
    virtual void checkOrder(const QzOrderData *order) = 0;
    virtual void unused20() {}
    virtual void unused21() {}
    virtual void openManager() = 0;
    virtual void openWebView(const char *url) = 0;
    virtual void unused24() {}
    virtual void unused25() {}
    virtual void unused26() {}
    virtual void unused27() {}
    virtual void unused28() {}
    virtual void unused29() {}
    virtual void share(const QzShareData *share) = 0;
    virtual void update(float) = 0; // once a frame
    virtual void exitApp() = 0;

protected:
    ~IQzFarrowSdk() = default;
};

} // namespace QzFarrowSDK

extern "C" {
[[gnu::visibility("default")]] QzFarrowSDK::IQzFarrowSdk *getFarrowSdkInstance(int32_t zero);
[[gnu::visibility("default")]] void *FarrowSDKMalloc(size_t size);
[[gnu::visibility("default")]] void FarrowSDKFree(void *block);
}
