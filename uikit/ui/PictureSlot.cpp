#include "uikit/ui/PictureSlot.h"

#include "uikit/base/Director.h"
#include "uikit/base/Log.h"
#include "uikit/file/FileUtils.h"
#include "uikit/sprite/MergedSpriteFrameMgr.h"
#include "uikit/sprite/SpriteFrameCache.h"
#include "uikit/texture/TextureCache.h"
#include "uikit/ui/Scale9Sprite.h"

namespace cocos2d::ui {

namespace {

using Kind = PictureSlot::Kind;

bool isInMemory(const std::string &name, Kind kind) {
    if (kind == Kind::PLIST) return SpriteFrameCache::getInstance()->hasSpriteFrame(name);
    return Director::getInstance()->getTextureCache()->getTextureForKey(name) ||
           MergedSpriteFrameMgr::getInstance()->getSpriteFrame(name);
}

// A file that does not exist yet may exist when the picture is loaded.
std::string resolve(const std::string &name, Kind kind) {
    if (kind == Kind::PLIST) return name;
    const FileUtils &files = *FileUtils::getInstance();
    return files.isFileExist(name) ? files.fullPathForFilename(name) : files.getNodeRelativePath() + name;
}

void reportFailure(const std::string &name) {
    logWithLevel(kLogError, "cocos2d: Widget: cannot load image \"%s\"", name.c_str());
}

} // namespace

PictureSlot::PictureSlot() = default;
PictureSlot::~PictureSlot() = default;

void PictureSlot::load(const std::string &name, Kind kind) {
    _sprite = kind == Kind::LOCAL ? Scale9Sprite::create(name) : Scale9Sprite::createWithSpriteFrameName(name);
    if (!_sprite) reportFailure(name);
    _name = _sprite ? name : "";
    _kind = kind;
    _isWaiting = false;
}

void PictureSlot::copy(const PictureSlot &source) {
    _sprite = source._sprite ? Scale9Sprite::createAlike(*source._sprite) : nullptr;
    _name = source._name;
    _kind = source._kind;
    _isWaiting = source._isWaiting;
}

void PictureSlot::clear() { copy({}); }

Size PictureSlot::getSize() const { return _sprite ? _sprite->getOriginalSize() : Size::ZERO; }

// --- Loading later

bool PictureSlot::isAvailable(const std::string &name, Kind kind) {
    return (kind == Kind::LOCAL && FileUtils::getInstance()->isAbsolutePath(name)) || isInMemory(name, kind);
}

void PictureSlot::defer(const std::string &name, Kind kind) {
    _name = resolve(name, kind);
    _kind = kind;
    _isWaiting = true;
}

void PictureSlot::loadDeferred() {
    if (!std::exchange(_isWaiting, false)) return;
    const std::string name = std::exchange(_name, {});
    if (_kind == Kind::PLIST || FileUtils::getInstance()->isFileExist(name)) return load(name, _kind);
    reportFailure(name);
}

bool PictureSlot::isDeferredNeedlessly() const { return _isWaiting && isInMemory(_name, _kind); }

bool PictureSlot::isOf(const std::string &name, Kind kind) const {
    return kind == _kind && !_name.empty() && _name == (_isWaiting ? resolve(name, kind) : name);
}

} // namespace cocos2d::ui
