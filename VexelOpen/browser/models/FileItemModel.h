#pragma once

#include <QUrl>
#include <vector>

#include "VexelOpen/browser/models/Property.h"
#include "cloud/records.h"

/// A picture, document or mesh that lies with a study.
struct PatientListFileInfo {
    QString filename;
    QString filepath;
    QUrl previewUrl;
    QString studyId;
    QString type;  ///< "stl", "document" or "image"
    // It lies on this computer, in the cloud, or in both places.
    bool isHere = true, isInCloud = false;
};

/// The same for QML. The database keeps one for each file and refreshes it.
class FileItemModel : public QObject {
    Q_OBJECT
    QV_PROPERTY(QString, filename, setFilename)
    QV_PROPERTY(QString, filepath, setFilepath)
    QV_PROPERTY(QString, studyId, setStudyId)
    QV_PROPERTY(QUrl, previewUrl, setPreviewUrl)
    QV_PROPERTY(QString, type, setType)
    QV_PROPERTY(bool, isHere, setIsHere)
    QV_PROPERTY(bool, isInCloud, setIsInCloud)

public:
    using QObject::QObject;
    void updateFromFileInfo(const PatientListFileInfo& file);
};

/// The files in the folder of one study: meshes, then documents, then pictures.
std::vector<PatientListFileInfo> getFilesForStudy(const QString& studyFolder, const QString& studyId);
/// Adds those that the cloud has. A series is left out where its images are on this computer.
void AddCloudFiles(const ssc::Project& study, const QString& studyFolder, std::vector<PatientListFileInfo>& files);
