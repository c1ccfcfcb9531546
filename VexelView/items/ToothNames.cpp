/*
 * Lists, recognises and translates tooth names by their position in a row of sixteen per jaw,
 * which both numberings share. The setting is read again on each call that does not name a
 * numbering.
 */
#include "VexelView/items/ToothNames.h"

#include "foundation/settings/xIni.h"

int UseUSToothMap(int fallback) {
    const int forced = ReadIntegerSetting("Custom", "E_FORCE_TOOTH_MAP", -1);
    return forced >= 0 ? forced : ReadIntegerSetting("MainSettings", "UseUSToothMap", fallback);
}

/// Position 0 to 15 from the patient's right to the left.
static int FdiAt(bool upper, int position) {
    // Upper position 0 gives 18, position 7 gives 11 and position 8 gives 21; lower position 15
    // gives 38.
    const bool right = position < 8;
    const int quadrant = upper ? (right ? 1 : 2) : (right ? 4 : 3);
    return quadrant * 10 + (right ? 8 - position : position - 7);
}

static QStringList Names(bool upper, bool american = UseUSToothMap(0) != 0) {
    QStringList names;
    for (int i = 0; i < 16; ++i) names << QString::number(!american ? FdiAt(upper, i) : upper ? i + 1 : 32 - i);
    return names;
}

QStringList TTeethUtil::getMaxillaTeethNames() {
    return Names(true);
}
QStringList TTeethUtil::getMandibleTeethNames() {
    return Names(false);
}

int TTeethUtil::ToFdi(const QString& name) {
    for (const bool upper : {true, false}) {
        const int at = Names(upper).indexOf(name);
        if (at >= 0) return FdiAt(upper, at);
    }
    return 0;
}

QString TTeethUtil::Converted(const QString& name, bool toUS) {
    for (const bool upper : {true, false}) {
        // The name is sought in the numbering opposite to the wanted one: lower "36" is at
        // position 13, which is 32 - 13 = "19" in the American one.
        const int at = Names(upper, !toUS).indexOf(name);
        if (at >= 0) return Names(upper, toUS)[at];
    }
    return name;
}
