#include "engine/kvdyntex/DynamicTextureDx9.h"

#include "engine/kvdyntex/DynTexLog.h"
#include "engine/kvimage/FormatTables.h"

#include <algorithm>

namespace kivo::dyntex {

using namespace platform::d3d9;

bool DynamicTextureDx9::Bind(const std::shared_ptr<IDataProvider> &provider) {
    auto *source = dynamic_cast<IDataProviderDX9 *>(provider.get());
    if (!source) {
        g_log.Error("DynamicTextureDx9 can only bind to DataProviderDX9");
        return false;
    }
    format_ = D3DFORMAT(image::ToD3DFormat(source->GetPixelFormat()));
    if (!format_) {
        g_log.Error("Unsupport d3d format %s", source->GetPixelFormat().ToString().c_str());
        return false;
    }
    source_ = source;
    size_ = {source->GetWidth(), source->GetHeight()};
    return true;
}

bool DynamicTextureDx9::CreateTexture(Size size) {
    Ref<IDirect3DTexture9> made;
    if (Failed(device_.CreateTexture(uint32_t(size.width), uint32_t(size.height), 1, D3DUSAGE_DYNAMIC, format_,
                                     D3DPOOL_DEFAULT, &made)))
        g_log.Error("(%s:%d): Create Dynamic Texture Failed", __FILE__, __LINE__);
    texture_ = std::move(made);
    size_ = size;
    return texture_ != nullptr;
}

void DynamicTextureDx9::ReleaseTexture() {
    D3DLOCKED_RECT locked;
    if (texture_ && !Failed(GetFlat().LockRect(0, &locked, nullptr, D3DLOCK_READONLY))) {
        released_.assign(locked.pBits, locked.pBits + size_t(locked.Pitch) * size_t(GetSize().height));
        GetFlat().UnlockRect(0);
    }
    texture_.reset();
}

void DynamicTextureDx9::Update() {
    if (!source_) return;
    const uint64_t serial = source_->GetFrameSerial();
    if (texture_ && serial && serial == shownSerial_) return;
    const bool hasFrame = source_->HasData();
    if (!hasFrame && (texture_ || released_.empty())) return;
    const Size size = hasFrame ? Size{source_->GetWidth(), source_->GetHeight()} : GetSize();
    if ((!texture_ || size != GetSize()) && !CreateTexture(size)) return;

    D3DLOCKED_RECT locked;
    if (Failed(GetFlat().LockRect(0, &locked, nullptr, D3DLOCK_DISCARD)))
        return g_log.Error("(%s:%d): LockRect Failed", __FILE__, __LINE__);
    if (hasFrame)
        source_->CopyTo(locked.pBits, int32_t(locked.Pitch), size.width, size.height);
    else
        std::ranges::copy(released_, locked.pBits);
    GetFlat().UnlockRect(0);
    released_ = {};
    shownSerial_ = serial;
}

} // namespace kivo::dyntex
