/*
 * Gives scripts images, textures and the texture cache. A texture can get its pixels from an
 * Image, from raw bytes, or from a render.texture of the engine, which CreateWithITexture wraps.
 * Objects from the create functions are empty until an init method fills them, so a script has to
 * call the two in that order. Small functions convert script arguments such as Data into the
 * pointers, spans and structs that the C++ classes take.
 */
#include "engine/scriptmodules/RenderValues.h"
#include "engine/zidaruz/hal/KivoCocosTexture2D.h"
#include "engine/zidaruz/script/Class.h"
#include "engine/zidaruz/script/Shown.h"
#include "uikit/shader/GLProgram.h"
#include "uikit/texture/Image.h"
#include "uikit/texture/TextureCache.h"

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

using python::Raise;

// --- Image

bool InitWithRawData(Image &self, const Data &data, int width, int height, int bitsPerComponent, bool premultiplied) {
    // With 64 by 64 pixels and the default of 8 bits, the four channels need 64 * 64 * 4 = 16384
    // bytes.
    return self.initWithRawData(data.asSpan(), width, height, bitsPerComponent, premultiplied);
}

// The defaults of initWithRawData fill the parameters from the end: three arguments get 8 and
// false, four get only false. A script therefore has to give bitsPerComponent before it can give
// premultiplied.
constexpr Methods<Image> kImage = {
    Static<"create", makeAutoreleased<Image>>("Creates an empty image."),
    Method<"initWithImageFile", &Image::initWithImageFile>,
    Method<"initWithImageData", [](Image &self, const Data &file) { return self.initWithImageData(file.asSpan()); }>,
    Method<"initWithRawData", Defaults<InitWithRawData, 8, false>>(
        "Reads pixels as bytes in the order red, green, blue, and alpha. The next arguments are the width and height, "
        "and the last one whether the colors have been multiplied by the alpha. Returns False if there are too few "
        "bytes."),
    Method<"getData", [](Image &self) { return Data(self.getData(), size_t(self.getDataLen())); }>,
    Method<"getDataLen", &Image::getDataLen>,
    Method<"getWidth", &Image::getWidth>,
    Method<"getHeight", &Image::getHeight>,
    Method<"getNumberOfMipmaps", &Image::getNumberOfMipmaps>,
    Method<"getFileType", &Image::getFileType>,
    Method<"getRenderFormat", &Image::getRenderFormat>,
    Method<"getBitPerPixel", &Image::getBitPerPixel>,
    Method<"hasAlpha", &Image::hasAlpha>,
    Method<"isCompressed", &Image::isCompressed>,
    Method<"hasPremultipliedAlpha", &Image::hasPremultipliedAlpha>,
    Method<"saveToFile", Defaults<&Image::saveToFile, true>>,
};

// --- Texture2D

Texture2D *CreateWithITexture(PyObject *value) {
    // ReadValue gets the error text for values of another type. The two checks below depend on
    // Raise leaving the function, as no return follows it.
    render::ITexture &source = python::ReadValue<render::ITexture>(value, "a render.texture is required!");
    if (source.GetType() != render::TextureKind::Normal)
        Raise(PyExc_RuntimeError, "try to init cocos rt with non-normal texture!");
    // Only check the size: a texture that was just loaded may get its device texture later in this frame.
    if (source.GetSurfaceSize().width <= 0) Raise(PyExc_RuntimeError, "convert to texture normal failed!");
    // Made only after the checks, so a refused source leaves no unused object behind. The object
    // is autoreleased: whoever wants to keep it must retain it.
    auto *texture = makeAutoreleased<Texture2D>();
    // Puts the engine's texture behind the interface that Texture2D uses, so both share the
    // pixels. The shared pointer owns the wrapper, not the source itself.
    texture->initWithHalTexture(std::make_shared<KivoCocosTexture2D>(source));
    return texture;
}

bool InitWithData(Texture2D &self, const Data &data, Texture2D::PixelFormat format, int width, int height) {
    // Pointer and length come from the same Data, so a script cannot give a length that does not
    // match its buffer. The result goes back to the script, which has to look at it to notice a
    // failure.
    return self.initWithData(data.getBytes(), data.getSize(), format, width, height);
}

void SetTexParameters(Texture2D &self, hal::TextureFilter filter, hal::TextureWrap wrapS, hal::TextureWrap wrapT) {
    // The braces fill the parameters by position. wrapS and wrapT have the same type, so swapping
    // them would still compile but exchange the wrapping of the two axes.
    self.setTexParameters({filter, wrapS, wrapT});
}

// initWithImage is overloaded, so each form needs Pick. getBitsPerPixelForFormat has a lambda that
// calls the form without arguments, so scripts cannot pass a format to it.
constexpr Methods<Texture2D> kTexture = {
    Static<"create", makeAutoreleased<Texture2D>>("Creates an empty texture."),
    Static<"createWithITexture", CreateWithITexture>("Creates a texture that shares the pixels of a render.texture."),
    Static<"setDefaultAlphaPixelFormat", &Texture2D::setDefaultAlphaPixelFormat>,
    Static<"getDefaultAlphaPixelFormat", &Texture2D::getDefaultAlphaPixelFormat>,
    Method<"initWithImage", Pick<Image *>(&Texture2D::initWithImage),
           Pick<Image *, Texture2D::PixelFormat>(&Texture2D::initWithImage)>,
    Method<"initWithData", InitWithData>,
    Method<"releaseGLTexture", &Texture2D::releaseGLTexture>,

    Method<"getPixelsWide", &Texture2D::getPixelsWide>,
    Method<"getPixelsHigh", &Texture2D::getPixelsHigh>,
    Method<"getContentSize", &Texture2D::getContentSize>,
    Method<"getContentSizeInPixels", &Texture2D::getContentSizeInPixels>,
    Method<"getMaxS", &Texture2D::getMaxS>,
    Method<"getMaxT", &Texture2D::getMaxT>,
    Method<"getPixelFormat", &Texture2D::getPixelFormat>,
    Method<"getBitsPerPixelForFormat", [](Texture2D &self) { return self.getBitsPerPixelForFormat(); }>,
    Method<"getStringForFormat", &Texture2D::getStringForFormat>,
    Method<"hasMipmaps", &Texture2D::hasMipmaps>,
    Method<"hasPremultipliedAlpha", &Texture2D::hasPremultipliedAlpha>,
    Method<"setPremultipliedAlpha", &Texture2D::setPremultipliedAlpha>,
    Method<"getDescription", &Texture2D::getDescription>,
    Method<"getSeparateAlphaTexture", &Texture2D::getSeparateAlphaTexture>,
    Method<"setSeparateAlphaTexture", &Texture2D::setSeparateAlphaTexture>,
    Method<"hasAlphaAtlas", &Texture2D::hasAlphaAtlas>,

    Method<"setTexParameters", SetTexParameters>,
    Method<"setAliasTexParameters", &Texture2D::setAliasTexParameters>,
    Method<"setAntiAliasTexParameters", &Texture2D::setAntiAliasTexParameters>,
    Method<"generateMipmap", &Texture2D::generateMipmap>,
    Method<"getGLProgram", &Texture2D::getGLProgram>,
    Method<"setGLProgram", &Texture2D::setGLProgram>,
};

// addImage takes a file name alone, or an Image together with a string, and only the first form is
// wrapped in Shown. No row creates or looks up a cache, so a script has to get one from another
// call.
constexpr Methods<TextureCache> kTextureCache = {
    Method<"addImage", Shown<[](TextureCache &self, const std::string &file) { return self.addImage(file); }>,
           Pick<Image *, const std::string &>(&TextureCache::addImage)>,
    Method<"reloadTexture", &TextureCache::reloadTexture>,
    Method<"unbindImageAsync", &TextureCache::unbindImageAsync>,
    Method<"unbindAllImageAsync", &TextureCache::unbindAllImageAsync>,
    Method<"waitForQuit", &TextureCache::waitForQuit>,
    Method<"getTextureForKey", &TextureCache::getTextureForKey>,
    Method<"removeTexture", &TextureCache::removeTexture>,
    Method<"removeTextureForKey", &TextureCache::removeTextureForKey>,
    Method<"removeAllTextures", &TextureCache::removeAllTextures>,
    Method<"removeUnusedTextures", &TextureCache::removeUnusedTextures>,
    Method<"getDescription", &TextureCache::getDescription>,
    Method<"getCachedTextureInfo", &TextureCache::getCachedTextureInfo>,
};

} // namespace

void BindTextures() {
    BindClass<Image, Ref>(kCore, "Image", kImage);
    BindClass<Texture2D, Ref>(kCore, "Texture2D", kTexture);
    BindClass<TextureCache, Ref>(kCore, "TextureCache", kTextureCache);
    BindEnum<Image::Format>();
    BindEnum<Texture2D::PixelFormat>();
    // This enumeration and the next one supply the arguments of SetTexParameters.
    BindEnum<hal::TextureFilter>();
    BindEnum<hal::TextureWrap>();
    BindEnum<hal::TextureFormat>();
}

} // namespace kivo::zidaruz
