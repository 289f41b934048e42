#include "engine/scriptmodules/Game3dModule.h"

#include "engine/script/Module.h"
#include "engine/scriptmodules/AddedWindow.h"
#include "engine/scriptmodules/ResourceValues.h"
#include "engine/scriptmodules/game3d/Functions.h"

namespace kivo::python {

namespace {

constexpr game3d::FunctionTable (*kTables[])() = {
    game3d::FrameFunctions,   game3d::TimerFunctions,  game3d::ResourceFunctions,
    game3d::ProcessFunctions, game3d::WindowFunctions, game3d::InputFunctions,
    game3d::GestureFunctions, game3d::DialogFunctions, game3d::PlatformFunctions,
};

constexpr Constant kConstants[] = {
    {"ASYNC_NONE", 0},
    {"ASYNC_LOW", 1},
    {"ASYNC_MID", 2},
    {"ASYNC_HIGH", 3},

    {"WINDOW_TYPE_FULLSCREEN", 0},
    {"WINDOW_TYPE_NORMAL", 1},

    {"PLATFORM_UNKNOWN", 0},
    {"PLATFORM_WIN32", 1},
    {"PLATFORM_MAC", 2},
    {"PLATFORM_IOS", 3},
    {"PLATFORM_ANDROID", 4},

    {"DEVICE_D3D9", 0},
    {"DEVICE_GLES", 1},
    {"DEVICE_GL", 2},
    {"DEVICE_METAL", 3},

    {"AVK_BACK", 4}, // keys of hand-held devices
    {"AVK_MENU", 82},

    {"GT_Sweep", 0},
    {"GT_Taps", 3},

    {"VKB_DEFAULT", 0},
    {"VKB_ASCII", 1},
    {"VKB_NUM_PUNC", 2},
    {"VKB_URL", 3},
    {"VKB_NUM_PAD", 4},
    {"VKB_PHONE_PAD", 5},
    {"VKB_EMAIL_ADDRESS", 6},
    {"VKB_DECIMAL_PAD", 7},

    {"ENCODING_ASCII", 0},
    {"ENCODING_ANSI", 1},
    {"ENCODING_UTF8", 2},
    {"ENCODING_UTF16", 3},
    {"ENCODING_UTF32", 4},
    {"ENCODING_UCS2", 5},
    {"ENCODING_UCS4", 6},
    {"ENCODING_GB2312", 7},
    {"ENCODING_GBK", 8},
    {"ENCODING_CP936", 9},

    {"MBT_OK", 0},
    {"MBT_OKCANCEL", 1},
    {"MBT_ABORTRETRYIGNORE", 2},
    {"MBT_YESNOCANCEL", 3},
    {"MBT_YESNO", 4},
    {"MBT_RETRYCANCEL", 5},

    {"VM_FULLSCREEN", 0},
    {"VM_CUSTUM_SIZE", 1}, // misspelled in the API

    {"SM_SHOW_ALL", 1},
    {"SM_NO_SCALE", 0},
    {"SM_EXACT_FIT", 2},
    {"SM_NO_BORDER", 3},

    {"CM_NO_CTRL", 0},
    {"CM_ALL_CTRL", 1},
    {"CM_ONLY_SKIP", 2},

    {"NETWORK_UNAVAILABLE", -1},
    {"NETWORK_WWAN", 0},
    {"NETWORK_WIFI", 1},

    {"PICK_OK", 0},
    {"PICK_FAIL", 1},
    {"PICK_CANCEL", 2},
    {"PICK_RESCALE_FAIL", 3},
    {"PICK_SAVE_FAIL", 4},

    {"STATE_UNLOAD", 0},
    {"STATE_LOADING", 1},
    {"STATE_LOADED", 2},
    {"STATE_FAILED", 3},
};

} // namespace

void CreateGame3dModule() {
    PyObject *module = CreateModule({.name = "game3d", .doc = "Module game3d.", .constants = kConstants});
    AddAddedWindowType(module);
    AddResourceTypes(module);
    for (auto table : kTables) CreateModule({.name = "game3d", .functions = table()});
    game3d::ReadDocumentSuffix();
}

} // namespace kivo::python
