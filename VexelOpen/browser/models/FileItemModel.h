#pragma once

#include <QUrl>
#include <vector>

#include "VexelOpen/browser/models/Property.h"

/// A picture, document or mesh that lies with a study.
struct PatientListFileInfo {
    QString filename;
    QString filepath;
    QUrl previewUrl;
    QString studyId;
    QString type;  ///< "stl", "document" or "image"
};

/// The same for QML. The database keeps one for each file and refreshes it.
class FileItemModel : public QObject {
    Q_OBJECT
    QV_PROPERTY(QString, filename, setFilename)
    QV_PROPERTY(QString, filepath, setFilepath)
    QV_PROPERTY(QString, studyId, setStudyId)
    QV_PROPERTY(QUrl, previewUrl, setPreviewUrl)
    QV_PROPERTY(QString, type, setType)

public:
    using QObject::QObject;
    void updateFromFileInfo(const PatientListFileInfo& file);
};

/// The files in the folder of one study: meshes, then documents, then pictures.
std::vector<PatientListFileInfo> getFilesForStudy(const QString& studyFolder, const QString& studyId);
