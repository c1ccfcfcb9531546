/*
 * Derives ids and names from the arguments alone, so equal input gives equal output.
 */
#include "foundation/cloud/OrderIds.h"

#include <QUuid>

QString OrderIds::CaseOf(const QString& project, const QString& patient) {
    constexpr int most = 32;
    // A patient of 10 characters takes 13 with the separator, which leaves 19 for the project.
    const int left = most - (patient + " / ").size();
    if (left >= 0) return project.left(left);
    return project.isEmpty() ? QString("_") : project.left(1);
}

/// The portal has always read the bytes one by one.
QString OrderIds::OfProject(const QString& study, const QString& project) {
    return QString::fromLatin1(study.toUtf8() + project.toUtf8());
}

QString OrderIds::Hash(const QString& id) {
    // Another namespace here would change every hash.
    static const QUuid portal("{5C31D9B7-64E0-4F19-9D53-07A6E4C2B819}");
    return QUuid::createUuidV5(portal, id).toString(QUuid::WithoutBraces);
}
