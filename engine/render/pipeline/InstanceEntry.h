#pragma once

#include "engine/render/pipeline/IRenderContext.h"

namespace kivo::render {

// The data of one instance for the vertex shader, with InstanceLayout::LightMapped.
struct InstanceEntry {
    float lightMapScale[4];     // 1 or the encoding, then x, y, z
    float lightMapTransform[4]; // width, height, left, top
    float columns[3][4];        // of the world matrix

    static InstanceEntry Of(const InstanceRecord &record) {
        const auto &m = record.world.m;
        const math3d::Rect &rect = record.lightMapRect;
        return {{1, record.lightMapScale.x, record.lightMapScale.y, record.lightMapScale.z},
                {rect.right - rect.left, rect.bottom - rect.top, rect.left, rect.top},
                {{m[0][0], m[1][0], m[2][0], m[3][0]},
                 {m[0][1], m[1][1], m[2][1], m[3][1]},
                 {m[0][2], m[1][2], m[2][2], m[3][2]}}};
    }
    InstanceRecord ToRecord() const {
        const auto &c = columns;
        const auto &[width, height, left, top] = lightMapTransform;
        return {.world = {{{c[0][0], c[1][0], c[2][0], 0},
                           {c[0][1], c[1][1], c[2][1], 0},
                           {c[0][2], c[1][2], c[2][2], 0},
                           {c[0][3], c[1][3], c[2][3], 1}}},
                .lightMapRect = {left, top, left + width, top + height},
                .lightMapScale = {lightMapScale[1], lightMapScale[2], lightMapScale[3]}};
    }
};
static_assert(sizeof(InstanceEntry) == 80);

} // namespace kivo::render
