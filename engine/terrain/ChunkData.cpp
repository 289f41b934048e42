#include "engine/terrain/ChunkData.h"

namespace kivo::terrain {

int ChunkData::PickLayer(const HeightField::Spot &spot) const {
    const int texels = blend.side / ground->GetDimension();
    const auto toTexel = [&](int cell, float fraction) {
        return cell * texels + std::clamp(int(fraction * float(texels)), 0, texels - 1);
    };
    const int x = toTexel(spot.cell.column, spot.x), y = toTexel(spot.cell.row, spot.z);

    // From the top layer down: each layer shows through where those above it are transparent. If two are equally
    // visible, the lower one wins.
    int best = 0;
    float open = 1, most = 0;
    for (int layer = layerCount - 1; layer >= 0; --layer) {
        const float weight = layer == 0 ? 1 : blend.GetWeight(x, y, layer);
        if (weight * open >= most) best = layer, most = weight * open;
        open *= 1 - weight;
    }
    return best;
}

} // namespace kivo::terrain
