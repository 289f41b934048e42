#pragma once

#include "uikit/base/KitSettings.h"

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::zidaruz {

// The section "zidaruz" of kivo.xml.
struct UiSettings {
    // What is absent keeps its default.
    static UiSettings Read(const utils::XmlDoc &config);
    // To the kit, whose render interface is installed.
    void Apply() const;

    int logLevel = 0;
    int vbSize = 65536;
    cocos2d::KitSettings kit;
};

} // namespace kivo::zidaruz
