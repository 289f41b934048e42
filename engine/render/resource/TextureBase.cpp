#include "engine/render/resource/TextureBase.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/kvdyntex/IDynamicTexture.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/render/resource/LookupTable.h"
#include "engine/render/resource/PixelRows.h"
#include "engine/render/resource/TextureFile.h"
#include "engine/render/resource/TextureMgr.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"
#include "engine/rm/TextureImpl.h"
#include "engine/rm/UpdateCommand.h"

#include <algorithm>
#include <cstring>

namespace kivo::render {
namespace {

using common::LogPrint;
using image::SurfaceDataBitmap;
using math3d::IntRect;

constexpr uint32_t kRowAlignment = 2; // as a power of two: 4 bytes

std::shared_ptr<rm::KVResource> MakeDeviceTexture(const rm::TextureDesc &desc) {
    return rm::ResourceManager::Instance().CreateResource(desc, {.usage = rm::ResourceUsage::Static});
}

rm::TextureType ToTextureType(image::ImageShape shape) {
    switch (shape) {
    case image::ImageShape::Surface:
        return rm::TextureType::Plain;
    case image::ImageShape::Cube:
        return rm::TextureType::Cube;
    case image::ImageShape::Volume:
        return rm::TextureType::Volume;
    default:
        return rm::TextureType::Array;
    }
}

uint32_t GetSizeOnDevice(const std::shared_ptr<rm::KVResource> &texture) {
    const rm::TextureImpl *impl = texture ? texture->GetTextureImpl() : nullptr;
    return impl ? impl->GetSize() : 0;
}

// Logs files that are unusual. They are loaded nevertheless.
void ReportUnusualSize(const image::Pyramid &levels, const char *name, const char *path, bool isCube, bool allLevels) {
    if (!isCube && levels.GetLevelCount() > 1 && levels.GetLevelCount() < levels.GetFullMipCount())
        common::LogError("Image file %s don't have complete mipmap chain.", name);
    const auto top = levels.GetLevel(0);
    if (top->IsPowerOfTwo() || (isCube && !allLevels)) return;
    common::DumpTraceLog();
    LogPrint(common::LogLevel::Info, "Try to load texture file %s with non-power-2 size (%d X %d)!", path,
             int(top->GetWidth()), int(top->GetHeight()));
}

} // namespace

TextureBase::TextureBase(const std::string &name, const TextureRequest &request)
    : SharedObject(ResType::Texture), request_(request), allLevelsRequested_(request.mipLevels == kAllMipLevels) {
    SetName(common::SharedString(std::string_view(name)));
}

TextureBase::~TextureBase() = default;

void TextureBase::Release() {
    const bool isAbandoned = isAbandoned_; // read first: an unused texture may be destroyed at any time
    if (DecRef() == 0 && isAbandoned) Destroy();
}

void TextureBase::Abandon() {
    if (IsReady()) ReleaseDeviceTexture();
    AddRef();
    isAbandoned_ = true;
    Release();
}

// --- Picture

const std::shared_ptr<TextureBase::Picture> &TextureBase::GetEmptyPicture() {
    static const auto &nothing = *new std::shared_ptr<Picture>(new Picture);
    return nothing;
}

std::shared_ptr<TextureBase::Picture> TextureBase::GetPicture() const {
    std::lock_guard lock(pictureMutex_);
    return picture_;
}

void TextureBase::Publish(Picture picture) {
    if (IsReady()) ReleaseDeviceTexture();
    isLost_ = picture.isLost;
    auto published = std::make_shared<Picture>(std::move(picture));
    {
        std::lock_guard lock(pictureMutex_);
        picture_.swap(published);
    }
    isReady_.store(true, std::memory_order_release);
}

bool TextureBase::HasFile() const { return !GetPicture()->isShared && GetName()[0] != '<' && GetName()[0]; }

int32_t TextureBase::Load() {
    if (IsReady()) return 0; // the picture does not come from a file
    Picture picture;
    if (!ReadFile(picture)) {
        MakeLost();
        return -1;
    }
    const bool mayFill = TextureMgr::Instance().CanCreateTextures();
    if (mayFill) UploadToDevice(picture);
    Publish(std::move(picture));
    if (!mayFill) DeferWork([this] { CreateDeviceTexture(); });
    return 0;
}

bool TextureBase::ReadFile(Picture &out) const {
    const bool isTable = request_.kind == TextureKind::LUT;
    TextureFile file = ReadTextureFile(GetName(), allLevelsRequested_ && !isTable);
    if (file.levels && !IsPlain())
        LogPrint(common::LogLevel::FrameTrace, "Creating texture %s ....", file.path.c_str());
    if (file.levels && isTable) file.levels = MakeLookupTable(*file.levels, GetName(), request_.format);
    if (!file.levels) return false;
    const auto top = file.levels->GetLevel(0);
    out.path = std::move(file.path);
    out.format = file.levels->GetPixelFormat();
    out.width = top->GetWidth();
    out.height = top->GetHeight();
    if (!isTable) out.fileSize = file.size;
    out.mipLevels = int32_t(file.levels->GetLevelCount());
    out.smallerLevels = isTable ? SmallerLevels::File : file.smallerLevels;
    out.desc.type = ToTextureType(top->GetType());
    out.desc.levels = std::move(file.levels);
    out.alphaLevels = std::move(file.alphaLevels);
    out.hasAlphaTexture = bool(out.alphaLevels);
    return true;
}

bool TextureBase::CreateEmpty() {
    const bool isCube = request_.kind == TextureKind::Cube;
    Picture picture;
    picture.format = request_.format;
    picture.width = uint32_t(request_.width);
    picture.height = uint32_t(isCube ? request_.width : request_.height);
    picture.desc = {.type = isCube ? rm::TextureType::Cube : rm::TextureType::Plain,
                    .width = picture.width,
                    .height = picture.height,
                    .mipmaps = request_.mipLevels == kAllMipLevels && !isCube,
                    .format = request_.format,
                    .renderable = !IsPlain()};
    if (picture.desc.mipmaps) picture.mipLevels = int32_t(image::GetMipLevelCount(picture.width, picture.height, 1));
    if (IsPlain())
        LogPrint(common::LogLevel::FrameTrace, "Creating empty texture (%d*%d)", request_.width, request_.height);
    // Some drivers crash if a texture is larger than they support.
    const device::KivoDevice *device = device::KivoDevice::Current();
    const bool isValid = request_.width > 0 && (isCube || request_.height > 0) &&
                         (!device || std::max(picture.width, picture.height) <= device->GetCaps().maxTextureSize);
    if (isValid && ShowGenerated(std::move(picture))) return true;
    common::LogError("Failed to create empty texture (%d*%d)!", request_.width, request_.height);
    return false;
}

bool TextureBase::CreateFilled(TexturePixels::Pixels pixels) {
    Picture picture;
    picture.format = pixels->GetPixelFormat();
    picture.width = pixels->GetWidth();
    picture.height = pixels->GetHeight();
    picture.desc.levels = image::Pyramid::Create(std::make_shared<image::Surface>(pixels), false);
    pixels_.Keep(std::move(pixels));
    return ShowGenerated(std::move(picture));
}

bool TextureBase::ShowGenerated(Picture picture) {
    const bool mayFill = TextureMgr::Instance().CanCreateTextures();
    if (mayFill && !UploadToDevice(picture)) return false;
    Publish(std::move(picture));
    if (!mayFill) DeferWork([this] { CreateDeviceTexture(); });
    return true;
}

bool TextureBase::CreateDynamic(const std::shared_ptr<dyntex::IDataProvider> &provider) {
    Picture picture;
    if (provider) picture.texture = rm::ResourceManager::Instance().CreateDynamicTexture(provider);
    if (!picture.texture) {
        common::LogError("Failed to create dynamic texture (%d*%d)!", provider ? provider->GetWidth() : 0,
                         provider ? provider->GetHeight() : 0);
        return false;
    }
    picture.desc.type = rm::TextureType::Dynamic;
    picture.format = provider->GetPixelFormat();
    picture.width = uint32_t(provider->GetWidth());
    picture.height = uint32_t(provider->GetHeight());
    Publish(std::move(picture));
    return true;
}

void TextureBase::SetFromDeviceTexture(std::shared_ptr<rm::KVResource> texture) {
    Picture picture;
    if (const rm::TextureImpl *impl = texture ? texture->GetTextureImpl() : nullptr) {
        picture.format = impl->GetPixelFormat();
        picture.width = impl->GetWidth();
        picture.height = impl->GetHeight();
        picture.mipLevels = int32_t(impl->GetLevelCount());
    }
    picture.texture = std::move(texture);
    picture.isShared = true;
    Publish(std::move(picture));
}

void TextureBase::MakeLost() {
    Picture picture;
    picture.isLost = true;
    picture.texture = TextureMgr::Instance().GetCheckerTexture();
    if (picture.texture) picture.format = picture.texture->GetTextureImpl()->GetPixelFormat();
    picture.width = picture.height = TextureMgr::kCheckerSize;
    Publish(std::move(picture));
}

void TextureBase::AddLevels() {
    if (!AreLevelsMissing()) return;
    const std::shared_ptr<Picture> shown = GetPicture();
    const auto next = std::make_shared<Picture>();
    if (!ReadFile(*next)) return;
    if (TextureMgr::Instance().CanCreateTextures())
        ReplacePicture(shown, next);
    else
        DeferWork([this, shown, next] { ReplacePicture(shown, next); });
}

void TextureBase::ReplacePicture(const std::shared_ptr<Picture> &shown, const std::shared_ptr<Picture> &next) {
    if (!UploadToDevice(*next)) return;
    bool isShown = false;
    {
        std::lock_guard lock(pictureMutex_);
        if (picture_ == shown) {
            picture_ = next;
            isShown = true;
        }
    }
    if (!isShown) return AddLevels(); // add them to the picture that a reload has set meanwhile
    const bool isSameSize = next->width == shown->width && next->height == shown->height;
    if (!isSameSize || next->format != shown->format) return pixels_.DropAll(); // the file has changed
    // Uploads what has been painted on the texture. If that changes meanwhile, the older pixels may have been uploaded
    // last, so upload again.
    for (TexturePixels::Pixels sent, kept; (kept = pixels_.GetLargest()) != sent; sent = kept) {
        Upload({.rect = GetLevelRect(0), .pixels = kept});
        for (const TexturePixels::Change &change : pixels_.MakeMipmaps(GetSurfaceMipLevels(), true)) Upload(change);
    }
}

void TextureBase::Reload() {
    Picture picture;
    if (!IsReady() || !HasFile() || !ReadFile(picture) || !UploadToDevice(picture)) return;
    Publish(std::move(picture));
    pixels_.DropAll();
    if (std::exchange(hitMask_, {}).IsEmpty()) return;
    BuildAlphaMask();
}

bool TextureBase::CreateDeviceTexture() {
    std::lock_guard lock(deviceMutex_);
    return UploadToDevice(*GetPicture());
}

std::shared_ptr<TextureBase::Picture> TextureBase::GetDrawnPicture() const {
    std::unique_lock lock(pictureMutex_);
    if (deferredWork_.empty()) return picture_;
    lock.unlock();
    if (TextureMgr::Instance().IsDrawing()) FinishDeferredWork();
    return GetPicture();
}

void TextureBase::DeferWork(std::function<void()> work) {
    {
        std::lock_guard lock(pictureMutex_);
        deferredWork_.push_back(std::move(work));
    }
    TextureMgr::Instance().DeferWork(*this);
}

void TextureBase::FinishDeferredWork() const {
    std::vector<std::function<void()>> left;
    {
        std::lock_guard lock(pictureMutex_);
        left.swap(deferredWork_);
    }
    for (const std::function<void()> &work : left) work();
}

bool TextureBase::UploadToDevice(Picture &picture) const {
    if (picture.texture) return true;
    picture.texture = MakeDeviceTexture(picture.desc);
    const std::shared_ptr<image::Pyramid> levels = std::exchange(picture.desc.levels, nullptr);
    const std::shared_ptr<image::Pyramid> alphaLevels = std::exchange(picture.alphaLevels, nullptr);
    const bool isCube = request_.kind == TextureKind::Cube;
    if (!levels) return bool(picture.texture);
    if (!picture.texture) {
        common::DumpTraceLog();
        common::LogWarning("Failed to create %stexture %s", isCube ? "cube " : "", picture.path.c_str());
        return false;
    }
    if (HasFile()) ReportUnusualSize(*levels, GetName(), picture.path.c_str(), isCube, allLevelsRequested_);
    if (alphaLevels) picture.alphaTexture = MakeDeviceTexture({.levels = alphaLevels});
    if (picture.smallerLevels != SmallerLevels::Generated) return true;
    rm::ResourceManager &resources = rm::ResourceManager::Instance();
    picture.topLevel = resources.CreateTopLevelView(picture.texture);
    picture.alphaTopLevel = resources.CreateTopLevelView(picture.alphaTexture);
    return true;
}

void TextureBase::ReleaseDeviceTexture() {
    std::lock_guard lock(deviceMutex_);
    const std::shared_ptr<Picture> picture = GetPicture();
    picture->texture.reset();
    picture->alphaTexture.reset();
    picture->topLevel.reset();
    picture->alphaTopLevel.reset();
}

void TextureBase::Restore() {
    if (!IsReady() || HasDeviceTexture()) return;
    if (HasFile() && !GetPicture()->desc.levels)
        Reload();
    else
        CreateDeviceTexture();
}

// --- Properties

std::shared_ptr<rm::KVResource> TextureBase::GetTopLevel() const {
    const auto picture = GetDrawnPicture();
    return picture->topLevel ? picture->topLevel : picture->texture;
}

std::shared_ptr<rm::KVResource> TextureBase::GetAlphaTopLevel() const {
    const auto picture = GetDrawnPicture();
    return picture->alphaTopLevel ? picture->alphaTopLevel : picture->alphaTexture;
}

bool TextureBase::IsPlain() const {
    const TextureUsage usage = request_.usage;
    return usage != TextureUsage::RenderTarget && (usage < TextureUsage::Static || usage > TextureUsage::LastStatic);
}

TextureSize TextureBase::GetSize() const {
    const TextureSize fileSize = GetPicture()->fileSize, size = fileSize.width ? fileSize : GetSurfaceSize();
    return {request_.width ? request_.width : size.width, request_.height ? request_.height : size.height};
}

TextureSize TextureBase::GetSurfaceSize() const {
    const auto picture = GetPicture();
    if (picture->desc.type == rm::TextureType::Dynamic && picture->texture) { // frames of a video may differ in size
        const auto [width, height] = picture->texture->GetTextureImpl()->GetDynamicTexture()->GetSize();
        return {width, height};
    }
    return {int32_t(picture->width), int32_t(picture->height)};
}

int32_t TextureBase::GetBitsPerPixel() const {
    uint32_t pixels = 1;
    const uint32_t bits = GetFormat().GetBitsPerPixel(pixels);
    return pixels ? int32_t(bits / pixels) : 0;
}

uint32_t TextureBase::GetMemorySize() const {
    const auto picture = GetPicture();
    if (picture->isLost || picture->isShared) return 0;
    return GetSizeOnDevice(picture->texture) + GetSizeOnDevice(picture->alphaTexture);
}

// --- Pixels

bool TextureBase::CanWrite() const {
    const auto picture = GetPicture();
    const bool hasFaces = picture->desc.type == rm::TextureType::Plain || picture->desc.type == rm::TextureType::Cube;
    return hasFaces && picture->format && GetBitsPerPixel() % 8 == 0 && !picture->format.IsCompressed() &&
           !picture->isLost && !picture->isShared && !picture->desc.renderable;
}

IntRect TextureBase::GetLevelRect(int32_t level) const {
    auto size = [level](uint32_t whole) { return int32_t(std::max(whole >> level, 1u)); };
    return {0, 0, size(GetPicture()->width), size(GetPicture()->height)};
}

bool TextureBase::Lock(LockedPixels &out, bool read, int32_t level, int32_t face, const IntRect *rect) {
    if (!CanWrite() || level < 0 || level >= GetSurfaceMipLevels() || face < 0 || face >= GetFaceCount()) {
        if (read && GetPicture()->desc.renderable) common::LogWarning("Texture Readback not implemented!");
        return false;
    }
    const IntRect whole = GetLevelRect(level);
    const IntRect part = rect ? *rect : whole;
    if (part.left < 0 || part.top < 0 || part.left >= part.right || part.top >= part.bottom ||
        part.right > whole.right || part.bottom > whole.bottom)
        return false;

    return pixels_.Lock(out, read, {level, face}, part, [&] { return ReadPixels({level, face}); });
}

void TextureBase::Unlock(int32_t level, int32_t face) {
    const std::vector<TexturePixels::Change> changes = pixels_.Unlock({level, face});
    for (const TexturePixels::Change &change : changes) Upload(change);
    if (!changes.empty() && level == 0 && HasGeneratedLevels()) GenerateMipmap();
}

// The device cannot return its pixels. But a level that was never written still has the pixels of its file, or is
// black.
TexturePixels::Pixels TextureBase::ReadPixels(TexturePixels::Subresource subresource) const {
    const IntRect size = GetLevelRect(subresource.level);
    const auto levels = HasFile() ? ReadTextureFileAgain(GetPicture()->path, subresource.level > 0).levels : nullptr;
    for (uint32_t level = 0; levels && level < levels->GetLevelCount(); ++level) { // some levels may have been skipped
        const auto surface = levels->GetSurface(level, uint32_t(subresource.face));
        if (surface && surface->GetPixelFormat() == GetFormat() && int32_t(surface->GetWidth()) == size.right &&
            int32_t(surface->GetHeight()) == size.bottom)
            return CopyPixels(*surface->GetData(), size);
    }
    auto pixels = SurfaceDataBitmap::Create(uint32_t(size.right), uint32_t(size.bottom), GetFormat(), kRowAlignment);
    if (pixels) std::memset(pixels->GetData(), 0, pixels->GetSize());
    return pixels;
}

void TextureBase::Upload(const TexturePixels::Change &change) {
    if (!change.pixels) return;
    const rm::TextureUpdate update{.type = GetPicture()->desc.type,
                                   .level = uint32_t(change.subresource.level),
                                   .x = uint32_t(change.rect.left),
                                   .y = uint32_t(change.rect.top),
                                   .face = uint32_t(change.subresource.face),
                                   .surface = change.pixels.get()};
    const auto command = rm::UpdateTextureCommand::Create(update, change.pixels);
    // The loader thread must not upload here: its context could overtake earlier commands of the drawing thread for
    // this texture.
    const bool mayFill = !TextureMgr::IsLoaderThread();
    if (mayFill) FinishDeferredWork(); // may contain older pixels
    std::unique_lock lock(deviceMutex_);
    const std::shared_ptr<Picture> picture = GetPicture();
    if (mayFill && picture->desc.levels) UploadToDevice(*picture); // first what the loader thread has left to do
    const std::shared_ptr<rm::KVResource> texture = picture->texture;
    lock.unlock(); // the update may wait for a frame
    if (texture && mayFill)
        texture->Update(command);
    else
        DeferWork([this, picture, command] { // skip it if a reload has replaced the picture
            if (GetPicture() == picture && CreateDeviceTexture()) picture->texture->Update(command);
        });
}

void TextureBase::GenerateMipmap() {
    if (!CanWrite()) return;
    for (const TexturePixels::Change &change : pixels_.MakeMipmaps(GetSurfaceMipLevels())) Upload(change);
}

void TextureBase::BuildAlphaMask() {
    if (!hitMask_.IsEmpty() || !IsReady() || !HasFile()) return;
    const auto levels = ReadTextureFile(GetName(), false).levels;
    if (const auto surface = levels ? levels->GetSurface(0) : nullptr)
        hitMask_ = HitMask(surface->GetData(), GetSize());
}

} // namespace kivo::render
