#pragma once

#include <QString>

#include "VexelView/core/Coordinates.h"
#include "VexelView/scene/ViewTypes.h"

class xVarororAzerudiDocument;

/// A named bookmark of the views. The windows keep their own part of it under the same number.
struct TLayoutManagerState {
    int indexId = 0;
    int bookmarkType = 0;  ///< 1: saved by the user or with a measurement
    VolumePoint origin;    ///< of the view it was taken from
    double cprAngle = 0;   ///< the tilt of the cross-sections along a panoramic curve
    double turn = 0;       ///< theirs about the vertical
    QString stateId;       ///< its name
    TLayoutType layoutType = _NOT_DEFINED_TYPE;
    TDesktopView desktopType = _DEFAULT_DESK;

    void SetBookmarkType(int type) { bookmarkType = type; }
    int GetBookmarkType() const { return bookmarkType; }

    void SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const;
    /// Numbers that are missing stay as they are.
    void LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix);
};
