/*
 * Derives the names under which an image is filed by hashing header fields. The three names form a
 * chain: the study goes into the name of the series, and the series into that of the file.
 */
#include "VexelOpen/study/import/ImageIds.h"

#include <QCryptographicHash>
#include <QFile>
#include <QFileInfo>
#include <QStringList>
#include <QUuid>

#include "VexelOpen/study/ImageDicomData.h"

namespace {

// A version 5 UUID is a hash of namespace and text. The line breaks keep "1", "23" apart from
// "12", "3". With another namespace all names would change, and images already filed would no
// longer be recognised.
QString Id(const QStringList& parts) {
    static const QUuid space("{14550FAE-9BEA-432F-ABDD-05322E0AAEC8}");
    return QUuid::createUuidV5(space, parts.join('\n')).toString(QUuid::Id128);
}

/// For an image without an identifier of its own.
QString ContentOf(const QString& path) {
    // Hashes the whole file and not its path, so copies in different folders get the same result.
    QCryptographicHash hash(QCryptographicHash::Sha1);
    QFile file(path);
    if (file.open(QIODevice::ReadOnly)) hash.addData(&file);
    return hash.result().toHex();
}

}  // namespace

ImageIds ImageIds::Of(const ImageDicomData& header, const QString& path, const QString& targetStudy,
                      const QString& scanType) {
    ImageIds ids;
    ids.study = targetStudy;
    if (ids.study.isEmpty()) {
        // Badly anonymised studies share their identifier; two patients must never become one.
        const QString dicomId =
            header.studyInstanceUid.isEmpty() ? QFileInfo(path).absolutePath() : header.studyInstanceUid;
        ids.study = Id({dicomId, header.patientId, header.patientName.toLower(), header.patientBirthDate});
    }
    QStringList series = {ids.study, scanType, header.seriesInstanceUid};
    // Without an identifier these fields have to keep the series of a study apart.
    if (header.seriesInstanceUid.isEmpty())
        series << header.seriesNumber << header.modality << header.seriesDescription;
    ids.series = Id(series);

    const QString dicomId = header.sopInstanceUid.isEmpty() ? ContentOf(path) : header.sopInstanceUid;
    // Number and position are added so that images that share an identifier still get files of
    // their own.
    QStringList image = {ids.series, dicomId, header.instanceNumber};
    for (const double coordinate : header.origin) image << QString::number(coordinate);
    ids.fileName = Id(image) + ".dcm";
    return ids;
}
