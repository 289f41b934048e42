#pragma once

// The functions of the files in this folder, which have the same names. The function for a class comes after that for
// its base.
// clang-format off
#define KIVO_UI_BINDINGS(X) \
    X(BindValues)           \
    X(BindRef)              \
    X(BindNode)             \
    X(BindScenes)           \
    X(BindActions)          \
    X(BindEvents)           \
    X(BindView)             \
    X(BindFileUtils)        \
    X(BindDirector)         \
    X(BindTextures)         \
    X(BindShaders)          \
    X(BindSprites)          \
    X(BindLabels)           \
    X(BindShapes) \
    X(BindClipping) \
    X(BindRenderTexture) \
    X(BindParticles) \
    X(BindPanels) \
    X(BindWidgets) \
    X(BindTextWidgets) \
    X(BindScrollViews) \
    X(BindRichText) \
    X(BindLayoutLoader) \
    /* end of the list */
// clang-format on

namespace kivo::zidaruz {

#define KIVO_DECLARE(function) void function();
KIVO_UI_BINDINGS(KIVO_DECLARE)
#undef KIVO_DECLARE

inline void BindAll() {
#define KIVO_CALL(function) function();
    KIVO_UI_BINDINGS(KIVO_CALL)
#undef KIVO_CALL
}

} // namespace kivo::zidaruz
