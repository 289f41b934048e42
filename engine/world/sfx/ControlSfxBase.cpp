#include "engine/world/sfx/ControlSfxBase.h"

#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/sfx/data/SfxBaseData.h"

namespace kivo::world {

utils::XmlDoc ControlSfxBase::WriteDebugInfo(const utils::XmlDoc &parent) const {
    utils::XmlDoc element = parent.AddChild("ControlSfx");
    element->SetAttributeString({}, "name", GetRecord().name.View());
    element->SetAttributeInt({}, "state", int(state_));
    return element;
}

} // namespace kivo::world
