/*
 * Translates layout, desktop view and image types to names and back. The lists are indexed by the
 * enum's number, so their order must follow the enums; a number outside a list gives an empty
 * string.
 */
#include "VexelView/scene/ViewTypes.h"

#include <QStringList>

static const QStringList& Names() {
    static const QStringList names{"AXIAL",         "CORONAL", "SAGITTAL",    "3D",        "CPR",
                                   "CROSS_SECTION", "TANGENT", "STL_SURFACE", "PREVIEW_3D"};
    return names;
}

// Projects keep the numbers.
static_assert(_WIZARD_CAD_TESSALY_EVOLUTION_PLUGIN == 108 && _TANGENT_FULLSCREEN_VIEW == 28);

#define PLANNER_NAME(name) #name,

QString GetStringFromLayoutType(TLayoutType type) {
    static const QStringList names{PLANNER_LAYOUT_TYPES(PLANNER_NAME)};
    return names.value(type);
}

QString GetStringFromDesktopView(TDesktopView view) {
    static const QStringList names{PLANNER_DESKTOP_VIEWS(PLANNER_NAME)};
    return names.value(view);
}

QString GetStringFromImageType(TImageType type) {
    return Names().value(static_cast<int>(type));
}

TImageType GetImageTypeFromString(const QString& name, bool* known) {
    const int index = Names().indexOf(name);
    if (known) *known = index >= 0;
    // An unknown name gives -1, which becomes type 0, so callers need known to tell it from a real
    // match.
    return static_cast<TImageType>(qMax(index, 0));
}
