#include "engine/render/resource/TextureSprite.h"

#include "engine/common/log/LogOnce.h"
#include "engine/framework/Path.h"
#include "engine/framework/Text.h"
#include "engine/fx/IncludeOpener.h"
#include "engine/game/IGame.h"
#include "engine/game/IResFileSystem.h"
#include "engine/loading/ResourceTable.h"
#include "engine/render/resource/TextureMgr.h"
#include "engine/render/resource/TexturePart.h"

#include <charconv>
#include <cmath>

namespace kivo::render {

using common::g_interfaces;

namespace {

game::ResourceTable<TextureSpriteData> &GetTable() {
    static auto &table = *new game::ResourceTable<TextureSpriteData>;
    return table;
}

constexpr int32_t kMaxFrames = 65534; // times of the frames and of the end have 16-bit indices

// Reads a text line by line, without empty lines.
class Lines {
public:
    explicit Lines(std::string_view text) : text_(text) {}

    std::string_view Next() {
        text_.remove_prefix(std::min(text_.find_first_not_of("\r\n"), text_.size()));
        const std::string_view line = text_.substr(0, text_.find_first_of("\r\n"));
        text_.remove_prefix(line.size());
        return line.substr(0, kLongest);
    }

private:
    static constexpr size_t kLongest = 284;

    std::string_view text_;
};

// Reads the integers of a line, up to the first text that is not one, which is logged. Returns their number.
template <size_t size>
size_t ReadNumbers(const common::SharedString &file, std::string_view text, int32_t (&out)[size]) {
    size_t count = 0;
    while (count < size) {
        text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), out[count]);
        if (error != std::errc()) break;
        text.remove_prefix(size_t(end - text.data()));
        ++count;
    }
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    if (!text.empty())
        common::WarnOnce("Sprite texture file " + std::string(file.View()) + ": unexpected \"" + std::string(text) +
                         "\"");
    return count;
}

} // namespace

// --- The file
//
//     1 [image width and height]
//     number of frames
//     duration of all frames in milliseconds
//     image file [x0 y0 x1 y1]     for each frame

void TextureSpriteData::Release() {
    if (DecRef() != 0) return;
    GetTable().Remove(*this);
    Destroy();
}

void TextureSpriteData::ReportLeaks() {
    GetTable().ForEach([](const TextureSpriteData &data) {
        common::LogWarning("TextureSpriteData file: %s,  ref count is %d!", data.GetName().c_str(), data.GetRefCount());
    });
}

int32_t TextureSpriteData::Load() {
    const game::FilePtr file = g_interfaces.resFileSystem->Open(GetName().View());
    std::string text(file ? std::string_view(file->GetData(), file->GetSize()) : std::string_view());
    fx::RemoveByteOrderMark(text);
    Lines lines(text);
    int32_t header[4] = {}, frameCount[1] = {}, duration[1] = {};
    if (ReadNumbers(GetName(), lines.Next(), header) == 3) imageSize_ = {header[1], header[2]};
    ReadNumbers(GetName(), lines.Next(), frameCount);
    ReadNumbers(GetName(), lines.Next(), duration);
    std::string_view entry = lines.Next();
    if (entry.empty()) {
        common::DumpTraceLog();
        common::LogError("Sprite texture file %s is not found!", GetName().c_str());
        return -1;
    }
    if (frameCount[0] < 1 || frameCount[0] > kMaxFrames) {
        common::LogError("Sprite texture file %s has %d frames!", GetName().c_str(), frameCount[0]);
        return -1;
    }
    keys_.SetUniform(uint16_t(frameCount[0] + 1), uint32_t(std::max(duration[0], 0)));
    frames_.resize(size_t(frameCount[0]));
    for (Frame &frame : frames_) {
        if (entry.empty()) break;
        frame = LoadFrame(entry);
        entry = lines.Next();
        if (frame.texture == frames_[0].texture) continue;
        isSingleTexture_ = false;
        common::LogError("not support multi textrue spr: %s", GetName().c_str());
    }
    return 0;
}

TextureSpriteData::Frame TextureSpriteData::LoadFrame(std::string_view entry) {
    const std::string_view name = entry.substr(0, entry.find_first_of(" \t"));
    if (sys::EndsWithNoCase(name, ".spr")) return {};
    const std::string path = FindImage(name);
    if (imageSize_.width <= 0 || imageSize_.height <= 0) imageSize_ = TextureMgr::Instance().GetImageFileSize(path);
    if (imageSize_.width <= 0 || imageSize_.height <= 0) return {};

    Frame frame;
    int32_t sides[4];
    if (ReadNumbers(GetName(), entry.substr(name.size()), sides) == 4) {
        const auto width = float(imageSize_.width), height = float(imageSize_.height);
        frame.uv = {float(sides[0]) / width, float(sides[1]) / height, float(sides[2]) / width,
                    float(sides[3]) / height};
    }
    TextureRequest request{.format = request_.format, .mipLevels = 1}; // smaller levels would mix the frames
    const float columns = frame.uv.right - frame.uv.left, rows = frame.uv.bottom - frame.uv.top;
    if (request_.width > 0 && request_.height > 0 && columns > 0 && rows > 0) {
        request.width = ToPixels(float(request_.width) / columns + 0.5f);
        request.height = ToPixels(float(request_.height) / rows + 0.5f);
    }
    frame.texture = TextureMgr::Instance().CreateFileTexture(path.c_str(), request);
    return frame;
}

// Looks for the image at the path itself, then next to the sprite file, with and without the folders of the path.
std::string TextureSpriteData::FindImage(std::string_view name) const {
    auto exists = [](const std::string &path) {
        return g_interfaces.resFileSystem->Exists(TextureMgr::Instance().ResolveTextureName(path));
    };
    std::string path(name);
    if (exists(path)) return path;
    const std::string folder = framework::FolderOf(GetName().View());
    path = folder + path;
    return exists(path) ? path : folder + framework::FileNameOf(name);
}

// --- Playing texture

TextureSprite *TextureSprite::Load(const std::string &path, const TextureRequest &request) {
    common::Held<TextureSpriteData> data = GetTable().FindOrAdd(path, [&] { return new TextureSpriteData(request); });
    return data->EnsureLoaded() ? new TextureSprite(*data.release()) : nullptr;
}

TextureSprite::TextureSprite(TextureSpriteData &data) : data_(data) {
    clock_.SetLength(float(data.GetKeys().GetLength()));
}

TextureSprite::~TextureSprite() {
    if (g_interfaces.game) g_interfaces.game->RemoveEvents(static_cast<ITexture *>(this));
    data_.Release();
}

void TextureSprite::Release() {
    const bool isAbandoned = isAbandoned_; // read first: an unused sprite may be destroyed at any time
    if (DecRef() == 0 && isAbandoned) delete this;
}

void TextureSprite::Abandon() {
    AddRef();
    isAbandoned_ = true;
    Release();
}

void TextureSprite::UpdateFrame() {
    if (clock_.Update()) isEndAcknowledged_ = false;
    const auto position = float(clock_.GetPosition());
    const utils::KeyTimeList &keys = data_.GetKeys();
    const int32_t segment = clock_.reverse ? keys.FindSegmentBackward(position, uint16_t(frame_))
                                           : keys.FindSegment(position, uint16_t(frame_));
    frame_ = std::min(segment, GetFrameCount() - 1);
}

TextureSize TextureSprite::GetSize() const { return GetPartSize(data_.GetFrames()[0].uv, data_.GetImageSize()); }

TextureSize TextureSprite::GetSurfaceSize() const {
    const TexturePtr &texture = GetShownFrame().texture;
    return texture ? texture->GetSurfaceSize() : TextureSize{};
}

int32_t TextureSprite::GetSurfaceMipLevels() const {
    const TexturePtr &texture = GetShownFrame().texture;
    return texture ? texture->GetSurfaceMipLevels() : 1;
}

int32_t TextureSprite::GetBitsPerPixel() const {
    const TexturePtr &texture = data_.GetFrames()[0].texture;
    return texture ? texture->GetBitsPerPixel() : 32;
}

image::PixelFormat TextureSprite::GetFormat() const {
    const TexturePtr &texture = data_.GetFrames()[0].texture;
    return texture ? texture->GetFormat() : image::PixelFormat();
}

std::shared_ptr<rm::KVResource> TextureSprite::GetDeviceTexture() const {
    const TexturePtr &texture = GetShownFrame().texture;
    return texture ? texture->GetDeviceTexture() : nullptr;
}

std::shared_ptr<rm::KVResource> TextureSprite::GetAlphaDeviceTexture() const {
    const TexturePtr &texture = GetShownFrame().texture;
    return texture ? texture->GetAlphaDeviceTexture() : nullptr;
}

bool TextureSprite::HasAlphaTexture() const {
    const TexturePtr &texture = GetShownFrame().texture;
    return texture && texture->HasAlphaTexture();
}

TextureBase *TextureSprite::GetTextureBase() {
    const TexturePtr &texture = GetShownFrame().texture;
    return texture ? texture->GetTextureBase() : nullptr;
}

void TextureSprite::SetFrameMark(int32_t frame) {
    if (const TexturePtr &texture = GetShownFrame().texture) texture->SetFrameMark(frame);
}

bool TextureSprite::HitTest(float u, float v) const { return IsOnTexture(u, v); }

void TextureSprite::ApplyUVTransform(math3d::Matrix &transform) const { ApplyRect(GetShownFrame().uv, transform); }

void TextureSprite::GetFrame(int32_t index, TextureFrame &out) {
    const int32_t count = GetFrameCount();
    const TextureSpriteData::Frame &frame = data_.GetFrames()[size_t((index % count + count) % count)];
    out = {frame.texture.get(), frame.uv};
}

int32_t TextureSprite::FindFrame(float time, float &fraction) const {
    const auto length = float(data_.GetKeys().GetLength());
    fraction = 0;
    if (length <= 0 || time <= 0 || !std::isfinite(time)) return 0;
    if (time > length) time = std::fmod(time, length);
    constexpr float nearlyNext = 1e-4f; // milliseconds
    const int32_t frame = std::min(int32_t((time + nearlyNext) / length * float(GetFrameCount())), GetFrameCount() - 1);
    const auto keys = data_.GetKeys().GetKeys();
    fraction = std::max((time - keys[size_t(frame)]) / (keys[size_t(frame) + 1] - keys[size_t(frame)]), 0.0f);
    return frame;
}

float TextureSprite::GetFrameAtTime(float time, TextureFrame &out) {
    float fraction;
    GetFrame(FindFrame(time, fraction), out);
    return fraction;
}

float TextureSprite::GetNextFrameAtTime(float time, TextureFrame &out) {
    float fraction;
    GetFrame(FindFrame(time, fraction) + 1, out);
    return fraction;
}

void TextureSprite::SetCurTime(float time) {
    if (!std::isfinite(time)) return;
    clock_.SetPosition(time);
    isEndAcknowledged_ = false;
}

bool TextureSprite::HasJustEnded() const {
    return IsAtEnd() && clock_.GetPreviousEvent() != utils::PlayClock::Event::RangeEnd && !isEndAcknowledged_;
}

void TextureSprite::SetCurFrame(int32_t index) {
    if (index >= 0 && index < GetFrameCount()) SetCurTime(data_.GetKeys().GetKeys()[size_t(index)]);
}

} // namespace kivo::render
