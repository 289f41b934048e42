#include "uikit/sprite/PictureSaving.h"

#include "uikit/base/Director.h"
#include "uikit/base/Log.h"
#include "uikit/event/EventDispatcher.h"

namespace cocos2d {

PictureSaving::PictureSaving(RenderTexture &texture, std::string path, Image::Format format, bool withAlpha,
                             RenderTexture::SaveCallback callback)
    : _texture(&texture), _path(std::move(path)), _format(format), _withAlpha(withAlpha),
      _callback(std::move(callback)) {
    _command.init(texture.getGlobalZOrder());
    _command.func = [this] { onSaveToFile(); };
}

bool PictureSaving::write() const {
    const RefPtr picture = _withAlpha ? _texture->newImage() : _texture->newOpaqueImage();
    return picture && picture->write(_path, _format, _withAlpha);
}

void PictureSaving::onSaveToFile() {
    if (!write()) logWithLevel(kLogError, "cocos2d: RenderTexture: cannot save %s", _path.c_str());
    if (!_callback || _listener) return; // a group that was queued twice runs twice
    // Call back after the frame, not from the render queue. A script may destroy what is being drawn, and what it
    // queues would be lost.
    _listener = EventDispatcher::getInstance()->addCustomEventListener(
        Director::EVENT_AFTER_DRAW, [self = RefPtr(this)](EventCustom *) { self->callBack(); });
}

void PictureSaving::callBack() {
    const RefPtr self(this);
    EventDispatcher::getInstance()->removeEventListener(_listener);
    _callback(_texture, _path);
}

} // namespace cocos2d
