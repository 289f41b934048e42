#include "uikit/sprite/RenderTexture.h"

#include "engine/zidaruz/script/Class.h"
#include "uikit/base/Utils.h"

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

using Callback = RenderTexture::SaveCallback;
using Name = const std::string &;
using Values = RenderTexture::ClearValues;

// Values that are not passed stay as they are.
template <class... More>
void BeginWithClear(RenderTexture &self, float r, float g, float b, float a, More... more) {
    Values &values = self.getClearValues();
    values.color = {r, g, b, a};
    [&]<size_t... i>(std::index_sequence<i...>) {
        ((std::get<i>(std::tie(values.depth, values.stencil, values.flags)) = more), ...);
    }
    (std::index_sequence_for<More...>());
    self.begin();
}

template <auto member>
constexpr auto kGet = [](RenderTexture &self) { return self.getClearValues().*member; };
template <auto member>
constexpr auto kSet =
    [](RenderTexture &self, decltype(Values().*member + 0) value) { self.getClearValues().*member = value; };

// The script has to release the image.
RefPtr<Image> NewImage(RenderTexture &self, bool flip) {
    RefPtr<Image> image = self.newImage(flip);
    if (image) image->retain(), TransferToScript(image);
    return image;
}

constexpr Methods<RenderTexture> kRenderTexture = {
    Static<"create", Defaults<&RenderTexture::create, Texture2D::PixelFormat::RGBA8888, 0u>>,
    Method<"getSprite", &RenderTexture::getSprite>,
    Method<"begin", &RenderTexture::begin>,
    Method<"end", &RenderTexture::end>,
    Method<"setKeepMatrix", &RenderTexture::setKeepMatrix>,
    Method<"setAutoDraw", &RenderTexture::setAutoDraw>,
    Method<"isAutoDraw", &RenderTexture::isAutoDraw>,
    Method<"setVirtualViewport", &RenderTexture::setVirtualViewport>,

    Method<"beginWithClear", &BeginWithClear<>, &BeginWithClear<float>, &BeginWithClear<float, int>,
           &BeginWithClear<float, int, unsigned>>,
    Method<"clear",
           [](RenderTexture &self, float r, float g, float b, float a) {
               self.getClearValues().color = {r, g, b, a};
           }>,
    Method<"clearDepth", kSet<&Values::depth>>,
    Method<"clearStencil", [](RenderTexture &, int) {}>,
    Method<"setClearColor", [](RenderTexture &self, const Color4F &color) { self.getClearValues().color = color; }>,
    Method<"getClearColor", kGet<&Values::color>>,
    Method<"setClearDepth", kSet<&Values::depth>>,
    Method<"getClearDepth", kGet<&Values::depth>>,
    Method<"setClearStencil", kSet<&Values::stencil>>,
    Method<"getClearStencil", kGet<&Values::stencil>>,
    Method<"setClearFlags", kSet<&Values::flags>>,
    Method<"getClearFlags", kGet<&Values::flags>>,

    Method<"newImage", Defaults<&NewImage, true>>,
    Method<"saveToFile", [](RenderTexture &self, Name name) { return self.saveToFile(name); },
           [](RenderTexture &self, Name name, bool isRGBA) { return self.saveToFile(name, isRGBA); },
           [](RenderTexture &self, Name name, Image::Format format) { return self.saveToFile(name, format); },
           Pick<Name, bool, Callback>(&RenderTexture::saveToFile),
           [](RenderTexture &self, Name name, Image::Format format, bool isRGBA) {
               return self.saveToFile(name, format, isRGBA);
           },
           Pick<Name, Image::Format, bool, Callback>(&RenderTexture::saveToFile)>,
};

constexpr Methods<FreeFunctions> kFunctions = {
    Static<"captureScreen", &cocos2d::utils::captureScreen>,
};

} // namespace

void BindRenderTexture() {
    BindClass<RenderTexture, Node>(kCore, "RenderTexture", kRenderTexture);
    BindFunctions(kFunctions);
}

} // namespace kivo::zidaruz
