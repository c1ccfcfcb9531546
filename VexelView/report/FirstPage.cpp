#include "VexelView/report/TImplantReportAdvanced.h"

void TImplantReportAdvanced::createFirstPage() {
    TImplantReportPage& page = addPageWithHeader();
    const double font = baseFontSize;
    const QRectF patient = findItemInXML(0, "3D"), exam = findItemInXML(0, "CPR"),
                 planning = findItemInXML(0, "SCREEN_CAPTURE");
    Title(page, {patient.x(), patient.y() - 15.5, patient.width() + 6, 7}, tr("Implant Report"));

    // Each line is an item of its own, so that a long value can't push the others away from their labels.
    const auto block = [&](const QRectF& place, const QString& heading,
                           const std::vector<std::pair<QString, QString>>& lines) {
        page.addItem(ReportItemText)
            .setPosition({place.x(), place.y() - 1, place.width(), 4})
            .setFontSize(3 * font)
            .setTextColor(fontColor)
            .setAlignment(Qt::AlignLeft)
            .setTextContent(heading);
        constexpr double label = 15.5;
        const double height = std::min(2.75, (place.height() - 4) / double(lines.size()));
        double top = place.y() + 3.5;
        for (const auto& [name, value] : lines) {
            page.addItem(ReportItemText)
                .setPosition({place.x(), top, label, height})
                .setFontSize(2.3 * font)
                .setTextColor(fontColor)
                .setAlignment(Qt::AlignLeft)
                .setTextContent(name);
            page.addItem(ReportItemText)
                .setPosition({place.x() + label, top, place.width() - label, height})
                .setFontSize(2.3 * font)
                .setAlignment(Qt::AlignLeft)
                .setTextContent(value);
            top += height;
        }
    };
    const auto yes = [&](const char* key) {
        int answer = 0;
        m_settings.GetData(key, answer);
        return answer ? tr("Yes") : tr("No");
    };
    block(patient, tr("Patient Information"),
          {{tr("Name: "), patientName},
           {tr("Date of birth: "), dateOfBirth},
           {tr("Clinician: "), Setting("DoctorName")},
           {tr("Drug therapies: "), Setting("DrugTherapy")},
           {tr("General health status: "), Setting("GeneralHealth")}});
    block(exam, tr("Exam Information"),
          {{tr("Exam Date: "), Setting("ExamDate")},
           {tr("Images: "), Setting("NumberOfImages")},
           {tr("Slice thickness: "), Setting("SliceThickness")},
           {tr("Description: "), Setting("Description")},
           {tr("Project name: "), projectName},
           {tr("Last modified: "), Setting("LastModified")}});
    block(planning, tr("Planning Information"),
          {{tr("Implants type: "), Setting("ImplantType")},
           {tr("Number of implants: "), Setting("NoOfImplants")},
           {tr("Immediate loading: "), immediateLoadingText},
           {tr("Type of guide: "), Setting("TypeOfGuide")},
           {tr("Type of fixation: "), Setting("TypeOfFixation")},
           {tr("Flapless surgery: "), yes("IsFlaplessSurgery")},
           {tr("Bone regeneration: "), boneRegenerationText},
           {tr("Add Sinus Graft/Lift: "), yes("IsSinusGraft")},
           {tr("Add Nasal Graft/Lift: "), yes("IsNasalGraft")}});

    const std::tuple<const char*, const char*, QString> views[] = {{"AXIAL", "FRONTAL", tr("Frontal view")},
                                                                   {"SCOUT", "OCCUSAL", tr("Occlusal view")},
                                                                   {"CORONAL", "LEFT", tr("Left view")},
                                                                   {"SAGITTAL", "RIGHT", tr("Right view")}};
    for (const auto& [slot, key, caption] : views) {
        const QRectF place = findItemInXML(0, slot).translated(0, 4);
        page.addItem(ReportItemText)
            .setPosition({place.x(), place.bottom() + 0.3, place.width(), 2.6})
            .setFontSize(1.85 * font)
            .setAlignment(Qt::AlignRight)
            .setTextContent(caption);
        page.addItem(ReportItemText)
            .setPosition(place)
            .setBackground(Qt::black)
            .setBorder(Qt::black)
            .setImageContent(Picture(key));
    }
}
