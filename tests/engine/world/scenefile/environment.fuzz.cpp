#include "engine/world/scene/EnvBlend.h"
#include "tests/engine/world/scenefile/FuzzStage.h"

using namespace kivo;

std::vector<std::string> FuzzSeeds() {
    return {R"(<Env BackGroundColor="5" FogMode="4"><BakeInfoTex sky_light_color="1,1,1,1"/><Cameras DefaultMinZ="2"/>
        <UserProperty><P type="1" key="a" value="1,2"/><P type="4" key="b" value="7"/></UserProperty>
        <AmbientLight Color="1,2,3,4"><PBR Reflect="a.png" ReflectRot="1,0,0" SHR="1,2,3,4,5,6,7,8,9,0,1,2,3,4,5,6"/>
        </AmbientLight><Fog Mode="5" End="9" fog_info_ex="1,2,3,4"/><CharacterLight CustomAttr="true"/>
        <Background TextureFile="a.png"/><WeatherIntensity RainIntensity="1"/><PostProcess config="input.xml"/>
        <Lights><L Name="sun" Direction="0,1,0"><Diffuse><K Color="1,0,0,1"/></Diffuse></L></Lights></Env>)"};
}

void FuzzOne(std::span<const uint8_t> input) {
    const tests::FuzzStage stage(input);
    utils::XmlDoc element;
    if (!element.LoadFromMemory(stage.bytes)) return;
    stage.rig.folder.Write("input.xml", stage.bytes);
    stage.scene.BlendEnv(element, {.duration = 0.01f});
    stage.scene.LoadEnv(element, "input", true);
    stage.scene.Update(0);
}
