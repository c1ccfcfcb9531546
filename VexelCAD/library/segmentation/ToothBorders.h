#pragma once

#include "VexelCAD/library/segmentation/ToothSeparation.h"

/// A line on the scan. It ends only at the scan's own border.
struct ToothBorder {
    std::vector<ml::vec3f> points;
    bool closed = true;  ///< the last point isn't the first again
};

/// For each point of the scan above 0 in the tooth and below outside it, so that 0 is a smooth line between the points.
/// Empty for labels of another scan.
std::vector<float> FindToothInside(xPolyData* scan, const ToothLabels& labels, int tooth);

/// The lines around a tooth, the longest first. None for labels of another scan.
std::vector<ToothBorder> FindToothBorders(xPolyData* scan, const ToothLabels& labels, int tooth);

/// All teeth as one, whose number is 1. Its border is that of the gingiva.
ToothLabels UniteTeeth(const ToothLabels& labels);

/// Leads the border of a tooth along a stroke that was drawn on the surface, from where it begins to where it ends.
/// What the tooth loses belongs to what lies beyond. A stroke of one point pulls the border there. Fails, and changes
/// nothing, when the tooth has no border, or when nothing would be left of it.
Status RedrawToothBorder(xPolyData* scan, ToothLabels& labels, int tooth, std::span<const ml::vec3f> stroke);
