#include "uikit/loader/NodeFields.h"

#include "uikit/base/Log.h"
#include "uikit/file/FileUtils.h"
#include "uikit/label/RichColorDef.h"
#include "uikit/loader/CachedCast.h"
#include "uikit/richtext/RichText.h"
#include "uikit/scroll/StepListView.h"
#include "uikit/sprite/SpriteFrameCache.h"
#include "uikit/ui/Button.h"
#include "uikit/ui/CheckBox.h"
#include "uikit/ui/ImageView.h"
#include "uikit/ui/LayoutParameter.h"
#include "uikit/ui/LoadingBar.h"
#include "uikit/ui/Slider.h"
#include "uikit/ui/Text.h"
#include "uikit/ui/TextField.h"

#include <layout_generated.h>

namespace cocos2d {

using namespace ui;

namespace {

using Source = schema::Node;
using Name = const std::string &;

// --- Conversion of a field's value to the setter's argument

template <class To, class From>
To convert(From value) {
    if constexpr (std::is_same_v<To, std::string>)
        return value->str();
    else if constexpr (std::is_same_v<To, Rect>)
        return {value->x(), value->y(), value->width(), value->height()};
    else if constexpr (std::is_same_v<To, Color3B> || std::is_same_v<To, Color4B>)
        return To(unpackColor(convert<uint32_t>(value)));
    else if constexpr (std::is_enum_v<To> || std::is_same_v<To, bool>)
        return To(value);
    else if constexpr (std::is_integral_v<To>)
        return To(
            std::clamp<double>(std::round(value), std::numeric_limits<To>::min(), std::numeric_limits<To>::max()));
    else
        return To(std::clamp<double>(value, std::numeric_limits<To>::lowest(), std::numeric_limits<To>::max()));
}

// Returns the value if it can be used. A text or table can be used if it is not null.
template <class T>
std::optional<const T *> ifValid(const T *value) {
    return value ? std::optional(value) : std::nullopt;
}

template <class T>
std::optional<T> ifValid(flatbuffers::Optional<T> value) {
    if (!value) return std::nullopt;
    if constexpr (std::is_enum_v<T>)
        return *value <= T::MAX ? std::optional(*value) : std::nullopt;
    else
        return std::isfinite(double(*value)) ? std::optional(*value) : std::nullopt;
}

// The class and argument of a setter. A setter is a member function with one argument, or a lambda that takes the
// object first.
template <class Setter>
struct Signature : Signature<decltype(&Setter::operator())> {};
template <class T, class Value>
struct Signature<void (T::*)(Value)> {
    using Class = T;
    using Argument = std::remove_cvref_t<Value>;
};
template <class Lambda, class T, class Value>
struct Signature<void (Lambda::*)(T &, Value) const> : Signature<void (T::*)(Value)> {};

template <class Setter>
bool trySetter(Setter setter, Node &node, auto value) {
    auto *object = as<typename Signature<Setter>::Class>(node);
    if (object) std::invoke(setter, *object, convert<typename Signature<Setter>::Argument>(value));
    return object;
}

// Calls the first setter whose class matches the node.
template <auto... setters>
void set(Node &node, auto value) {
    (trySetter(setters, node, value) || ...);
}

struct Field {
    void (*read)(const Source &source, Node &node);
    std::string_view name; // empty if timelines cannot change the field
    AnimatedField animated;
};

template <auto get, auto... setters>
constexpr Field kFixed = {[](const Source &source, Node &node) {
    if (const auto value = ifValid((source.*get)())) set<setters...>(node, *value);
}};

template <auto get, auto... setters>
constexpr Field moving(std::string_view name,
                       AnimatedField::Interpolation interpolation = AnimatedField::Interpolation::Linear) {
    return {kFixed<get, setters...>.read,
            name,
            {[](Node &node, double value) { set<setters...>(node, value); }, interpolation}};
}

// --- Fields that need more than one call

void readSpriteImage(Sprite &sprite, const schema::Image &image) {
    const std::string name = flatbuffers::GetString(image.name());
    if (name.empty()) return;
    const SpriteFrameCache &frames = *SpriteFrameCache::getInstance();
    if (image.frame() ? sprite.initWithSpriteFrame(frames.getSpriteFrameByName(name)) : sprite.initWithFile(name))
        return;
    logWithLevel(kLogError, "cocos2d: CSLoader: cannot load image \"%s\"", name.c_str());
}

void readImages(const Source &source, Node &node) {
    constexpr flatbuffers::uoffset_t kMaxPictures = 3; // as many as a button has
    if (!source.images() || source.images()->size() == 0) return;
    if (auto *sprite = as<Sprite>(node)) return readSpriteImage(*sprite, *source.images()->Get(0));
    auto *widget = as<Widget>(node);
    if (!widget) return;
    const bool isUrgent = node.getName() == "FrameSyncBG" && as<ImageView>(node);
    for (flatbuffers::uoffset_t number = 0; number < std::min(source.images()->size(), kMaxPictures); ++number) {
        const schema::Image &image = *source.images()->Get(number);
        const std::string name = flatbuffers::GetString(image.name());
        if (image.frame())
            widget->loadPicture(number, name, Widget::TextureResType::PLIST);
        else
            isUrgent ? widget->loadPicture(number, name) : widget->requestPicture(number, name);
    }
}

// Changes one side and keeps the other.
template <float Size::*side>
void setSide(Node &node, float length) {
    auto with = [length](Size size) { return size.*side = length, size; };
    if (auto *text = as<LabelWidget>(node)) return text->setTextAreaSize(with(text->getTextAreaSize()));
    if (auto *label = as<Label>(node)) {
        const Size box = with(label->getDimensions());
        return label->setDimensions(box.width, box.height);
    }
    node.setContentSize(with(node.getContentSize()));
    if (auto *widget = as<Widget>(node); widget && widget->isIgnoreContentAdaptWithSize())
        widget->ignoreContentAdaptWithSize(false);
}

template <float Size::*side>
void setInnerSide(ScrollView &view, float length) {
    Size size = view.getInnerContainer()->getContentSize();
    size.*side = length;
    view.setInnerContainerSize(size);
}

void setLabelFontSize(Label &label, float size) {
    if (!label.getFontAtlas()) return label.setSystemFontSize(size);
    TTFConfig config = label.getTTFConfig();
    config.fontSize = size;
    label.setTTFConfig(config);
}

void setLabelFont(Label &label, Name name) {
    LabelFont(name, label.getFontAtlas() ? label.getTTFConfig().fontSize : label.getSystemFontSize()).applyTo(label);
}

void readOutline(const Source &source, Node &node) {
    const int size = source.outlineSize().value_or(source.outlineColor().has_value());
    if (size <= 0) return;
    const auto color = convert<Color4B>(source.outlineColor().value_or(0));
    if (auto *text = as<Text>(node)) text->enableOutline(color, size);
    if (auto *label = as<Label>(node)) label->enableOutline(color, size);
}

void readLayoutParameter(const Source &source, Node &node) {
    const auto gravity = ifValid(source.gravity());
    const auto align = ifValid(source.align());
    auto *widget = source.margin() || gravity || align ? as<Widget>(node) : nullptr;
    if (!widget) return;
    if (align) {
        auto *relative = RelativeLayoutParameter::create();
        relative->setAlign(RelativeLayoutParameter::RelativeAlign(*align));
        relative->setRelativeToWidgetName(flatbuffers::GetString(source.relativeTo()));
        widget->setLayoutParameter(relative);
    } else {
        auto *linear = LinearLayoutParameter::create();
        linear->setGravity(LinearLayoutParameter::LinearGravity(gravity.value_or(schema::Gravity::None)));
        widget->setLayoutParameter(linear);
    }
    if (const schema::Margin *margin = source.margin())
        widget->getLayoutParameter()->setMargin({margin->left(), margin->top(), margin->right(), margin->bottom()});
}

// Replaces file names by full paths, because the text may be laid out again, or cloned, when the layout's folder is no
// longer known.
void resolveFiles(RichElement &element) {
    auto resolve = [](Name name) {
        const FileUtils &files = *FileUtils::getInstance();
        return name.find('.') != name.npos && files.isFileExist(name) ? files.fullPathForFilename(name) : name;
    };
    if (auto *image = dynamic_cast<RichElementImage *>(&element)) image->init(resolve(image->getFilePath()));
    if (auto *run = dynamic_cast<RichElementText *>(&element)) run->setFontName(resolve(run->getFontName()));
}

// Without a width, the text has one row. Without a height, it is as high as its rows.
void readRichText(const Source &source, Node &node) {
    constexpr float kFontSize = 12;
    auto *text = source.text() ? as<RichText>(node) : nullptr;
    if (!text) return;
    const Size size = text->getCustomSize();
    text->clear();
    text->initWithStr(source.text()->str(), source.font() ? source.font()->str() : Label::getDefaultFont(),
                      ifValid(source.fontSize()).value_or(kFontSize), size);
    for (int index = 0; index < text->getElementCount(); ++index) resolveFiles(*text->getElement(index));
    text->ignoreContentAdaptWithSize(!(size.width > 0));
    text->formatText();
    if (!source.height()) text->setContentSize({size.width, text->getVirtualRendererSize().height});
}

// --- The table, in the order of reading

using enum AnimatedField::Interpolation;

// clang-format off
constexpr Field kFields[] = {
    // Every node
    kFixed<&Source::name, &Node::setName>,
    moving<&Source::tag, &Node::setTag>("tag"),
    moving<&Source::x, &Node::setPositionX>("x"),
    moving<&Source::y, &Node::setPositionY>("y"),
    moving<&Source::anchorX, [](Node &node, float x) { node.setAnchorPoint({x, node.getAnchorPoint().y}); }>("anchorX"),
    moving<&Source::anchorY, [](Node &node, float y) { node.setAnchorPoint({node.getAnchorPoint().x, y}); }>("anchorY"),
    moving<&Source::scaleX, &Node::setScaleX>("scaleX"),
    moving<&Source::scaleY, &Node::setScaleY>("scaleY"),
    moving<&Source::rotation, &Node::setRotation>("rotation"),
    moving<&Source::zOrder, &Node::setLocalZOrder>("zOrder"),
    moving<&Source::visible, &Node::setVisible>("visible", Step),
    moving<&Source::opacity, &Node::setOpacity>("opacity"),
    moving<&Source::color, &Node::setColor>("color", PerChannel),

    // Pictures
    {readImages},
    kFixed<&Source::scale9, &PictureWidget::setScale9Enabled, &Layout::setBackGroundImageScale9Enabled>,
    kFixed<&Source::capInsets, &PictureWidget::setCapInsets, &Layout::setBackGroundImageCapInsets>,

    // Texts. The font comes first, so that the letters are created only once
    moving<&Source::fontSize,
           [](Text &text, float size) { text.setFontSize(size * Label::kTextScaleFactor); },
           &LabelWidget::setFontSize,
           &Button::setTitleFontSize,
           [](Label &label, float size) { setLabelFontSize(label, size); }>("fontSize"),
    kFixed<&Source::font,
           &LabelWidget::setFontName,
           &Button::setTitleFontName,
           [](Label &label, Name name) { setLabelFont(label, name); }>,
    moving<&Source::textColor,
           &LabelWidget::setTextColor, &Button::setTitleColor, &Label::setTextColor>("textColor", PerChannel),
    kFixed<&Source::hAlign, &LabelWidget::setTextHorizontalAlignment, &Label::setHorizontalAlignment>,
    kFixed<&Source::vAlign, &LabelWidget::setTextVerticalAlignment, &Label::setVerticalAlignment>,
    {readOutline},
    kFixed<&Source::shadow,
           [](Text &text, bool on) { if (on) text.enableShadow(); },
           [](Label &label, bool on) { if (on) label.enableShadow(); }>,
    kFixed<&Source::rich, [](Text &text, bool on) { text.setRichMode(on); }, &Label::setRichMode>,
    moving<&Source::maxLength, &TextField::setMaxLength>("maxLength"),
    kFixed<&Source::password, &TextField::setPasswordEnabled>,
    kFixed<&Source::placeholder, &TextField::setPlaceHolder>,
    kFixed<&Source::text, &LabelWidget::setString, &Button::setTitleText, &Label::setString>,

    // The size comes after everything that it depends on
    moving<&Source::width, [](Node &node, float width) { setSide<&Size::width>(node, width); }>("width"),
    moving<&Source::height, [](Node &node, float height) { setSide<&Size::height>(node, height); }>("height"),
    {readRichText},

    // Widgets
    kFixed<&Source::callback, [](Widget &widget, Name name) {
        widget.setCallbackName(name);
        if (!name.empty()) widget.setTouchEnabled(true);
    }>,
    kFixed<&Source::touchEnabled, &Widget::setTouchEnabled>,
    kFixed<&Source::enabled, &Widget::setEnabled>,
    {readLayoutParameter},
    moving<&Source::percent, &LoadingBar::setPercent, &Slider::setPercent>("percent"),
    kFixed<&Source::fromRight, &LoadingBar::setDirection>,
    kFixed<&Source::selected, &CheckBox::setSelected>,

    // Layouts
    kFixed<&Source::clip, &Layout::setClippingEnabled>,
    kFixed<&Source::layoutType, &Layout::setLayoutType>,
    moving<&Source::backgroundColor, [](Layout &layout, const Color3B &color) {
        layout.setBackGroundColorType(Layout::BackGroundColorType::SOLID);
        layout.setBackGroundColor(color);
    }>("backgroundColor", PerChannel),
    moving<&Source::backgroundOpacity, &Layout::setBackGroundColorOpacity>("backgroundOpacity"),

    // Scroll views and lists
    kFixed<&Source::direction, &ScrollView::setDirection>,
    moving<&Source::innerWidth,
           [](ScrollView &view, float width) { setInnerSide<&Size::width>(view, width); }>("innerWidth"),
    moving<&Source::innerHeight,
           [](ScrollView &view, float height) { setInnerSide<&Size::height>(view, height); }>("innerHeight"),
    kFixed<&Source::bounce, &ScrollView::setBounceEnabled>,
    kFixed<&Source::inertia, &ScrollView::setInertiaScrollEnabled>,
    moving<&Source::itemsMargin, &ListView::setItemsMargin>("itemsMargin"),
    kFixed<&Source::itemsGravity, &ListView::setGravity>,
    moving<&Source::pointerY, [](StepListView &list, float y) { list.SetPointer({0, y}); }>("pointerY"),
};
// clang-format on

static_assert(int(schema::Align::MAX) == int(RelativeLayoutParameter::RelativeAlign::LOCATION_BELOW_RIGHTALIGN) &&
                  int(schema::ItemsGravity::MAX) == int(ListView::Gravity::CENTER_VERTICAL),
              "Both index tables");

} // namespace

// Unrolled, so that a missing field costs a comparison, but no call.
void readFields(const Source &source, Node &node) {
    [&]<size_t... rows>(std::index_sequence<rows...>) { (kFields[rows].read(source, node), ...); }
    (std::make_index_sequence<std::size(kFields)>());
}

void readLastFields(const Source &source, Node &node) {
    kFixed<&Source::pointedItem, &StepListView::InitialForStep>.read(source, node);
}

AnimatedField findAnimatedField(std::string_view name) {
    const Field *field = std::ranges::find(kFields, name, &Field::name);
    return field == std::end(kFields) ? AnimatedField() : field->animated;
}

} // namespace cocos2d
