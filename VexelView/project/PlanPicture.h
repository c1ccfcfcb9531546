#pragma once

#include <QImage>

class TLayoutManager;

/// The plan in 3-D, for lists of projects. Nothing moves on the screen for it.
QImage PictureOfPlan(TLayoutManager& layout);
