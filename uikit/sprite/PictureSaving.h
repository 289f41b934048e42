#pragma once

#include "uikit/render/IRenderer.h"
#include "uikit/render/RenderCommand.h"
#include "uikit/sprite/RenderTexture.h"

namespace cocos2d {

class EventListener;

// One file that will be written when its turn in the render queue comes. The director keeps this object alive.
class PictureSaving : public Ref {
public:
    PictureSaving(RenderTexture &texture, std::string path, Image::Format format, bool withAlpha,
                  RenderTexture::SaveCallback callback);

    void queue(IRenderer &renderer) { renderer.addCommand(&_command); }

private:
    bool write() const;
    void onSaveToFile();
    void callBack();

    const RefPtr<RenderTexture> _texture;
    const std::string _path;
    const Image::Format _format;
    const bool _withAlpha;
    const RenderTexture::SaveCallback _callback;
    CustomCommand _command;
    EventListener *_listener = nullptr; // holds a reference to this object
};

} // namespace cocos2d
