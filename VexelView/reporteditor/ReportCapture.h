#pragma once

#include <functional>
#include <vector>

#include "VexelView/reporteditor/pages/TImageList.h"
#include "VexelView/scene/ViewTypes.h"

class TCPRCurve;
class TMainForm;
class xViewWidgetBase;
struct PanoramaCut;

/// Pictures of the plan for reports.
namespace capture {

/// What a view shows, with the plan's outlines. Of a slice all of it is there, and the view's middle is in the middle.
/// Nothing when the view has no picture.
std::optional<TListItem> View(const TMainForm& form, xViewWidgetBase& view);
/// The radiograph through the whole volume.
TListItem Scout(const TMainForm& form, TImageType type);
TListItem Panorama(const TMainForm& form, const TCPRCurve& curve, const PanoramaCut& cut);
/// The slice on which the curve was drawn.
TListItem CurveSlice(const TMainForm& form, const TCPRCurve& curve);

/// Called after each section.
using Progress = std::function<void()>;
/// Sections across the curve, in mm along it.
std::vector<TListItem> Sections(const TMainForm& form, const TCPRCurve& curve, double start, double end, double step,
                                double size, const Progress& progress);
/// Slices beside each other through a view: `range` is the part of the volume that they cover, around the view's own.
std::vector<TListItem> Slices(const TMainForm& form, const xViewWidgetBase& view, double step, double range,
                              const Progress& progress);
/// How many they are.
int SliceCount(const TMainForm& form, const xViewWidgetBase& view, double step, double range);
/// How far one of them lies before the view's own, in mm.
double OffsetOf(int slice, int count, double step);

/// Draws the plan's outlines as they are now over a picture of the CT. False: it has to be taken again by hand.
bool TakeAnew(const TMainForm& form, TListItem& item);

}  // namespace capture
