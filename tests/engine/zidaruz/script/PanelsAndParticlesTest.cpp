#include "tests/engine/zidaruz/script/KitScriptTest.h"
#include "tests/support/TempFolder.h"

namespace kivo::zidaruz {
namespace {

using PanelsAndParticles = KitScriptTest;

TEST_F(PanelsAndParticles, HiddenDisabledOrClippedWidgetsGetNoTouches) {
    Run(R"(
import ccui
panel, button = ccui.Layout.create(), ccui.Widget.create()
scene.addChild(panel); panel.addChild(button)
panel.setContentSize(cc.Size(20, 20)); button.setContentSize(cc.Size(100, 100))
button.setTouchEnabled(True)
button.addTouchEventListener(lambda widget, kind: seen.append(kind))
assert kit.click(30, 470) and seen == [0, 1, 2], seen
assert not kit.click(60, 470)
for setter, blocking in [(panel.setVisible, False), (panel.setEnabled, False), (panel.setClippingEnabled, True)]:
    setter(blocking)
    assert not kit.click(30, 470)
    setter(not blocking)
del seen[:]
button.addTouchEventListener(lambda widget, kind: (seen.append(kind), widget.setPositionX(500)))
assert kit.click(30, 470) and seen == [0, 1, 3], seen
)");
}

TEST_F(PanelsAndParticles, ParticleFilesSetTheEmissionRate) {
    tests::TempFolder folder;
    for (const std::string count : {"100", "99999999"}) {
        std::string list;
        for (auto [key, value] : {std::pair("maxParticles", count),
                                  {"duration", "-1"},
                                  {"particleLifespan", "2"},
                                  {"angle", "90"},
                                  {"speed", "10"},
                                  {"blendFuncSource", "770"},
                                  {"blendFuncDestination", "1"}})
            list += "<key>" + std::string(key) + "</key><real>" + value + "</real>";
        folder.Write(count + ".plist", "<plist><dict>" + list + "</dict></plist>");
    }
    Run(R"(
assert cc.ParticleSystemQuad.create('99999999.plist') is None
system = cc.ParticleSystemQuad.create('100.plist')
scene.addChild(system)
assert (system.getAngle(), system.getSpeedVar(), system.isBlendAdditive()) == (90, 0, True)
for i in range(10): kit.tick(0.1)
assert system.getParticleCount() == 50, system.getParticleCount()
system.stopSystem()
kit.tick(1.51)
assert system.getParticleCount() == 25, system.getParticleCount()
system.setAutoRemoveOnFinish(True)
kit.tick(1)
assert scene.getChildrenCount() == 0
)");
}

} // namespace
} // namespace kivo::zidaruz
