#include "VexelView/scene/ViewTypes.h"

#include <QStringList>

static const QStringList& Names() {
    static const QStringList names{"AXIAL",         "CORONAL", "SAGITTAL",    "3D",        "CPR",
                                   "CROSS_SECTION", "TANGENT", "STL_SURFACE", "PREVIEW_3D"};
    return names;
}

QString GetStringFromImageType(TImageType type) {
    return Names().value(static_cast<int>(type));
}

TImageType GetImageTypeFromString(const QString& name, bool* known) {
    const int index = Names().indexOf(name);
    if (known) *known = index >= 0;
    return static_cast<TImageType>(qMax(index, 0));
}
