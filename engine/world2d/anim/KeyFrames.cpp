/*
 * Checks, reads, and writes the two kinds of key frames, one XML element for each key.
 * KeyAnimation2D calls Read on a new key and then IsFinite, and takes only finite keys into its
 * list.
 */
#include "engine/world2d/anim/KeyFrames.h"

#include "engine/math3d/TextForms.h"
#include "engine/world2d/XmlFiles.h"

#include <algorithm>
#include <cmath>

namespace kivo::world2d {

using utils::XmlDoc;

bool TrackKeyFrame::IsFinite() const {
    // One infinite or NaN value would spread through blending into the node, and a NaN time would
    // break the sorting. A number added to the transform must be added to the list below too.
    const auto &[p, r, s, shear] = transform;
    const float numbers[] = {time, p.x, p.y, p.z, r.x, r.y, r.z, r.w, s.x, s.y, s.z, shear};
    return std::ranges::all_of(numbers, [](float number) { return std::isfinite(number); });
}

void TrackKeyFrame::Read(const XmlDoc &element) {
    // The fallbacks come from a copy, so they do not depend on the fields that are being
    // overwritten.
    const Transform2D before = transform;
    element->GetAttributeFloat("", "Time", time, time);
    element.GetVector3("", "Position", transform.position, before.position);
    element.GetQuaternion("", "Rotation", transform.rotation, before.rotation);
    element.GetVector3("", "Scale", transform.scale, before.scale);
    element->GetAttributeFloat("", "Shear", transform.shear, before.shear);
}

void TrackKeyFrame::Write(const XmlDoc &element) const {
    element->SetAttributeFloat("", "Time", time);
    element->SetAttributeString("", "Position", math3d::Vector3ToString(transform.position));
    element->SetAttributeString("", "Rotation", math3d::QuaternionToString(transform.rotation));
    element->SetAttributeString("", "Scale", math3d::Vector3ToString(transform.scale));
}

// The color is made of whole numbers, so the time is the only value to check.
bool ColorKeyFrame::IsFinite() const { return std::isfinite(time); }

void ColorKeyFrame::Read(const XmlDoc &element) {
    element->GetAttributeFloat("", "Time", time, time);
    element.GetColor32("", "Color", color, color);
}

void ColorKeyFrame::Write(const XmlDoc &element) const {
    element->SetAttributeFloat("", "Time", time);
    SetColorAttribute(element, "Color", color);
}

} // namespace kivo::world2d
