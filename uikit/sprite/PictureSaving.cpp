#include "uikit/sprite/PictureSaving.h"

#include "engine/common/WholeFile.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/Pyramid.h"
#include "uikit/base/Director.h"
#include "uikit/base/Log.h"
#include "uikit/event/EventDispatcher.h"

namespace cocos2d {

namespace image = kivo::image;

PictureSaving::PictureSaving(RenderTexture &texture, std::string path, Image::Format format, bool withAlpha,
                             RenderTexture::SaveCallback callback)
    : _texture(&texture), _path(std::move(path)), _format(format), _withAlpha(withAlpha),
      _callback(std::move(callback)) {
    _command.init(texture.getGlobalZOrder());
    _command.func = [this] { onSaveToFile(); };
}

bool PictureSaving::write() const {
    const RefPtr picture = _withAlpha ? _texture->newImage() : _texture->newOpaqueImage();
    const auto pixels =
        picture ? picture->getPyramid()->CreateConverted(image::ImageLoader::GetNativePixelFormat(_withAlpha))
                : nullptr;
    const auto type = _format == Image::Format::PNG ? image::ImageFileType::PNG : image::ImageFileType::JPG;
    uint32_t size = 0;
    const image::SharedBytes file = pixels ? pixels->Save(type, size) : nullptr;
    return file && kivo::common::WriteWholeFile(_path, file.get(), size);
}

void PictureSaving::onSaveToFile() {
    if (!write()) logWithLevel(kLogError, "cocos2d: RenderTexture: cannot save %s", _path.c_str());
    if (!_callback) return;
    // Not from within the queue: a script may destroy what is being drawn, and what it queues would be lost.
    _listener = EventDispatcher::getInstance()->addCustomEventListener(
        Director::EVENT_AFTER_DRAW, [self = RefPtr(this)](EventCustom *) { self->callBack(); });
}

void PictureSaving::callBack() {
    const RefPtr self(this);
    EventDispatcher::getInstance()->removeEventListener(_listener);
    _callback(_texture, _path);
}

} // namespace cocos2d
