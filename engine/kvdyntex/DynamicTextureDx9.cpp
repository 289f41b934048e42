#include "engine/kvdyntex/DynamicTextureDx9.h"

#include "engine/kvdyntex/DynTexLog.h"
#include "engine/kvimage/FormatTables.h"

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

void DynamicTextureDx9::Update() {
    if (!source_) return;
    const uint64_t serial = source_->GetFrameSerial();
    if ((texture_ && serial && serial == shownSerial_) || !source_->HasData()) return;
    const Size size{source_->GetWidth(), source_->GetHeight()};
    if ((!texture_ || size != GetSize()) && !CreateTexture(size)) return;

    auto &texture = static_cast<IDirect3DTexture9 &>(*texture_);
    D3DLOCKED_RECT locked;
    if (Failed(texture.LockRect(0, &locked, nullptr, D3DLOCK_DISCARD)))
        return g_log.Error("(%s:%d): LockRect Failed", __FILE__, __LINE__);
    source_->CopyTo(locked.pBits, int32_t(locked.Pitch), size.width, size.height);
    texture.UnlockRect(0);
    shownSerial_ = serial;
}

} // namespace kivo::dyntex
