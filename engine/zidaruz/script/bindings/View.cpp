/*
 * Lets scripts query and adjust how the view fits the design size to the screen, and ask what the
 * graphics device supports. The rows of both tables are plain member pointers except for one
 * default argument, so nothing is converted or stored here. BindView registers both classes and
 * the enumeration of resolution policies.
 */
#include "engine/zidaruz/script/Class.h"
#include "uikit/base/Configuration.h"
#include "uikit/base/GLView.h"

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

// No row creates or looks up a GLView, so scripts can use these methods only on a view that
// another call has given them.
constexpr Methods<GLView> kView = {
    Method<"setDesignResolutionSize", &GLView::setDesignResolutionSize>,
    Method<"getDesignResolutionSize", &GLView::getDesignResolutionSize>,
    Method<"getResolutionPolicy", &GLView::getResolutionPolicy>,
    Method<"getFrameSize", &GLView::getFrameSize>,
    Method<"getScaleX", &GLView::getScaleX>,
    Method<"getScaleY", &GLView::getScaleY>,
    Method<"getViewPortRect", &GLView::getViewPortRect>,
    Method<"getVisibleSize", &GLView::getVisibleSize>,
    Method<"getVisibleOrigin", &GLView::getVisibleOrigin>,
    Method<"getVisibleRect", &GLView::getVisibleRect>,
    Method<"getViewName", &GLView::getViewName>,
};

// The cast gives the null default of getValue its type, because nullptr alone is not a const char
// *. A null pointer can be a template argument as it is, while the string defaults in other tables
// need Literal.
constexpr Methods<Configuration> kConfiguration = {
    Static<"getInstance", &Configuration::getInstance>,
    Method<"getMaxTextureSize", &Configuration::getMaxTextureSize>,
    Method<"getMaxSamplesAllowed", &Configuration::getMaxSamplesAllowed>,
    Method<"supportsPVRTC", &Configuration::supportsPVRTC>,
    Method<"supportsETC", &Configuration::supportsETC>,
    Method<"supportsS3TC", &Configuration::supportsS3TC>,
    Method<"supportsR8", &Configuration::supportsR8>,
    Method<"supportsL8", &Configuration::supportsL8>,
    Method<"supportsNPOT", &Configuration::supportsNPOT>,
    Method<"supportsShareableVAO", &Configuration::supportsShareableVAO>,
    Method<"checkForGLExtension", &Configuration::checkForGLExtension>,
    Method<"getMaxSupportDirLightInShader", &Configuration::getMaxSupportDirLightInShader>,
    Method<"getMaxSupportPointLightInShader", &Configuration::getMaxSupportPointLightInShader>,
    Method<"getMaxSupportSpotLightInShader", &Configuration::getMaxSupportSpotLightInShader>,
    Method<"getValue", Defaults<&Configuration::getValue, static_cast<const char *>(nullptr)>>,
    Method<"setValue", &Configuration::setValue>,
    Method<"loadConfigFile", &Configuration::loadConfigFile>,
    Method<"getInfo", &Configuration::getInfo>,
};

} // namespace

void BindView() {
    BindClass<GLView, Ref>(kCore, "GLView", kView);
    BindClass<Configuration, Ref>(kCore, "Configuration", kConfiguration);
    // setDesignResolutionSize takes one of these values, and getResolutionPolicy returns one.
    BindEnum<ResolutionPolicy>();
}

} // namespace kivo::zidaruz
