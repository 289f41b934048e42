#pragma once

#include "engine/social/farrowsdk/SdkText.h"

#include <memory>

namespace kivo::image {
class Surface;
}

// Orders and shares. They own the data that the library gets. Values for which the desktop's library has no field are
// ignored.
namespace kivo::farrowsdk {

class OrderInfo {
public:
    explicit OrderInfo(std::string_view productId);
    // Copies an order that the library reports. Works on any thread, because nothing is shared with the original.
    explicit OrderInfo(const QzFarrowSDK::QzOrderData &reported);
    OrderInfo(const OrderInfo &) = delete;
    ~OrderInfo();

    const QzFarrowSDK::QzOrderData &GetData() const { return data_; }
    void setOrderId(std::string_view id) { AssignText(data_.orderId, id); }
    void setOrderDesc(std::string_view text) { AssignText(data_.orderDesc, text); }
    void setOrderEtc(std::string_view) {}
    void setProductCount(uint32_t count) { data_.productCount = count; }
    // Converts the order for scripts. If there is not enough memory, returns false and leaves `out` unchanged.
    bool toJson(std::string &out) const;

private:
    QzFarrowSDK::QzOrderData data_{};
    std::string errorReason_;
};

class ShareInfo {
public:
    ShareInfo();
    ShareInfo(const ShareInfo &) = delete;
    ~ShareInfo();

    const QzFarrowSDK::QzShareData &GetData() const { return data_; }
    void setTitle(std::string_view title) { AssignText(data_.title, title); }
    void setText(std::string_view text) { AssignText(data_.text, text); }
    void setLink(std::string_view link) { AssignText(data_.link, link); }
    void setImage(std::string_view path) { AssignText(data_.image, path); }
    void setScope(std::string_view) {}
    void setShareChannel(int32_t) {}
    void setThumbnail(std::shared_ptr<image::Surface>) {}

private:
    QzFarrowSDK::QzShareData data_{};
};

} // namespace kivo::farrowsdk
