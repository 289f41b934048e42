/*
 * Builds the enum of parameter semantics from one list of words and ids, and adds the array sizes
 * and the test that depend on how the ids are laid out. Ids 1 to 17 belong to the material and ids
 * from 19 up to the engine, so a comparison of numbers tells where a value comes from. A new entry
 * therefore has to go into the right range, and the list has to stay in ascending order.
 */
#pragma once

#include <cstdint>

namespace kivo::render {

// The semantics of an effect's parameters, which follow the colon: `matrix4 wvp : WorldViewProjection;`.
// X(word, id), in ascending order.
// clang-format off
#define KIVO_SHADER_SEMANTICS(X)                                                                                       \
    /* From the material. */                                                                                           \
    X(DiffuseMap, 1) X(SpecularMap, 2) X(TransmissionMap, 3) X(NormalMap, 4)                                           \
    X(LightMap, 5) X(LightMapA, 6) X(LightMapB, 7) X(LightMapTransform, 8) X(LightMapScale, 9)                         \
    X(AlphaMtl, 10) X(DiffuseMtl, 11) X(SpecularMtl, 12) X(EmissiveMtl, 13) X(TransmissionInfo, 14)                    \
    X(AlphaRef, 15) X(TFactor, 16) X(MaterialSeed, 17)                                                                 \
    /* From the engine: transforms and camera, */                                                                      \
    X(World, 19) X(View, 20) X(Projection, 21) X(WorldView, 22) X(ViewProjection, 23) X(WorldViewProjection, 24)       \
    X(InverseWorld, 25) X(InverseView, 26) X(InverseWorldView, 27) X(InverseViewProjection, 28) X(ReflectWVP, 29)      \
    X(CameraInfo, 30) X(ZBufferParams, 31) X(CameraPosition, 32) X(ViewportTrans, 33)                                  \
    /* lights and shadows, */                                                                                          \
    X(LightPosition, 34) X(LightDirection, 35) X(LightNum, 36) X(ShadowLightAttr, 37) X(DirLightAttr, 38)              \
    X(PointLightAttrs, 39) X(GLBufferSize, 40) X(DepthBuffer, 41) X(DepthMap, 42) X(ShadowMap, 43) X(ShadowInfo, 44)   \
    X(LightViewProj, 45) X(InvLightView, 46) X(ShadowBlendAll, 47)                                                     \
    /* scene and frame, */                                                                                             \
    X(SceneIllumMap, 48) X(SceneIllumMapParam, 49) X(SceneReflectMap, 50) X(SceneReflectHeight, 51)                    \
    X(WeatherIntensity, 52) X(PlanetPos, 53) X(DirectRGB, 54) X(WaterOffset, 55) X(ReflectTex, 56)                     \
    X(ScreenSize, 57) X(RTSize, 58) X(FrameTime, 59) X(DeltaFrameTime, 60) X(CurrentRenderTarget, 61)                  \
    X(LightmapTintColor, 62) X(LightmapTintFactor, 63) X(CharacterLightFactor, 64) X(MainlightLightmap, 65)            \
    X(EnvSHRed, 66) X(EnvSHGreen, 67) X(EnvSHBlue, 68) X(ReflectRot, 69) X(EnvExposure, 70) X(EnvReflect, 71)          \
    X(Ambient, 72) X(SkyColor, 73) X(FogEnable, 74) X(FogColor, 75) X(DistantFog, 76) X(FogInfo, 77) X(FogInfoEX, 78)  \
    X(FogTexture, 79) X(RNMWeigh, 80) X(StaticEnv, 81) X(TexVFogColor, 82) X(TexVFogFront, 83) X(TexVFogBack, 84)      \
    X(LightMapWeight, 85) X(ShadowColor, 86)                                                                           \
    /* and the rest. */                                                                                                \
    X(TexTransform0, 87) X(SkinBones, 88) X(SHAttribute, 89) X(PerScnInfo, 90) X(FogMode, 91)                          \
    X(ViewOrigin, 92) X(OriginViewProjection, 93) X(HeightFogDensity, 95)                                              \
    X(DynamicGi, 96) X(ScreenOpaqueMap, 97) X(VideoTexture, 98) X(VideoTextureInfo, 99)
// clang-format on

enum class ShaderSemantic : int32_t {
    // The semantic of a ParamKey that was made from a name, so no entry of the list may use 0.
    None = 0,
// Turns each pair into an enumerator: X(World, 19) becomes World = 19. The list can be expanded
// elsewhere with another macro.
#define KIVO_ENUMERATOR(word, id) word = id,
    // End takes the value after the last entry: 100, because VideoTextureInfo is 99. If the last
    // entry did not have the highest id, End would be too small, and with it kSemanticCount and
    // the range of IsEngineSemantic.
    KIVO_SHADER_SEMANTICS(KIVO_ENUMERATOR) End
#undef KIVO_ENUMERATOR
};

// Sizes of arrays that have the id as their index, including None.
inline constexpr uint32_t kMaterialSemanticCount = 18;
// 100 slots, for the ids 0 to 99. The list has no entry for 18 and 94, so their slots belong to no
// semantic.
inline constexpr uint32_t kSemanticCount = uint32_t(ShaderSemantic::End);

// The engine sets such a parameter when it draws. Materials have no value for it.
constexpr bool IsEngineSemantic(ShaderSemantic semantic) {
    // False for None and for material ids such as MaterialSeed, 17. A material semantic with an id
    // above World's would wrongly count as the engine's.
    return semantic >= ShaderSemantic::World && semantic < ShaderSemantic::End;
}

} // namespace kivo::render
