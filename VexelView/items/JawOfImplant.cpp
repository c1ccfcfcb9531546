/*
 * Reads the tooth from the position, else from the name: FDI 26 means upper jaw, 36 lower.
 */
#include "VexelView/items/JawOfImplant.h"

#include "VexelView/items/TImplant.h"
#include "VexelView/items/ToothNames.h"

bool StandsInUpperJaw(const TImplant& implant) {
    int tooth = TTeethUtil::ToFdi(implant.GetToothPosition());
    if (tooth == 0) tooth = TTeethUtil::ToFdi(implant.GetName());
    return tooth == 0 ? implant.Pose().Axis.v[2] < 0 : tooth < 30;
}
