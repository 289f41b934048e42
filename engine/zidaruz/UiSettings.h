#pragma once

#include "uikit/base/KitSettings.h"

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::zidaruz {

// The section "zidaruz" of kivo.xml.
struct UiSettings {
    // Missing attributes keep their default values.
    static UiSettings Read(const utils::XmlDoc &config);
    // Passes the settings to the kit. Call after the kit's render interface has been installed.
    void Apply() const;

    int logLevel = 0;
    int vbSize = 65536;
    cocos2d::KitSettings kit;
};

} // namespace kivo::zidaruz
