/*
 * Reads projects at three depths of rising cost: the folder scan takes names and times, the mobile
 * step opens the summary, and the full step adds the implants, the picture and the project
 * document itself. Both load steps take a record by value and return it with more fields filled,
 * so a caller can run them on a copy while the original stays in use. The full step repeats what
 * the mobile step reads and therefore doesn't need it to have run. What can't be read leaves
 * fields as they came or sets a fallback.
 */
#include "VexelOpen/browser/models/ProjectLoader.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QUrl>
#include <filesystem>

#include "VexelOpen/browser/models/ProjectImplantInfo.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "cloud/transfers/ProjectContent.h"
#include "foundation/files/FileSwitch.h"
#include "foundation/paths/edition.h"
#include "foundation/projects/xProjectFileUtil.h"
#include "foundation/text/EncodingUtil.h"

namespace {

// The OBJECT_TYPE that ReadImplants keeps; objects with other numbers don't get into the list.
constexpr int implantObject = 8;

// The result is false when the summary can't be loaded, so test it before use.
Result<xVarororAzerudiDocument> Summary(const QString& projectDir, const QString& name) {
    return xVarororAzerudiDocument::LoadAuto(xProjectFileUtil::GetMobilePath(projectDir, name));
}

// An empty text counts as missing: the planner's step wins, then the reconstruction type, then the
// translated "New project". The reconstruction step goes into the long text only. With no planner
// step, type "Crown" and step "Design", the short text is "Crown" and the long one "Crown:
// Design".
void ReadStep(const xVarororAzerudiDocument& summary, Project& record) {
    QString step, type, typeStep;
    summary.GetData("PLANNER_PROJECT_STEP", step);
    summary.GetData("CAD_PROJECT_RECONSTRUCTION_TYPE", type);
    summary.GetData("CAD_PROJECT_RECONSTRUCTION_STEP", typeStep);
    record.latestProjectTypeShort = !step.isEmpty()   ? step
                                    : !type.isEmpty() ? type
                                                      : QCoreApplication::translate("QApplication", "New project");
    record.latestProjectType = record.latestProjectTypeShort;
    if (!typeStep.isEmpty()) record.latestProjectType += ": " + typeStep;
}

QVariantList ReadImplants(const xVarororAzerudiDocument& summary) {
    // Pairs each key with the member that takes its text, so another text needs one more row here.
    // Keys and members differ in wording: the tooth comes from IMPLANT::NAME, but the abutment's
    // size from ABUTMENT::NAME.
    static constexpr std::pair<const char*, QString ProjectImplantInfo::*> fields[] = {
        {"IMPLANT::NAME", &ProjectImplantInfo::tooth},
        {"IMPLANT::MANUFACTURER_NAME", &ProjectImplantInfo::implantManufacturer},
        {"IMPLANT::IMPLANT_ORIGINAL_NAME", &ProjectImplantInfo::implantSize},
        {"IMPLANT::MODEL_NAME", &ProjectImplantInfo::implantName},
        {"IMPLANT::IMPLANT_SELLING_CODE", &ProjectImplantInfo::implantSellingCode},
        {"ABUTMENT::MANUFACTURER_NAME", &ProjectImplantInfo::abutmentManufacturer},
        {"ABUTMENT::NAME", &ProjectImplantInfo::abutmentSize},
        {"ABUTMENT::MODEL_NAME", &ProjectImplantInfo::abutmentName},
        {"ABUTMENT::ABUTMENT_SELLING_CODE", &ProjectImplantInfo::abutmentSellingCode},
    };
    int count = 0;
    summary.GetData("COLLECTION_3D::OBJECTS_COUNT", count);
    QVariantList implants;
    for (int i = 0; i < count; ++i) {
        // For i = 2 the tooth is read from "COLLECTION_3D::OBJECT_2::IMPLANT::NAME".
        const std::string object = "COLLECTION_3D::OBJECT_" + std::to_string(i) + "::";
        // A count from a damaged file may be anything.
        int type = -1;
        // The first object without a readable type ends the walk: with three objects and a count
        // of a million it stops at i = 3.
        if (summary.GetData(object + "OBJECT_TYPE", type) != 0) break;
        if (type != implantObject) continue;
        ProjectImplantInfo implant;
        for (const auto& [key, field] : fields) {
            // Taken as raw bytes because the encoding is settled only by the decoding below. A new
            // string for each key keeps one field's text out of the next.
            std::string text;
            summary.GetData(object + key, text);
            implant.*field = EncodingUtil::DecodeUtf8OrLatin1(text);
        }
        implants << QVariant::fromValue(implant);
    }
    return implants;
}

}  // namespace

// Looks at the folder itself, not at folders below it. When a recovery has changed the files, the
// scan starts over, since the running iterator may not show them.
std::vector<Project> ProjectLoader::getProjectsFromDirectory(const QString& projectDir, const QString& studyId) {
    std::vector<Project> projects;
    // Thousands of folders are looked through at each start; QDir's filters would take most of that time.
    std::error_code none;
    // With the error code, a folder that is missing or can't be opened gives no entries instead of
    // an exception.
    for (const auto& entry : std::filesystem::directory_iterator(projectDir.toStdString(), none)) {
        const std::string& path = entry.path().native();
        // A first save that was interrupted has no other files yet.
        if (FileSwitch::IsCommitted(entry.path()) && FileSwitch::RecoverAll(projectDir.toStdString()))
            return getProjectsFromDirectory(projectDir, studyId);
        // Both forms of a project pass, so one name may come back twice; loadLocalProjectsForStudy
        // keeps the first.
        if (!path.ends_with(".pr") && !path.ends_with(".pr.json")) continue;
        const QFileInfo file(QString::fromStdString(path));
        if (!file.isFile()) continue;
        Project record;
        record.name = xProjectFileUtil::GetProjectName(file.filePath());
        record.studyId = studyId;
        // The closing slash is part of the value: loadStepFull appends file names to it directly
        // and cuts it off where it needs the bare folder.
        record.projectDir = projectDir + '/';
        record.fileName = file.fileName();
        record.lastModified = file.lastModified();
        record.isVersion6 = file.fileName().endsWith(".json");
        projects.push_back(std::move(record));
    }
    return projects;
}

// A project that isn't on this computer keeps the step text that came with the cloud's metadata.
Project ProjectLoader::loadStepMobile(Project record) {
    if (!record.isHere) return record;
    if (const auto summary = Summary(record.projectDir, record.name)) ReadStep(*summary, record);
    return record;
}

/// The picture in the project's summary.
static QString ImageUrl(const char* place, const Project& record, const QString& folder) {
    // The folder is given apart from the record because the picture of an update lies in the
    // preview folder, while the record points to the local copy.
    const QString mobile = xProjectFileUtil::GetMobilePath(folder, record.name);
    // The time makes QML read it again after the project was saved.
    const QFileInfo file(xProjectFileUtil::GetRealPathBasedOnSuffix(mobile).value_or(mobile));
    return QString("image://project/%1/%2/%3/%4")
        .arg(place, record.studyId, QString::fromLatin1(QUrl::toPercentEncoding(record.name)))
        .arg(file.lastModified().toMSecsSinceEpoch());
}

// Clears the loading mark first, so it also ends when nothing can be read. A project that is only
// in the cloud gets its picture and implants from the preview folder, which is its projectDir, and
// leaves before the document is opened.
Project ProjectLoader::loadStepFull(Project record) {
    record.isLoading = false;
    if (const auto summary = Summary(record.projectDir, record.name)) {
        ReadStep(*summary, record);
        record.implantList = ReadImplants(*summary);
        record.imageUrl = ImageUrl(record.isHere ? "local" : "cloud", record, record.projectDir);
    } else if (const QString picture = record.projectDir + record.name + ".png"; QFileInfo::exists(picture)) {
        // Only without a readable summary does a .png named after the project serve as its
        // picture; the implant list then stays as it came.
        record.imageUrl = QUrl::fromLocalFile(picture).toString();
    }
    if (!record.isHere) return record;
    const auto document =
        xVarororAzerudiDocument::LoadAuto(xProjectFileUtil::GetPrPath(record.projectDir, record.name));
    if (document) document->GetData("VERSION_COMPANY", record.createdWithVersion);
    if (record.createdWithVersion.isEmpty()) record.createdWithVersion = GetVersionInfoCompanyString();
    // The record may come from an earlier full read and still carry that read's address.
    record.updateImageUrl.clear();
    if (!record.cloud) return record;
    // The cloud's file and the known versions are set together, so the check above also covers
    // this pointer. Chopping turns ".../Projects/" into ".../Projects".
    record.change = record.versions->Compare(record.studyId, *record.cloud,
                                             ContentOfProject(record.projectDir.chopped(1), record.name));
    // With There or Both, and a summary in the preview folder, the row gets a second picture, that
    // of the cloud's version.
    const bool isChanged =
        record.change == KnownVersions::Change::There || record.change == KnownVersions::Change::Both;
    if (isChanged && xProjectFileUtil::MobileExists(PreviewFolder(record.studyId), record.name))
        record.updateImageUrl = ImageUrl("cloud", record, PreviewFolder(record.studyId));
    return record;
}

// Looks into the summary alone, not at the .png that loadStepFull falls back to.
QImage ProjectLoader::getProjectPreviewImage(const QString& projectDir, const QString& name) {
    QImage image;
    if (const auto summary = Summary(projectDir, name)) summary->GetImage("PROJECT_SCREENSHOT", &image);
    return image;
}
