/*
 * Writes one bookmark's state to the project document and reads it back, with both directions
 * using the same keys under the caller's prefix.
 */
#include "VexelView/window/layout/TLayoutManagerState.h"

#include "VexelView/document/xVarororAzerudiDocument.h"

void TLayoutManagerState::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    document.SetData(prefix + "INDEXID", indexId);
    document.SetData(prefix + "STATEID", stateId);
    // Layout and view are stored as enumerator numbers, so renumbering either enum would change
    // what saved projects mean.
    document.SetData(prefix + "LAYOUT_TYPE", int(layoutType));
    document.SetData(prefix + "DESKTOP_TYPE", int(desktopType));
    document.SetData(prefix + "BOOK_TYPE", bookmarkType);
    document.SetVector(prefix + "ORIGIN", origin.v, 3);
    document.SetData(prefix + "CPR_ANGLE", cprAngle);
    document.SetData(prefix + "VIEW_UP_ANGLE", turn);
}

void TLayoutManagerState::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    // Read into plain integers first, so a number is checked before it reaches the fields.
    int layout = layoutType, desktop = desktopType;
    document.GetData(prefix + "INDEXID", indexId);
    document.GetData(prefix + "STATEID", stateId);
    document.GetData(prefix + "BOOK_TYPE", bookmarkType);
    document.GetData(prefix + "CPR_ANGLE", cprAngle);
    document.GetData(prefix + "VIEW_UP_ANGLE", turn);
    document.GetVector(prefix + "ORIGIN", origin.v, 3);
    document.GetData(prefix + "LAYOUT_TYPE", layout);
    document.GetData(prefix + "DESKTOP_TYPE", desktop);
    // A damaged file can't bring up a layout that doesn't exist.
    if (!GetStringFromLayoutType(TLayoutType(layout)).isEmpty()) layoutType = TLayoutType(layout);
    // Each number is checked by itself: with an unknown view and a known layout, the layout is
    // taken and desktopType keeps its value.
    if (!GetStringFromDesktopView(TDesktopView(desktop)).isEmpty()) desktopType = TDesktopView(desktop);
}
