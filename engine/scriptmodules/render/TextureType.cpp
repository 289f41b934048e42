// render.texture and render.texture_group.
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/resource/ITextureShader.h"
#include "engine/render/resource/SpriteEndEvent.h"
#include "engine/script/OneOf.h"
#include "engine/scriptmodules/ResourceValues.h"
#include "engine/scriptmodules/render/PixelArray.h"
#include "engine/scriptmodules/render/Shared.h"
#include "engine/utils/profiling/IMemMonitor.h"

namespace kivo::python::render_module {

namespace {

using common::AsyncPriority;

// --- Making textures

TexturePtr CreateDynamic(PyObject *object) {
    if (!Instance<DataProvider>::Check(object)) Raise(PyExc_ValueError, "data_provider must be dyntex.data_provider");
    const DataProvider &provider = Instance<DataProvider>::Of(object);
    if (!provider) Raise(PyExc_ValueError, "m_data_provider is NULL!");
    return Renderer().CreateDynamicTexture(provider);
}

// Always loads all mipmap levels of a file, and does not filter them.
void Create(Texture &self, const char *file, Opt<bool> /*renderTarget*/, Opt<bool> useMipmap, Opt<TextureKind> kind,
            Opt<uint8_t> asyncPriority, Opt<Ref> callback, Opt<Ref> data, Opt<int> /*filter*/, Opt<int> format,
            Opt<bool> /*loadAllLevels*/, Opt<Ref> provider) {
    utils::ScopedMemMonitor monitor("Create texture \"%s\"", file);
    const auto priority = std::min(AsyncPriority(asyncPriority.value), AsyncPriority::High);
    const TextureRequest request{.format = image::PixelFormatFromId(format),
                                 .mipLevels = useMipmap ? kAllMipLevels : kHiddenMipLevels,
                                 .kind = kind};
    common::AsyncData *task = nullptr;
    TexturePtr texture;
    if (provider.value)
        texture = CreateDynamic(provider.value.Get());
    else if (kind >= TextureKind::Unknown && kind <= TextureKind::LUT)
        texture = Renderer().CreateTexture(file, request, priority, &task);
    Adopt(self, std::move(texture), "create texture error!");
    if (priority == AsyncPriority::None) return;

    const Ref object = Ref::Share(Instance<Texture>::ObjectOf(self));
    const Ref arguments = data.value ? MakeTuple(object, data.value) : MakeTuple(object);
    if (task)
        StartTask(*task, callback.value.Get(), arguments.Get());
    else if (game::IGame *game = common::g_interfaces.game; game && callback.value)
        game->RegisterEvent(new common::ImmeEvent<PyCallback>({callback.value.Get(), arguments.Get()}));
}

Ref CreateEmpty(int width, int height, int format, Opt<bool> isTarget, Opt<int, 1> mipLevels) {
    utils::ScopedMemMonitor monitor("Create empty texture");
    const TextureUsage usage = isTarget ? TextureUsage::RenderTarget : TextureUsage::Plain;
    // A texture that a script reads and writes has exactly the format that the script names, on every device.
    const image::PixelFormat pixels = isTarget ? ToColorFormat(format) : image::PixelFormatFromId(format);
    const int levels = mipLevels > 1 ? kAllMipLevels : mipLevels.value; // a texture has one level or all
    return MakeValue(Renderer().CreateEmptyTexture("py", {pixels, width, height, usage, levels}).get());
}

Ref CreateNormalMap(int seed, float frequency, int width, int height, Opt<bool>, Opt<int>) {
    utils::ScopedMemMonitor monitor("Create random texture");
    return MakeValue(Renderer().CreateRandomTexture({seed, frequency, image::PF_A8R8G8B8, width, height}).get());
}

const char *Print(const Texture &self) {
    if (!self) common::LogWarning(Texture::kViolation);
    return self ? self->GetName() : "";
}

// --- Pixels

class ScopedPixels : public LockedPixels {
public:
    ScopedPixels(ITexture &texture, bool read) : texture_(texture) {
        if (texture.GetBitsPerPixel() != 32) Raise(PyExc_RuntimeError, "only support 32bit texture locking!");
        if (!texture.Lock(*this, read)) Raise(PyExc_RuntimeError, "texture lock failed!");
    }
    ~ScopedPixels() { texture_.Unlock(); }
    size_t GetRowSize() const { return size_t(width) * sizeof(uint32_t); }
    size_t GetByteCount() const { return GetRowSize() * size_t(height); }
    uint8_t *GetRow(int32_t y) const { return data + ptrdiff_t(y) * pitch; } // the rows of a clip are not contiguous

private:
    ITexture &texture_;
};

// Copies the pixels, because a script can do anything with the array.
Ref GetData(Self<Texture> self, Opt<bool> isReadOnly) {
    const TexturePtr texture = Hold(&*self);
    const ScopedPixels pixels(*texture, true);
    const Ref array = MakePixelArray(pixels.GetByteCount() / sizeof(uint32_t));
    std::byte *bytes = GetArrayBytes(array.Get()).data();
    for (int32_t y = 0; y < pixels.height; ++y, bytes += pixels.GetRowSize())
        std::memcpy(bytes, pixels.GetRow(y), pixels.GetRowSize());
    self.Held().arePixelsReadOnly = isReadOnly;
    self.Held().pixels = array;
    return array;
}

void FlushData(Self<Texture> self, PyObject *array) {
    const bool isDerived = PyType_HasFeature(Py_TYPE(array), Py_TPFLAGS_HEAPTYPE);
    if (!IsArray(array) || isDerived) Raise(PyExc_TypeError, "an array is required!");
    if (array != self.Held().pixels.Get()) Raise(PyExc_ValueError, "the array is not the one that get_data gave!");
    const std::span<std::byte> bytes = GetArrayBytes(array);
    if (bytes.size() != ScopedPixels(*self, true).GetByteCount())
        Raise(PyExc_ValueError, "the array has changed its length!");
    if (!self.Held().arePixelsReadOnly) {
        {
            const ScopedPixels pixels(*self, false);
            for (int32_t y = 0; y < pixels.height; ++y)
                std::memcpy(pixels.GetRow(y), &bytes[size_t(y) * pixels.GetRowSize()], pixels.GetRowSize());
        }
        self->GenerateMipmap(); // or the texture would still have its old colors in the distance
    }
    EmptyArray(array);
    self.Held().pixels = {};
}

// Uses a texture shader, because that supports the texture's format and its smaller levels.
void FillColor(ITexture &self, uint32_t color) {
    const std::unique_ptr<ITextureShader> shader = Renderer().CreateTextureShader();
    shader->SetTarget(&self);
    shader->AddStage(TSOP_COLOR | TSBLEND_RGB_COPY | TSBLEND_A_COPY,
                     {0, 0, self.GetSize().width, self.GetSize().height});
    shader->SetColorParamU32(0, 0, color);
    if (!shader->Execute()) common::LogError("Failed to fill texture %s!", self.GetName());
}

void Save(ITexture &, const char *, int) { common::LogWarning("texture.save is not supported!"); }

// --- Sprites

void RegisterOnEndEvent(Self<Texture> self, PyObject *callback, Opt<bool, true> isMultiple) {
    const TexturePtr sprite = Hold(&*self);
    if (sprite->GetType() != TextureKind::Sprite) Raise(PyExc_TypeError, "Only a sprite can register on-end event!");
    const bool isWanted = ReadValue<Callable>(callback, "Invalid callback").value != nullptr;
    game::IGame &game = Service<game::IGame>::Get();
    game.RemoveEvents(sprite.get());
    if (!isWanted) return;
    const Ref arguments = MakeTuple(Ref::Share(self.Object()));
    game.RegisterEvent(new SpriteEndEvent<PyCallback>(*sprite, isMultiple, {callback, arguments.Get()}));
}

void SetPlaying(ITexture &self, bool on) { on ? self.Play() : self.Stop(); }

template <bool (ITexture::*get)() const>
int GetAsInt(const ITexture &self) {
    return (self.*get)();
}

template <TextureSize (ITexture::*get)() const>
std::pair<int, int> GetAsPair(const ITexture &self) {
    return {(self.*get)().width, (self.*get)().height};
}

constexpr Methods<Texture> kMethods = {
    Method<GetData>("get_data", "get_data(readonly = False) -> array\n"
                                "Returns the pixels, as 0xAARRGGBB, row by row from the top. The texture must have 32 "
                                "bits per pixel. To change it, edit the array and pass it to flush_data."),
    Method<FlushData>("flush_data", "flush_data(tex_data)\n"
                                    "Writes the array of get_data back into the texture, and empties it."),
    Method<RegisterOnEndEvent>("register_on_end_event", "register_on_end_event(callback, multiple = True)\n"
                                                        "Calls callback(texture) whenever a sprite reaches its end, or "
                                                        "only once if multiple is False. None ends the calls."),
    Method<&ITexture::GenerateMipmap>("generate_mipmap",
                                      "generate_mipmap()\n"
                                      "Makes the smaller levels of the texture again, after you have changed it."),
    Method<FillColor>("fill_color", "fill_color(color)\n"
                                    "Fills the texture with a color, 0xAARRGGBB."),
    Method<&ITexture::SetId>("set_id", "set_id(id)\n"
                                       "Stores a string on the texture, which output_debug_status shows."),
    Method<Save>("save", "save(filename, format)\n"
                         "Logs a warning, and has no other effect."),
    StaticMethod<CreateEmpty>(
        "create_empty",
        "texture.create_empty(width, height, format, render_target = False, mip_levels = 1) -> texture\n"
        "Makes a texture to paint on. The format is a PIXEL_FMT_ constant. For create_render_target, render_target "
        "must be True. With mip_levels = -1, it has smaller levels, so that it does not flicker in the distance."),
    StaticMethod<CreateNormalMap>(
        "create_normalmap",
        "texture.create_normalmap(seed, frequency, width, height, render_target = False, mip_levels = 1) -> texture\n"
        "Makes a texture with random red spots. A higher frequency, from 0.07 to 4, makes them larger. The last two "
        "arguments have no effect."),
};

constexpr Attributes<Texture> kAttributes = {
    ReadOnly<[](const ITexture &self) { return image::PixelFormatToId(self.GetFormat()); }>(
        "format", "int, read-only: A PIXEL_FMT_ constant."),
    ReadOnly<GetAsPair<&ITexture::GetSize>>("dimension", "tuple, read-only: The same as size."),
    ReadOnly<GetAsPair<&ITexture::GetSize>>("size", "tuple, read-only: (width, height) in pixels."),
    ReadOnly<GetAsPair<&ITexture::GetSurfaceSize>>("surface_size",
                                                   "tuple, read-only: (width, height) in pixels as it is in memory, "
                                                   "which is smaller after set_texture_skip_level."),
    Property<GetAsInt<&ITexture::IsPlaying>, SetPlaying>("playing", nullptr,
                                                         "int: Whether a sprite plays. You can set it."),
    Property<&ITexture::GetCurTime, &ITexture::SetCurTime>("cur_time", nullptr,
                                                           "float: The time of a sprite, in milliseconds."),
    Property<&ITexture::GetSpeedRate, &ITexture::SetSpeedRate>("speed_rate", nullptr,
                                                               "float: The speed of a sprite, where 1 is normal."),
    Property<GetAsInt<&ITexture::IsReverse>, &ITexture::SetReverse>("reverse", nullptr,
                                                                    "int: Whether a sprite plays backwards."),
    Property<GetAsInt<&ITexture::IsLoop>, &ITexture::SetLoop>("loop", nullptr,
                                                              "int: Whether a sprite starts again at its end."),
    ReadOnly<&ITexture::GetTimeLength>("time_length", "float, read-only: The length of a sprite, in milliseconds."),
    ReadOnly<GetAsInt<&ITexture::IsAtEnd>>("is_at_end", "int, read-only: Whether a sprite has reached its end."),
    ReadOnly<&ITexture::GetFrameCount>("frame_count", "int, read-only: The number of frames of a sprite."),
    Property<&ITexture::GetCurFrame, &ITexture::SetCurFrame>("cur_frame", "a int is required!",
                                                             "int: The frame that a sprite shows."),
};

constexpr Constant kConstants[] = {
    {"TEXTURE_TYPE_UNKNOWN", TextureKind::Unknown},
    {"TEXTURE_TYPE_NORMAL", TextureKind::Normal},
    {"TEXTURE_TYPE_CUBE", TextureKind::Cube},
    {"TEXTURE_TYPE_SPRITE", TextureKind::Sprite},
    {"TEXTURE_TYPE_VOLUME", TextureKind::Volume},
    {"TEXTURE_TYPE_LUT", TextureKind::LUT},

    {"PIXEL_FMT_UNKNOWN", 0},
    {"PIXEL_FMT_R8G8B8", 1},
    {"PIXEL_FMT_A8R8G8B8", 2},
    {"PIXEL_FMT_R5G6B5", 3},
    {"PIXEL_FMT_A1R5G5B5", 4},
    {"PIXEL_FMT_A8", 5},
    {"PIXEL_FMT_L8", 6},
    {"PIXEL_FMT_X8R8G8B8", 7},
    {"PIXEL_FMT_X1R5G5B5", 8},
    {"PIXEL_FMT_A4R4G4B4", 9}, // these two have red in the highest bits, whatever their names say
    {"PIXEL_FMT_X4R4G4B4", 10},
    {"PIXEL_FMT_A8L8", 11},
    {"PIXEL_FMT_DXT1", 27},
    {"PIXEL_FMT_DXT2", 0},
    {"PIXEL_FMT_DXT3", 28},
    {"PIXEL_FMT_DXT4", 0},
    {"PIXEL_FMT_DXT5", 29},
    {"PIXEL_FMT_D24S8", 21},
    {"PIXEL_FMT_D24X8", 22},
    {"PIXEL_FMT_D16", 24},

    {"TEX_FILTER_DEFAULT", 0},
    {"TEX_FILTER_NONE", 0},
    {"TEX_FILTER_POINT", 0},
    {"TEX_FILTER_LINEAR", 0},
    {"TEX_FILTER_TRIANGLE", 0},
    {"TEX_FILTER_BOX", 0},
    {"TEX_FILTER_DITHER", 0},
};

// --- Groups

using TextureGroup = Counted<ITextureGroup>;

void CreateGroup(TextureGroup &self,
                 const Arg<OneOf<const char *, Resource>, "a path or a shared_object is required!"> &source) {
    common::Held<ITextureGroup> group;
    if (const char *path = source.value.As<const char *>())
        group.reset(Renderer().LoadTextureGroup(path));
    else
        group = Renderer().AddRefTextureGroup(source.value.As<Resource>()->Get());
    Adopt(self, std::move(group), "TextureGroup create error!");
}

ITexture &GetClip(const ITextureGroup &self,
                  const Arg<OneOf<const char *, int>, "an int or string is required!"> &key) {
    const char *name = key.value.As<const char *>();
    ITexture *clip = name ? self.GetClipByName(name) : self.GetClipAt(*key.value.As<int>());
    if (!clip) Raise(PyExc_ValueError, "TextureClip not found!");
    return *clip;
}

constexpr Methods<TextureGroup> kGroupMethods = {
    Method<GetClip>("get_clip",
                    "get_clip(clip) -> texture\n"
                    "Returns a part of the texture group, by its name or index. Raises ValueError if there is none."),
};
constexpr Attributes<TextureGroup> kGroupAttributes = {
    ReadOnly<&ITextureGroup::GetClipCount>("clip_count", "int, read-only: The number of parts.")};

} // namespace

void AddTextureType(PyObject *module) {
    AddType<Texture>(
        module,
        {.name = "render.texture",
         .doc = "texture(file_name, render_target = False, use_mipmap = False, type = 0, async_priority = 0, "
                "async_callback = None, async_data = None, filter_type = 0, format = 0, is_full_load_mipmap = False, "
                "data_provider = None)\n"
                "An image on the graphics card. With a priority, it is loaded beside the game, and then "
                "async_callback(texture[, async_data]) is called. use_mipmap adds smaller levels, so that the texture "
                "does not flicker where it is small. Models, decals, and shapes add them by themselves. With a "
                "dyntex.data_provider, it shows a video. render_target, filter_type, and is_full_load_mipmap have no "
                "effect.",
         .methods = kMethods,
         .attributes = kAttributes,
         .init = Init<Create, "file_name", "render_target", "use_mipmap", "type", "async_priority", "async_callback",
                      "async_data", "filter_type", "format", "is_full_load_mipmap", "data_provider">,
         .text = Repr<Print>});
    AddConstants(module, kConstants);
    RequireDyntexModule();
}

void AddTextureGroupType(PyObject *module) {
    AddType<TextureGroup>(
        module, {.name = "render.texture_group",
                 .doc = "texture_group(txg_source)\n"
                        "Named parts of textures. The source is the path of a .txg file, or a game3d.shared_object.",
                 .methods = kGroupMethods,
                 .attributes = kGroupAttributes,
                 .init = Init<CreateGroup>,
                 .text = "texture_group"});
}

} // namespace kivo::python::render_module
