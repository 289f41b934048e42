// Loads, plays, and queries the text files that describe textures: sprites and texture groups.
#include "engine/render/resource/TextureGroupMgr.h"
#include "engine/rm/KVResource.h"
#include "tests/engine/render/resource/TextureFixture.h"
#include "tests/support/Fuzz.h"
#include "tests/support/device/RecordingDevice.h"

using namespace kivo;
using namespace kivo::render;

std::vector<std::string> FuzzSeeds() {
    return {"1 512 256\n3\n400\na.png 0 0 64 64\na.png\t64 0 128 64\nb.png\n",
            "<x><TextureGroup><Textures><t Name='a' Filename='a.png' Size='64,64'/></Textures>"
            "<Clips><c Name='b' TexName='a' Pos='0,32' Size='32,32'/></Clips></TextureGroup></x>"};
}

static void Ask(ITexture &texture) {
    LockedPixels pixels;
    if (texture.Lock(pixels, true)) texture.Unlock();
    texture.GetSize();
    texture.HitTest(0.5f, 0.5f);
    TextureFrame frame;
    for (float time : {0.0f, 100.0f, 1e9f}) {
        texture.GetFrameAtTime(time, frame);
        texture.GetNextFrameAtTime(time, frame);
        texture.SetCurTime(time);
        TextureMgr::Instance().UpdateFrame();
        texture.GetCurrentFrame(frame);
    }
}

void FuzzOne(std::span<const uint8_t> input) {
    static tests::RecordingDevice device;
    static TextureFiles files;
    device.recording = false;
    files.log.Clear();
    TextureMgr &mgr = TextureMgr::Instance();
    for (const char *name : {"s.spr", "g.txg"})
        files.folder.Write(name, {reinterpret_cast<const char *>(input.data()), input.size()});
    Ask(*mgr.CreateTexture("s.spr", {.width = 32, .height = 32}));
    if (TextureGroup *group = TextureGroupMgr::Instance().LoadTextureGroup("g.txg")) {
        for (int32_t i = 0; i < group->GetClipCount(); ++i) Ask(*group->GetClipAt(i));
        group->Release();
    }
    mgr.ReleaseUnused();
}
