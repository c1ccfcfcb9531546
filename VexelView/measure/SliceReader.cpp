/*
 * Finds a scene point's slice pixel; on a panorama 400 high, z 0 is row 399.
 */
#include "VexelView/measure/SliceReader.h"

QPointF SliceReader::Pixel(const VolumePoint& scene) const {
    if (m_view.GetImageType() == TImageType::CPR) return {scene.v[0], (m_slice ? m_slice->Height : 0) - 1 - scene.v[2]};
    QPointF pixel;
    m_view.Convert3D_2D(scene, pixel.rx(), pixel.ry());
    return pixel;
}
