#pragma once

#include <QImage>

class TLayoutManager;

/// The plan in 3-D, for lists of projects. With `arrange`, views that are too small to show it make way for a moment;
/// without it there may be no picture.
QImage PictureOfPlan(TLayoutManager& layout, bool arrange);
