#include "engine/render/resource/TextureMgr.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/device/RenderThread.h"
#include "engine/framework/Format.h"
#include "engine/framework/Path.h"
#include "engine/framework/Text.h"
#include "engine/framework/Thread.h"
#include "engine/game/IGame.h"
#include "engine/game/ResourceFiles.h"
#include "engine/kvdyntex/IDynamicTexture.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/render/resource/TextureAsyncData.h"
#include "engine/render/resource/TextureGroupMgr.h"
#include "engine/render/resource/TextureSprite.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"
#include "engine/utils/profiling/PerfScope.h"
#include "engine/utils/xml/XmlDoc.h"

#include <algorithm>
#include <cinttypes>
#include <cstring>

namespace kivo::render {

using common::g_interfaces;
using common::ScopedLock;
using sys::Format;

namespace {

constexpr char kEnvironmentPath[] = "common\\env\\airport.dds";

// Returns Unknown if no texture can have that name.
TextureKind FindKind(std::string_view name) {
    if (name.find('|') != name.npos) return TextureKind::Clip;
    const std::string extension = framework::ExtensionOf(name);
    if (sys::EqualsNoCase(extension, ".vol")) return TextureKind::Volume;
    if (sys::EqualsNoCase(extension, ".spr")) return TextureKind::Sprite;
    if (sys::EqualsNoCase(extension, ".cube")) return TextureKind::Cube;
    const bool isGenerated = name.starts_with('<'); // textures of videos are found by name as well
    return extension.empty() && !isGenerated ? TextureKind::Unknown : TextureKind::Normal;
}

bool IsFromImage(TextureKind kind) {
    return kind == TextureKind::Normal || kind == TextureKind::Cube || kind == TextureKind::Volume ||
           kind == TextureKind::LUT;
}

// File names are not case-sensitive.
std::string MakeKeyText(const std::string &path, const TextureRequest &request) {
    std::string text = sys::ToLowerCopy(path);
    if (request.format) text += Format(" fmt:%" PRIu64, request.format.Packed());
    if (request.width || request.height) text += Format(" sz:<%d %d>", request.width, request.height);
    return text;
}

// `pixel(row, column)` returns 0xAARRGGBB.
template <class Pixel>
std::shared_ptr<rm::KVResource> MakeSquare(uint32_t side, Pixel pixel) {
    const device::KivoDevice *device = device::KivoDevice::Current();
    if (!device) return nullptr;
    auto surface = std::make_shared<image::Surface>(side, side, device->GetColorFormat(true), 2);
    uint8_t *out = surface->GetData()->GetData();
    for (uint32_t row = 0; row < side; ++row)
        for (uint32_t column = 0; column < side; ++column, out += 4) {
            const uint32_t value = device->ConvertColor(pixel(row, column));
            std::memcpy(out, &value, 4);
        }
    return rm::ResourceManager::Instance().CreateResource(
        rm::TextureDesc{.levels = image::Pyramid::Create(surface, false)}, {.usage = rm::ResourceUsage::Static});
}

uint32_t GetCheckerPixel(uint32_t row, uint32_t column) { return (row / 4 ^ column / 4) & 1 ? 0xff00ff00 : 0xffff0000; }

} // namespace

TextureMgr &TextureMgr::Instance() {
    static TextureMgr &manager = *new TextureMgr;
    return manager;
}

TextureMgr::TextureMgr()
    : null_(*new TextureBase("", {.usage = TextureUsage::Plain, .mipLevels = 1, .kind = TextureKind::Null})) {
    null_.AddRef();
    null_.SetFromDeviceTexture(nullptr);
}

void TextureMgr::Init() {
    const device::KivoDevice *device = device::KivoDevice::Current();
    loaderCreatesTextures_ = !device || device->GetCaps().fillWhileDrawing;
    checker_ = MakeSquare(kCheckerSize, GetCheckerPixel);
    null_.SetFromDeviceTexture(MakeSquare(kCheckerSize, [](uint32_t, uint32_t) { return 0xffffffff; }));
}

// --- Creation

TexturePtr TextureMgr::CreateTexture(const char *name, const TextureRequest &request, common::AsyncPriority priority,
                                     common::AsyncData **task) {
    const bool isClip =
        name && *name && (request.kind == TextureKind::Unknown ? FindKind(name) : request.kind) == TextureKind::Clip;
    if (!isClip) return CreateFileTexture(name, request, priority, task);
    if (task) *task = nullptr;
    return TextureGroupMgr::Instance().CreateClip(name);
}

TexturePtr TextureMgr::CreateFileTexture(const char *name, const TextureRequest &requested,
                                         common::AsyncPriority priority, common::AsyncData **task) {
    if (task) *task = nullptr;
    if (!name || !*name) return Hold(&null_);
    TextureRequest request = requested;
    if (request.kind == TextureKind::Unknown) request.kind = FindKind(name);
    const std::string path = game::NormalizeResourcePath(name);
    if (request.kind == TextureKind::Sprite) return CreateSprite(path, request);

    TexturePtr texture = FindOrAdd(path, request);
    TextureBase &base = *texture->GetTextureBase();
    const bool allLevels = request.mipLevels == kAllMipLevels || request.mipLevels == kHiddenMipLevels;
    if (allLevels) base.RequestAllLevels();
    if (request.mipLevels != kAllMipLevels) texture = Hold(&base.GetTopLevelTexture());
    const bool isComplete = base.IsReady() && !(allLevels && base.AreLevelsMissing());
    if (task && priority != common::AsyncPriority::None && !isComplete) {
        *task = new TextureAsyncData(base, priority);
        return texture;
    }
    base.EnsureLoaded();
    if (allLevels) base.AddLevels();
    return texture;
}

TexturePtr TextureMgr::FindOrAdd(const std::string &path, const TextureRequest &request) {
    const Key key{MakeKeyText(path, request), request.usage, request.kind};
    const bool isInRoot = g_interfaces.resFileSystem->IsInResourceRoot(path);
    {
        ScopedLock lock(texturesLock_);
        const auto found = textures_.find(key);
        if (found != textures_.end() && !found->second->IsLost()) return Hold(found->second);
        if (isInRoot && IsFromImage(request.kind)) {
            TextureBase *&entry = textures_[key];
            if (entry) strays_.push_back(entry);
            entry = new TextureBase(path, request);
            return Hold(entry);
        }
    }
    if (!isInRoot)
        common::LogWarning("texture path[%s] is not in resource root path", path.c_str());
    else if (request.kind == TextureKind::Unknown)
        common::LogError("Texture file %s is not found!", path.c_str());
    return CreateLost(path);
}

TexturePtr TextureMgr::CreateLost(const std::string &path) {
    auto *texture = new TextureBase(path, {.usage = TextureUsage::Plain, .kind = TextureKind::Lost});
    texture->MakeLost();
    ScopedLock lock(texturesLock_);
    strays_.push_back(texture);
    return Hold(texture);
}

TexturePtr TextureMgr::AddGenerated(TextureBase *texture) {
    ScopedLock lock(texturesLock_);
    const TextureRequest &request = texture->GetRequest();
    textures_[{MakeKeyText(texture->GetName(), {}), request.usage, request.kind}] = texture;
    return Hold(texture);
}

std::string TextureMgr::MakeEmptyName(const char *prefix) {
    return Format("<%.200s_empty_tex_%06d>", prefix, emptyCount_++);
}

TexturePtr TextureMgr::CreateEmptyTexture(const char *prefix, TextureRequest request) {
    if (request.kind == TextureKind::Unknown) request.kind = TextureKind::Normal;
    if (request.kind != TextureKind::Normal && request.kind != TextureKind::Cube) return nullptr;
    const device::KivoDevice *device = device::KivoDevice::Current();
    const bool isServed =
        request.format && (request.format.IsDepth() || !device || device->IsTextureFormatSupported(request.format));
    if (!isServed && device) request.format = device->GetColorFormat(true);
    auto *texture = new TextureBase(MakeEmptyName(prefix), request);
    if (texture->CreateEmpty()) return AddGenerated(texture);
    texture->Destroy();
    return nullptr;
}

TexturePtr TextureMgr::CreateFilledTexture(const char *prefix, std::shared_ptr<image::SurfaceData> picture) {
    auto *texture = new TextureBase(MakeEmptyName(prefix), {.format = picture->GetPixelFormat(),
                                                            .width = int32_t(picture->GetWidth()),
                                                            .height = int32_t(picture->GetHeight()),
                                                            .usage = TextureUsage::Plain,
                                                            .mipLevels = 1,
                                                            .kind = TextureKind::Normal});
    if (texture->CreateFilled(std::move(picture))) return AddGenerated(texture);
    texture->Destroy();
    return nullptr;
}

TexturePtr TextureMgr::CreateDynamicTexture(const std::shared_ptr<dyntex::IDataProvider> &provider) {
    auto *texture =
        new TextureBase(Format("<dynamic_tex_%06d>", dynamicCount_++), {.mipLevels = 1, .kind = TextureKind::Normal});
    if (!texture->CreateDynamic(provider)) {
        texture->Destroy();
        return nullptr;
    }
    ++emptyCount_;
    {
        ScopedLock lock(texturesLock_);
        dynamicTextures_.push_back(texture->GetDeviceTexture()->GetTextureImpl()->GetDynamicTexture());
    }
    return AddGenerated(texture);
}

TexturePtr TextureMgr::CreateLUT(const char *name, image::PixelFormat format) {
    TexturePtr texture =
        CreateTexture(name, {.format = format, .usage = TextureUsage::Plain, .kind = TextureKind::LUT});
    return texture->GetType() == TextureKind::LUT ? std::move(texture) : nullptr;
}

TexturePtr TextureMgr::CreateSprite(const std::string &path, const TextureRequest &request) {
    TextureSprite *sprite = TextureSprite::Load(path, request);
    if (!sprite) return CreateLost(path);
    ScopedLock lock(texturesLock_);
    sprites_.push_back(sprite);
    return Hold(sprite);
}

ITexture *TextureMgr::GetDefaultTexture(uint32_t color, TextureKind kind) {
    if (kind != TextureKind::Normal && kind != TextureKind::Cube) {
        common::LogError("unsupport default tex type: %d", int(kind));
        return nullptr;
    }
    {
        ScopedLock lock(texturesLock_);
        const auto found = defaults_.find({kind, color});
        if (found != defaults_.end()) return found->second.get();
    }
    TexturePtr texture = MakeDefaultTexture(color, kind);
    if (!texture) return nullptr;
    ScopedLock lock(texturesLock_);
    return defaults_.try_emplace({kind, color}, std::move(texture)).first->second.get();
}

TexturePtr TextureMgr::MakeDefaultTexture(uint32_t color, TextureKind kind) {
    constexpr int32_t side = 2;
    const bool isCube = kind == TextureKind::Cube;
    TexturePtr texture = CreateEmptyTexture(
        "", {.width = side, .height = side, .usage = TextureUsage::Plain, .mipLevels = 1, .kind = kind});
    if (!texture) return nullptr;
    texture->SetId(Format(isCube ? "default cubemap:%d" : "default:%d", int32_t(color)).c_str());
    const uint32_t pixel = device::KivoDevice::Current()->ConvertColor(color);
    const uint32_t row[side] = {pixel, pixel};
    for (int32_t face = 0; face < (isCube ? 6 : 1); ++face) {
        LockedPixels pixels;
        if (!texture->Lock(pixels, false, 0, face)) return nullptr;
        for (int32_t y = 0; y < side; ++y) std::memcpy(pixels.data + y * pixels.pitch, row, sizeof row);
        texture->Unlock(0, face);
    }
    return texture;
}

ITexture *TextureMgr::GetEnvironmentTexture() {
    {
        ScopedLock lock(texturesLock_);
        if (environment_) return environment_.get();
    }
    TexturePtr texture = CreateTexture(kEnvironmentPath);
    ScopedLock lock(texturesLock_);
    if (!environment_) environment_ = std::move(texture);
    return environment_.get();
}

std::vector<std::string> TextureMgr::GetTextureNames() {
    ScopedLock lock(texturesLock_);
    std::vector<std::string> names;
    for (const auto &[key, texture] : textures_) names.emplace_back(texture->GetName());
    return names;
}

void TextureMgr::SetTextureSuffix(const char *suffix) {
    ScopedLock lock(variantsLock_);
    suffix_ = suffix ? suffix : "";
}

void TextureMgr::SetTextureAppendix(const char *appendix) {
    ScopedLock lock(variantsLock_);
    appendix_ = appendix ? appendix : "";
}

std::string TextureMgr::GetTextureSuffix() const {
    ScopedLock lock(variantsLock_);
    return suffix_;
}

std::string TextureMgr::ResolveTextureName(const std::string &name) const {
    const std::string stem = framework::WithoutExtension(name), extension = framework::ExtensionOf(name);
    if (extension.empty()) return name;
    std::vector<std::string> variants;
    {
        ScopedLock lock(variantsLock_);
        if (!appendix_.empty() && !suffix_.empty()) variants.push_back(stem + appendix_ + suffix_);
        if (!appendix_.empty()) variants.push_back(stem + appendix_ + extension);
        if (!suffix_.empty()) variants.push_back(stem + suffix_);
    }
    const auto found = std::ranges::find_if(
        variants, [](const std::string &variant) { return g_interfaces.resFileSystem->Exists(variant); });
    return found == variants.end() ? name : *found;
}

// --- Reload, update and release

std::vector<TexturePtr> TextureMgr::HoldAll() {
    ScopedLock lock(texturesLock_);
    std::vector<TexturePtr> all;
    for (const auto &[key, texture] : textures_) all.push_back(Hold(texture));
    for (TextureBase *texture : strays_) all.push_back(Hold(texture));
    return all;
}

void TextureMgr::ReloadTexture(const char *path) {
    const std::string name = game::NormalizeResourcePath(path);
    if (!g_interfaces.resFileSystem->IsInResourceRoot(name)) return;
    imageSizes_.Clear();
    for (const TexturePtr &texture : HoldAll())
        if (sys::EqualsNoCase(texture->GetName(), name)) texture->GetTextureBase()->Reload();
}

void TextureMgr::UpdateFrame() {
    std::vector<std::shared_ptr<dyntex::IDynamicTexture>> live;
    {
        ScopedLock lock(texturesLock_);
        for (TextureSprite *sprite : sprites_) sprite->UpdateFrame();
        std::erase_if(dynamicTextures_, [&](const auto &texture) {
            live.push_back(texture.lock());
            return !live.back();
        });
    }
    for (const auto &texture : live)
        if (texture) device::EnqueueRenderCommand("UpdateDynTex", [texture] { texture->Update(); });
    FinishDeferredWork();
}

bool TextureMgr::IsLoaderThread() {
    const game::IAsyncLoader *loader = g_interfaces.asyncLoader;
    return loader && loader->GetThreadId() == sys::CurrentThreadId();
}

bool TextureMgr::CanUseDevice() { return !IsLoaderThread() || g_interfaces.asyncLoader->IsThreadedGPURes(); }

bool TextureMgr::CanCreateTextures() const { return CanUseDevice() && (loaderCreatesTextures_ || !IsLoaderThread()); }

void TextureMgr::DeferWork(TextureBase &texture) {
    ++common::AsyncData::leftWork;
    later_.Push(Hold(&texture));
}

void TextureMgr::FinishDeferredWork() {
    utils::PerfScope<"TextureCommit"> scope;
    // The time limit depends on the length of the last frame, so that a game does not load more slowly where it draws
    // slowly. It has a maximum for frames that have loaded a level: their sounds are playing already, so the next
    // picture must not be late.
    constexpr std::chrono::steady_clock::duration kLongest = std::chrono::milliseconds(150);
    const auto start = std::chrono::steady_clock::now(), end = start + std::min((start - workEnd_) / 2, kLongest);
    for (workEnd_ = start; workEnd_ <= end; workEnd_ = std::chrono::steady_clock::now()) {
        const std::optional<TexturePtr> texture = later_.TryTake();
        if (!texture) return;
        (*texture)->GetTextureBase()->FinishDeferredWork();
        ++common::AsyncData::finishedWork;
    }
}

void TextureMgr::UpdateFrameVideoMemory() {
    utils::IPerfSystem *system = g_interfaces.perfSystem;
    if (!system || !g_interfaces.game) return;
    static utils::IPerfCounter *drawnCounter = system->GetCounter("FrameVRam_Texture");
    static utils::IPerfCounter *textureCounter = system->GetCounter("Resource_Texture_Count");
    static utils::IPerfCounter *loadedCounter = system->GetCounter("Resource_Texture_AllocSize");
    const int32_t frame = g_interfaces.game->GetFrameCount();
    double drawn = 0, loaded = 0; // bytes
    auto count = [&](const TextureBase &texture) {
        if (texture.GetFrameMark() == frame) drawn += texture.GetMemorySize();
        if (texture.GetLoadState() == LoadState::Loaded) loaded += texture.GetLoadedSize();
    };
    ScopedLock lock(texturesLock_);
    for (const auto &[key, texture] : textures_) count(*texture);
    for (const TextureBase *texture : strays_) count(*texture);
    drawnCounter->Add(drawn, 0);
    textureCounter->Add(double(textures_.size() + strays_.size()), 0);
    loadedCounter->Add(loaded, 0);
}

template <class Texture>
std::vector<Texture *> TextureMgr::TakeUnused(std::vector<Texture *> &textures) {
    const auto used = std::stable_partition(textures.begin(), textures.end(),
                                            [](const Texture *texture) { return texture->GetRefCount() > 0; });
    std::vector<Texture *> unused(used, textures.end());
    textures.erase(used, textures.end());
    return unused;
}

void TextureMgr::ReleaseUnused() {
    std::vector<TextureSprite *> sprites;
    {
        ScopedLock lock(texturesLock_);
        sprites = TakeUnused(sprites_);
    }
    for (TextureSprite *sprite : sprites) delete sprite; // may release the last references to their pictures

    DestroyUnused([](const TextureBase &) { return true; });
}

void TextureMgr::ReleaseUnusedTargets() {
    DestroyUnused([](const TextureBase &texture) { return texture.GetRequest().usage == TextureUsage::RenderTarget; });
}

void TextureMgr::DestroyUnused(bool (*isMeant)(const TextureBase &)) {
    std::vector<TextureBase *> textures;
    {
        ScopedLock lock(texturesLock_);
        textures = TakeUnused(strays_);
        std::erase_if(textures_, [&](const auto &entry) {
            if (entry.second->GetRefCount() > 0 || !isMeant(*entry.second)) return false;
            textures.push_back(entry.second);
            return true;
        });
    }
    for (TextureBase *texture : textures) texture->Destroy();
}

void TextureMgr::ReleaseAll() {
    defaults_.clear();
    environment_.reset();
    common::AsyncData::finishedWork += uint32_t(later_.TakeAll().size());
    imageSizes_.Clear();
    ReleaseUnused();

    std::vector<TextureSprite *> sprites;
    std::vector<TextureBase *> textures;
    {
        ScopedLock lock(texturesLock_);
        sprites.swap(sprites_);
        textures.swap(strays_);
        for (const auto &[key, texture] : std::exchange(textures_, {})) textures.push_back(texture);
    }
    for (TextureBase *texture : textures) {
        common::LogWarning("Texture file: %s, id: %s, ref count is %d!", texture->GetName(), texture->GetId(),
                           texture->GetRefCount());
        texture->Abandon();
    }
    for (TextureSprite *sprite : sprites) {
        common::LogWarning("TextureSpritefile: %s, id: %s, ref count is %d!", sprite->GetName(), sprite->GetId(),
                           sprite->GetRefCount());
        sprite->Abandon();
    }
    TextureSpriteData::ReportLeaks();
    checker_.reset();
    null_.SetFromDeviceTexture(nullptr);
}

void TextureMgr::OnDeviceLost() {
    for (const TexturePtr &texture : HoldAll()) {
        const std::shared_ptr<rm::KVResource> resource = texture->GetDeviceTexture();
        if (resource && resource->GetTextureImpl() && resource->GetTextureImpl()->IsRenderable())
            texture->GetTextureBase()->ReleaseDeviceTexture();
    }
    ScopedLock lock(texturesLock_);
    for (const auto &weak : dynamicTextures_)
        if (const auto texture = weak.lock())
            device::EnqueueRenderCommand("ReleaseDynTex", [texture] { texture->ReleaseTexture(); });
}

void TextureMgr::RestoreDeviceTextures() {
    for (const TexturePtr &texture : HoldAll()) texture->GetTextureBase()->Restore();
}

void TextureMgr::WriteReport(const utils::XmlDoc &parent) {
    const utils::XmlDoc report = parent.AddChild("TextureMgr");
    for (const TexturePtr &texture : HoldAll()) {
        const TextureBase &base = *texture->GetTextureBase();
        const utils::XmlDoc entry = report.AddChild("Texture");
        const auto [width, height] = base.GetSize();
        entry->SetAttributeString("", "name", base.GetName());
        entry->SetAttributeString("", "id", base.GetId());
        entry->SetAttributeInt("", "width", width);
        entry->SetAttributeInt("", "height", height);
        entry->SetAttributeString("", "format", base.GetFormat().ToString());
        entry->SetAttributeInt("", "mip_levels", base.AreAllLevelsRequested() ? kAllMipLevels : 1);
        entry->SetAttributeString("", "mem_size", Format("%0.2f", base.GetMemorySize() / 1024.0));
        entry->SetAttributeString("", "video_mem_size", "0.00");         // all of it is counted as mem_size
        entry->SetAttributeInt("", "ref_count", base.GetRefCount() - 1); // without this report's own
        entry->SetAttributeBool("", "src_valid", base.HasDeviceTexture());
        entry->SetAttributeInt("", "mark", base.GetFrameMark());
    }
}

} // namespace kivo::render
