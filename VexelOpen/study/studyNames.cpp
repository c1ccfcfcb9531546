/*
 * Makes short names for folders and files out of free text such as patient names and uids, and
 * checks ids that are to name a folder. Dots become "_" before other characters are dropped, or
 * they would vanish too.
 */
#include "VexelOpen/study/studyNames.h"

#include <QRegularExpression>

QString replaceDotsSpacesAndChop(QString text, int most) {
    static const QRegularExpression others("[^A-Za-z0-9_-]");
    return text.replace('.', '_').remove(others).right(most);
}

QString setupStudyId(const QString& patientName, const QString& uid) {
    return (replaceDotsSpacesAndChop(patientName, 40) + "_" + replaceDotsSpacesAndChop(uid, 10)).left(50);
}

// At most 3 + 1 + 10 + 1 + 22 = 37 characters.
QString setupSeriesId(const QString& modality, const QString& description, const QString& uid) {
    return replaceDotsSpacesAndChop(modality, 3) + "_" + replaceDotsSpacesAndChop(description, 10) + "_" +
           replaceDotsSpacesAndChop(uid, 22);
}

// Cutting from the left keeps the extension: "scan-01.stl" becomes "scan_01_stl", and the fourth
// character from the end is then turned back into a dot.
QString chopFileName(QString name) {
    name = name.replace('.', '_').replace('-', '_').right(32);
    if (name.size() > 4 && name[name.size() - 4] == '_') name[name.size() - 4] = '.';
    return name;
}

QString chopName(QString name) {
    name = name.remove(' ').replace('.', '_').left(32);
    return name.isEmpty() ? "Unknown" : name;
}

bool isFolderName(const QString& id) {
    return !id.isEmpty() && id != "." && id != ".." && !id.contains('/') && !id.contains('\\');
}
