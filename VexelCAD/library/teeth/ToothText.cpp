/*
 * Chooses the numbering anew at each call: a custom setting of 0 or more outranks the main one,
 * and numbers that are no tooth stay unchanged.
 */
#include "VexelCAD/library/teeth/ToothText.h"

#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "foundation/settings/xIni.h"

QString ToothText(int tooth) {
    const int forced = ReadIntegerSetting("Custom", "E_FORCE_TOOTH_MAP", -1);
    const bool american = (forced >= 0 ? forced : ReadIntegerSetting("MainSettings", "UseUSToothMap", 0)) != 0;
    return QString::number(american && teeth::IsToothNumber(tooth) ? teeth::AmericanNumberOf(tooth) : tooth);
}
