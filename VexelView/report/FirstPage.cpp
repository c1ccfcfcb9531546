#include "VexelView/report/TImplantReportAdvanced.h"

using namespace page;

void TImplantReportAdvanced::Block(ReportCanvas& canvas, QPointF corner, const QString& heading,
                                   const std::vector<Row>& rows) const {
    constexpr double width = 85, line = 5.4;
    canvas.Text({corner.x(), corner.y(), width, 6}, heading, {11, true, Accent, Qt::AlignLeft | Qt::AlignVCenter});
    canvas.Line(corner + QPointF(0, 7), corner + QPointF(width, 7), Edge);
    double y = corner.y() + 8.5;
    for (const Row& row : rows) {
        const double height = row.Lines * line;
        canvas.Text({corner.x(), y, 33, line}, row.Label, {8.5, false, Quiet});
        canvas.Text({corner.x() + 34, y, width - 34, height - 0.6}, row.Value, {8.5, false, Ink});
        y += height;
    }
}

void TImplantReportAdvanced::createFirstPage() {
    m_pages.push_back([this](ReportCanvas& canvas) {
        const ReportAnswers& a = m_answers;
        canvas.Text({Left, Top, Width, 12}, tr("Implant Report"), {22, true, Ink, Qt::AlignLeft | Qt::AlignVCenter});
        Block(canvas, {Left, 42}, tr("Patient Information"),
              {{tr("Name: "), a.patientName},
               {tr("Date of birth: "), a.dateOfBirth},
               {tr("Clinician: "), a.doctorName},
               {tr("Drug therapies: "), a.drugTherapy, 3},
               {tr("General health status: "), a.generalHealth, 3}});
        Block(canvas, {Left + 92, 42}, tr("Exam Information"),
              {{tr("Exam Date: "), a.examDate},
               {tr("Images: "), QString::number(a.numberOfImages)},
               {tr("Slice thickness: "), a.sliceThickness},
               {tr("Description: "), a.description, 2},
               {tr("Project name: "), a.projectName, 2},
               {tr("Last modified: "), a.lastModified}});
        Block(canvas, {Left + 184, 42}, tr("Planning Information"),
              {{tr("Implants type: "), a.implantType},
               {tr("Number of implants: "), QString::number(m_plan.implants.size())},
               {tr("Immediate loading: "), a.immediateLoading},
               {tr("Type of guide: "), a.typeOfGuide},
               {tr("Type of fixation: "), a.typeOfFixation},
               {tr("Flapless surgery: "), a.flaplessSurgery},
               {tr("Bone regeneration: "), a.boneRegeneration},
               {tr("Add Sinus Graft/Lift: "), a.sinusGraft},
               {tr("Add Nasal Graft/Lift: "), a.nasalGraft}});

        const std::pair<QString, const QImage&> views[] = {{tr("Frontal view"), m_plan.views.Frontal},
                                                           {tr("Occlusal view"), m_plan.views.Occlusal},
                                                           {tr("Left view"), m_plan.views.Left},
                                                           {tr("Right view"), m_plan.views.Right}};
        const double width = (Width - 12) / 4;
        QRectF place(Left, 102, width, 85);
        for (const auto& [caption, image] : views) {
            canvas.Image(place, image);
            canvas.Text({place.x(), place.bottom() + 0.5, width, 5}, caption, {8.5, false, Quiet, Qt::AlignCenter});
            place.translate(width + 4, 0);
        }
    });
}
