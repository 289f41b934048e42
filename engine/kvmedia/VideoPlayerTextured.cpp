/*
 * Creates a device's data provider at its first request with a picture, and returns the same one
 * afterwards.
 */
#include "engine/kvmedia/VideoPlayerTextured.h"

namespace kivo::media {

std::shared_ptr<dyntex::IDataProvider> VideoPlayerTextured::FetchDataProvider(dyntex::DeviceType device) {
    if (!GetShownFrame().data) return nullptr;
    auto &provider = providers_[device];
    if (!provider) provider = CreateDataProvider(device, slot_);
    return provider;
}

} // namespace kivo::media
