/*
 * Builds the planner's patient and study texts by taking, for each value, the first source that
 * isn't blank. The listed patient comes first, then the request where it has a say, then the image
 * header. The chosen values go into three texts: KEY=value lines, a summary and a series note,
 * with the exposure text shared by the last and the first.
 */
#include "VexelOpen/study/PlannerTexts.h"

#include <QCoreApplication>
#include <QDate>

#include "VexelOpen/study/ImageDicomData.h"
#include "VexelOpen/study/LoadRequest.h"
#include "VexelOpen/study/studyNames.h"
#include "foundation/study/TStudy.h"

namespace {

/// The first that isn't empty.
QString First(std::initializer_list<QString> texts) {
    for (const QString& text : texts)
        if (!text.trimmed().isEmpty()) return text;
    return {};
}

/// How the images were taken, for the note beside them.
QString Exposure(const ImageDicomData& header) {
    QString text;
    if (header.kV > 0) text += QString("%1kV ").arg(header.kV, 2, 'f', 0);
    if (!header.tubeCurrent.isEmpty()) text += header.tubeCurrent + "mA ";
    bool isNumber = false;
    const double milliseconds = header.exposureTime.toDouble(&isNumber);
    // A time of "500" gives "0.50s"; empty or other non-numeric text leaves the time out.
    if (isNumber) text += QString("%1s").arg(milliseconds / 1000, 2, 'f', 2);
    // Zero is a stated value here and is shown, unlike a kV of zero above.
    if (header.dap >= 0)
        text += "\n" + QCoreApplication::translate("TLoader", "DAP") +
                QString(" =%1dGy.cm x cm").arg(header.dap, 2, 'f', 0);
    return text;
}

QString SeriesDate(const ImageDicomData& header) {
    // "20240305" becomes "2024/3/5"; text in another form gives no date.
    const QDate date = QDate::fromString(header.seriesDateText, "yyyyMMdd");
    return date.isValid() ? date.toString("yyyy/M/d") : QString();
}

}  // namespace

bool IsDoubleScan(const QString& description) {
    // The match is case-sensitive and may sit anywhere in the description.
    return description.contains("Anatomy DICOM") || description.contains("Upper jaw") ||
           description.contains("Lower jaw");
}

PlannerTexts PlannerTexts::Of(const LoadRequest& request, const TStudy* listed, const QString& listedSeries,
                              const ImageDicomData& header) {
    // A start from the command line sets the listed patient aside, even when one is given.
    const TStudy study = listed && !request.isCommandLine ? *listed : TStudy();
    const QString unknown = QCoreApplication::translate("TDllLoader", "Unknown");
    const QString id = First({study.patient_id_num, header.patientId});
    // The patient's id stands in for a missing name before "Unknown" does.
    const QString name = First({study.patient_name, request.extra.patientName.value_or(QString()), header.patientName,
                                header.patientId, unknown});
    const QString birth = First({study.patient_dob, header.patientBirthDate});
    const QString uid = First({study.study_instance_UID, header.studyInstanceUid});
    const QString doctor = First({study.doctorName, study.study_ref_phy_name, header.referringPhysician});
    const QString series = First({listedSeries, header.seriesDescription});
    const QString exposure = Exposure(header);
    const QString date = SeriesDate(header);

    PlannerTexts texts;
    const std::pair<const char*, QString> lines[] = {
        {"PATIENT_NAME", name},
        {"PATIENT_ID", id},
        // The planner names the study of an autosave by it.
        {"PATIENT_STUDY_ID", First({study.study_instance_UID, setupStudyId(name, header.studyInstanceUid)})},
        {"PATIENT_DOB", birth},
        {"PATIENT_REF", doctor},
        {"PATIENT_INST", header.institutionName},
        {"PATIENT_STUDY_DESCR", header.studyDescription},
        {"PATIENT_STUDY_DATE", date},
        {"PATIENT_SERIES_DESCR", series + (exposure.isEmpty() ? "" : " ") + exposure},
        {"MODALITY", "Image Modality:" + header.modality},
        {"PATIENT_STUDY_UID", uid},
        {"IS_COMMAND_LINE", request.isCommandLine ? "1" : "0"},
    };
    QStringList dicom;
    // A line break in a value would begin a key of its own.
    for (const auto& [key, value] : lines) dicom << QString(key) + "=" + QString(value).replace('\n', ' ');
    texts.dicom = dicom.join('\n');
    const QString shortId = id.size() < 21 ? id : id.mid(1, 17) + "...";
    // Empty values keep their line, so the doctor stays fourth.
    texts.summary = QStringList({name, shortId, birth, doctor}).join('\n');
    // For a double scan the part's name replaces study, date and exposure.
    texts.series = IsDoubleScan(series) ? series : QStringList({header.studyDescription, date, exposure}).join('\n');
    return texts;
}
