#include "lanternplay/live/service/PlayerConfig.h"

#include "engine/common/NumberText.h"
#include "platform/Settings.h"

#include <tinyxml.h>

#include <algorithm>

namespace kivo::lanternplay {

void PlayerConfig::Load(const std::string &folder) {
    TiXmlDocument document;
    const TiXmlNode *talk =
        document.LoadFile((folder + "/ruvoplayer.xml").c_str()) ? document.FirstChild("talk") : nullptr;
    for (const auto &[name, value] : {std::pair("live_cgi_server", &live_cgi_server), {"querycgi", &querycgi}}) {
        const TiXmlElement *element = talk ? talk->FirstChildElement(name) : nullptr;
        if (element && element->GetText()) *value = element->GetText();
    }

    for (const auto &[name, value] : {std::pair("LinkServer", &linkServer),
                                      {"AccountSuffix", &accountSuffix},
                                      {"PullPrefix1", &pullPrefixes[0]},
                                      {"PullPrefix2", &pullPrefixes[1]}})
        *value = platform::ReadSetting(kPlayerSettings, name).value_or(*value);
    if (const auto offset = platform::ReadSetting(kPlayerSettings, "LinkKeyOffset"))
        linkKeyOffset = uint8_t(common::ReadClamped(*offset));
}

bool PlayerConfig::IsPullAddress(const std::string &url) const {
    return std::ranges::any_of(pullPrefixes,
                               [&](const std::string &prefix) { return !prefix.empty() && url.starts_with(prefix); });
}

} // namespace kivo::lanternplay
