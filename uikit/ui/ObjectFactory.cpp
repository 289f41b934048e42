#include "uikit/ui/ObjectFactory.h"

#include "uikit/richtext/RichText.h"
#include "uikit/scroll/CircleListView.h"
#include "uikit/scroll/PageView.h"
#include "uikit/scroll/StepListView.h"
#include "uikit/ui/Button.h"
#include "uikit/ui/CheckBox.h"
#include "uikit/ui/ImageView.h"
#include "uikit/ui/LoadingBar.h"
#include "uikit/ui/Slider.h"
#include "uikit/ui/Text.h"
#include "uikit/ui/TextField.h"

namespace cocos2d {

using namespace ui;

namespace {

template <class T>
Ref *create() {
    return T::create();
}

} // namespace

// One table, instead of an object next to each class, because the linker leaves out files that nothing refers to.
ObjectFactory::ObjectFactory()
    : _creators{
          {"Widget", create<Widget>},
          {"Layout", create<Layout>},
          {"HBox", create<HBox>},
          {"VBox", create<VBox>},
          {"RelativeBox", create<RelativeBox>},
          {"Button", create<Button>},
          {"ImageView", create<ImageView>},
          {"LoadingBar", create<LoadingBar>},
          {"CheckBox", create<CheckBox>},
          {"Slider", create<Slider>},
          {"Text", create<Text>},
          {"TextField", create<TextField>},
          {"RichText", create<RichText>},
          {"ScrollView", create<ScrollView>},
          {"ListView", create<ListView>},
          {"CircleListView", CircleListView::createInstance},
          {"StepListView", StepListView::createInstance},
          {"PageView", create<PageView>},
      } {}

ObjectFactory *ObjectFactory::getInstance() {
    static ObjectFactory *const factory = new ObjectFactory;
    return factory;
}

Ref *ObjectFactory::createObject(std::string_view name) const {
    const auto found = _creators.find(name);
    return found == _creators.end() ? nullptr : found->second();
}

} // namespace cocos2d
