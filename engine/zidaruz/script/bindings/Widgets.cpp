/*
 * Binds buttons, images, loading bars, check boxes and sliders for scripts. Names of pictures take
 * one of two paths: the create functions and the slider's methods call the widget directly, while
 * the load methods of Button, ImageView and LoadingBar normally go through requestPicture, which
 * can put the loading off. Defaults let scripts leave out names and the kind of source. Rows for
 * the common base are constants that several tables include.
 */
#include "engine/zidaruz/script/Class.h"
#include "uikit/ui/Button.h"
#include "uikit/ui/CheckBox.h"
#include "uikit/ui/ImageView.h"
#include "uikit/ui/LoadingBar.h"
#include "uikit/ui/Slider.h"

// The widgets that are made of pictures.

namespace kivo::zidaruz {

using namespace cocos2d::ui;

namespace {

// The kind of source that applies when a script gives only a name.
constexpr auto kFile = Widget::TextureResType::LOCAL;
// Wrapped in Literal because a string literal itself cannot be a template argument, and Defaults
// takes its values as template arguments.
constexpr Literal kNone("");

// Loads the picture immediately or later, depending on the layout loader's setting.
template <size_t number>
void RequestPicture(Widget &self, const std::string &name, Widget::TextureResType kind) {
    // The number is a template parameter, so each value gives a separate function with the
    // signature that a row needs. The three load methods of Button differ only in this number, and
    // LoadingBar uses 0.
    self.requestPicture(number, name, kind);
}

void LoadImage(ImageView &self, const std::string &name, Widget::TextureResType kind, bool forceLoadDirectly) {
    // A script's loadTexture("a.png") arrives with LOCAL and false, so the picture is requested
    // and may be loaded later. With true as the third argument, loadTexture of the widget is
    // called at once.
    forceLoadDirectly ? self.loadTexture(name, kind) : self.requestPicture(0, name, kind);
}

// The base class is not a script type, so each widget has these rows.
constexpr auto kSetScale9 = Method<"setScale9Enabled", &PictureWidget::setScale9Enabled>;
// A change to one of these constants reaches four tables: Button, ImageView, LoadingBar and
// Slider.
constexpr auto kIsScale9 = Method<"isScale9Enabled", &PictureWidget::isScale9Enabled>;
constexpr auto kSetCapInsets = Method<"setCapInsets", &PictureWidget::setCapInsets>;
constexpr auto kGetCapInsets = Method<"getCapInsets", &PictureWidget::getCapInsets>;

// A script's create("a.png") runs as create("a.png", kNone, kNone, kFile).
constexpr Methods<Button> kButton = {
    Static<"create", Defaults<&Button::create, kNone, kNone, kNone, kFile>>,
    Method<"loadTextureNormal", Defaults<&RequestPicture<Button::kNormal>, kFile>>,
    Method<"loadTexturePressed", Defaults<&RequestPicture<Button::kPressed>, kFile>>,
    Method<"loadTextureDisabled", Defaults<&RequestPicture<Button::kDisabled>, kFile>>,
    Method<"setTitleText", &Button::setTitleText>,
    Method<"getTitleText", &Button::getTitleText>,
    Method<"setTitleFontName", &Button::setTitleFontName>,
    Method<"getTitleFontName", &Button::getTitleFontName>,
    Method<"setTitleFontSize", &Button::setTitleFontSize>,
    Method<"getTitleFontSize", &Button::getTitleFontSize>,
    Method<"setTitleColor", &Button::setTitleColor>,
    Method<"getTitleColor", &Button::getTitleColor>,
    kSetScale9,
    kIsScale9,
    kSetCapInsets,
    kGetCapInsets,
};

constexpr Methods<ImageView> kImageView = {
    Static<"create", Defaults<&ImageView::create, kNone, kFile>>,
    Method<"loadTexture", Defaults<&LoadImage, kFile, false>>,
    Method<"setLoadCallback", &ImageView::setLoadCallback>,
    kSetScale9,
    kIsScale9,
    kSetCapInsets,
    kGetCapInsets,
};

// A script's create("a.png") runs as create("a.png", 100).
constexpr Methods<LoadingBar> kLoadingBar = {
    Static<"create", Defaults<&LoadingBar::create, kNone, 100>>,
    Method<"loadTexture", Defaults<&RequestPicture<0>, kFile>>,
    Method<"setPercent", &LoadingBar::setPercent>,
    Method<"getPercent", &LoadingBar::getPercent>,
    Method<"setDirection", &LoadingBar::setDirection>,
    Method<"getDirection", &LoadingBar::getDirection>,
    kSetScale9,
    kIsScale9,
    kSetCapInsets,
    kGetCapInsets,
};

constexpr Methods<CheckBox> kCheckBox = {
    Static<"create", Defaults<&CheckBox::create, kNone, kNone, kFile>>,
    Method<"setSelected", &CheckBox::setSelected>,
    Method<"isSelected", &CheckBox::isSelected>,
    Method<"addEventListener", &CheckBox::addEventListener>,
};

// Unlike in the other tables here, create has no defaults. The load methods belong to Slider
// itself and do not pass through RequestPicture, so only the kind can be left out.
constexpr Methods<Slider> kSlider = {
    Static<"create", &Slider::create>,
    Method<"loadBarTexture", Defaults<&Slider::loadBarTexture, kFile>>,
    Method<"loadSlidBallTextureNormal", Defaults<&Slider::loadSlidBallTextureNormal, kFile>>,
    Method<"setPercent", &Slider::setPercent>,
    Method<"getPercent", &Slider::getPercent>,
    Method<"addEventListener", &Slider::addEventListener>,
    kSetScale9,
    kIsScale9,
    kSetCapInsets,
    kGetCapInsets,
};

} // namespace

void BindWidgets() {
    BindClass<Button, Widget>(kWidgets, "Button", kButton);
    BindClass<ImageView, Widget>(kWidgets, "ImageView", kImageView);
    BindClass<LoadingBar, Widget>(kWidgets, "LoadingBar", kLoadingBar);
    BindEnum<LoadingBar::Direction>();
    BindClass<CheckBox, Widget>(kWidgets, "CheckBox", kCheckBox);
    BindEnum<CheckBox::EventType>();
    BindClass<Slider, Widget>(kWidgets, "Slider", kSlider);
    BindEnum<Slider::EventType>();
}

} // namespace kivo::zidaruz
