// Computes one corner of a particle, as ParticlePoly does on the CPU.
BEGIN_INPUTS
    INPUT(float3, position, POSITION) // of the unit quad
    INPUT(float2, texcoord0, TEXCOORD0)
    INPUT(float4, texcoord4, TEXCOORD4) // position; time at which the sprite sheet begins, in milliseconds
    INPUT(float4, texcoord5, TEXCOORD5) // half the width and height; elapsed fraction of the life; age
    INPUT(float4, texcoord6, TEXCOORD6) // initial angle; rotation speed
    INPUT(float4, texcoord7, TEXCOORD7) // index of the particle system
END_INPUTS

#include "sfx.inc"

uniform float4 color_key[32];
uniform float4 wh_key[32];
uniform float scale_control_ration_wh;
uniform float4 spr_key[64];
uniform float4 spr_info;
uniform float4 InstUpDir[20];
uniform float4 InstRightDir[20];
uniform float4 InstWorldMat[60];
uniform float4 InstColor_g[20];
uniform float script_alpha;

float4 MixColours(float4 ofSystem, float4 ofParticle)
{
#if COLOR_CONTROL_MODE == COLOR_CONTROL_WHOLE_TIME
    return ofSystem;
#elif COLOR_CONTROL_MODE == COLOR_CONTROL_MULTIPLY_WHOLE_PARTICLE
    return ofSystem * ofParticle;
#elif COLOR_CONTROL_MODE == COLOR_CONTROL_INTRP_WHOLE_PARTICLE
    return 0.5 * (ofSystem + ofParticle);
#else
    return ofParticle;
#endif
}

float4 GetFrame(float phase, float lifeFraction, float age)
{
    float frames = spr_info.x;
    if (frames < 0.5)
        return float4(0.0, 0.0, 1.0, 1.0);
#if SPR_MODE == SPR_MODE_NONE
    float frame = spr_info.y > 0.0 ? frames : 0.0;
#else
#if SPR_MODE == SPR_MODE_PARTICLE_LIFE
    float time = phase + lifeFraction * frames * spr_info.y;
#else
    float time = phase + age * 1000.0 * spr_info.z;
#endif
    float played = spr_info.y > 0.0 ? floor(max(time, 0.0) / spr_info.y + 0.00001) : 0.0;
    float frame = played - frames * floor((played + 0.5) / frames);
#endif
    return spr_key[int(clamp(frame, 0.0, frames - 1.0))];
}

void Shade()
{
    int system = int(IN(texcoord7).x + 0.5);
    float4 up = InstUpDir[system], right = InstRightDir[system];
    float4 toX = InstWorldMat[3 * system], toY = InstWorldMat[3 * system + 1], toZ = InstWorldMat[3 * system + 2];
    float lifeFraction = IN(texcoord5).z, age = IN(texcoord5).w;

    float inTables = saturate(lifeFraction) * 31.0;
    int key = int(min(inTables, 30.0));
    float4 colour = MixColours(InstColor_g[system], lerp(color_key[key], color_key[key + 1], inTables - float(key)));
    float2 size = lerp(wh_key[key].xy, wh_key[key + 1].xy, inTables - float(key));
    size.y *= scale_control_ration_wh > 0.0 ? size.x : 1.0;
    size *= lifeFraction > 1.0 ? float2(0.0, 0.0) : IN(texcoord5).xy; // dead particles have no size

    // Mirrored particles rotate in the opposite direction.
    float angle = IN(texcoord6).x + age * IN(texcoord6).y;
    angle *= size.x * size.y * dot(toX.xyz, cross(toY.xyz, toZ.xyz)) < 0.0 ? -1.0 : 1.0;
    float sine = sin(angle), cosine = cos(angle);
    float2 corner = IN(position).xy * size * float2(up.w, right.w);

    float4 place = float4(IN(texcoord4).xyz, 1.0);
    float3 center = float3(dot(place, toX), dot(place, toY), dot(place, toZ));
    float3 offset = (right.xyz * cosine + up.xyz * sine) * corner.x + (up.xyz * cosine - right.xyz * sine) * corner.y;
    float4 frame = GetFrame(IN(texcoord4).w, lifeFraction, age);
    PlaceSfxVertex(center + offset, float4(colour.rgb, colour.a * saturate(script_alpha)),
                   lerp(frame.xy, frame.zw, IN(texcoord0)));
}
