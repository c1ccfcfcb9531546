/*
 * Tests the implant report from the plan to the saved PDF, on a generated head whose teeth gaps,
 * canals and arch are known. The helpers place implants and nerves at those known places, so that
 * the tests can compare the report with the truth. One test goes through the dialog as a user
 * would, one compares sides and directions with the views on the screen, and one feeds overlong
 * texts straight into the documents and then lets saving fail near the end of the file.
 */
#include <sys/resource.h>

#include <QFileInfo>
#include <QPlainTextEdit>
#include <QTabWidget>
#include <QTimer>
#include <csignal>

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/report/ImplantReport.h"
#include "VexelView/report/ImplantReportDialog.h"
#include "VexelView/report/PlanCamera.h"
#include "VexelView/report/PlanPictures.h"
#include "VexelView/report/TImplantReportAdvanced.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/ViewLetters.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/tests/openwindow.h"

namespace {

TItem3DCollection& Items(TMainForm& form) {
    return static_cast<TItem3DCollection&>(*form.Item3DCollection);
}

// Places an implant of fixed size in a gap, along the gap's axis. The millimetres of the truth
// have to pass through the volume's conversion first.
void PlaceImplant(TMainForm& form, const phantom::GapTruth& gap) {
    TImplantInfo info;
    info.name = std::to_string(gap.fdi);
    // The tooth number serves as the identifier too, so one gap should be filled once per window.
    info.guid = info.name;
    info.manufacturerName = "Sample Implants", info.modelName = "Tapered", info.sellingCode = "TI-4110";
    info.diameter = 4.1, info.length = 10, info.color = 0x6fc3df;
    TImplant* const implant = Items(form).AddImplant(info);
    implant->SetToothPosition(QString::number(gap.fdi));
    implant->CreateImplantAt3DPoint(form.Volume()->Convertmm_3D({{gap.crest[0], gap.crest[1], gap.crest[2]}}),
                                    VolumeVector::From(gap.axis.data()));
    implant->EndDraw();
}

void DrawCanal(TMainForm& form, const phantom::CanalTruth& canal) {
    TNerve* const nerve = Items(form).AddNerve();
    std::vector<VolumePoint> points;
    // Thins the line to about ten points: 95 points give a step of 9 and 11 points. Below ten
    // points the division gives 0, and without the lower bound of 1 the loop would not advance.
    for (std::size_t i = 0; i < canal.centre.size(); i += std::max<std::size_t>(1, canal.centre.size() / 10))
        points.push_back(form.Volume()->Convertmm_3D({{canal.centre[i][0], canal.centre[i][1], canal.centre[i][2]}}));
    nerve->SetPoints(points);
    nerve->SetDiameter(2 * canal.radius);
    nerve->EndDraw();
}

/// What one key of the report document says.
std::string Told(const xVarororAzerudiDocument& document, const char* key) {
    std::string text;
    document.GetData(key, text);
    return text;
}

}  // namespace

TEST(ImplantReport, TellsThePlan) {
    const Program program;
    RegisterImplantReport();
    OpenWindow window({1366, 768}, {266, 266, 213}, 0.45);
    AddCurve(*window);
    const phantom::Truth truth = phantom::Head().Truth();
    for (const auto* const canal : {&truth.leftCanal, &truth.rightCanal}) DrawCanal(*window, *canal);
    // In FDI numbers 46 is lower right, 36 lower left and 24 upper left, so both jaws and both
    // sides occur.
    for (const phantom::GapTruth& gap : truth.gaps)
        if (gap.fdi == 46 || gap.fdi == 36 || gap.fdi == 24) PlaceImplant(*window, gap);
    TSleeveInfo sleeve;
    sleeve.name = "Sample__Guided 5.0", sleeve.distanceFromImplant = 3;
    sleeve.dExternal = 5, sleeve.dInternal = 4, sleeve.lSleeve = 5, sleeve.lLip = 1, sleeve.dHexagon = 6.5f;
    ImplantsOf(*window)[0]->SetSleeveParameters(sleeve);

    TPinInfo pin;
    pin.name = "Pin 1", pin.diameter = 1.5, pin.length = 14;
    const phantom::Point chin = truth.lowerArch[truth.lowerArch.size() / 2];
    Items(*window).AddPin(pin)->InitVtkHandle(
        window->Volume()->Convertmm_3D({{chin[0] + 4, chin[1] - 4, chin[2] - 18}}), {{0, -1, 0}}, {});
    // Finishes the pin through the collection, which has to have it as the current item at this
    // point.
    Items(*window).CurrentItem()->EndDraw();

    // Progress that answers false breaks the work off, here from 60 percent on, and no document
    // may come of it. The next call shows that the same window can still give a report afterwards.
    EXPECT_FALSE(CreateImplantReport(*window, {}, [](int percent) { return percent < 60; }));
    const auto plan = CreateImplantReport(*window, {"Bones"}, [](int) { return true; });
    // Stops the test here, as all that follows reads from the document.
    ASSERT_TRUE(plan);
    double right[3], left[3], upper[3];
    ASSERT_EQ(plan->GetVector("IMPLANT_2::PLANNING_SCHEME::IMPLANT_POSITION", right, 3), 0);
    ASSERT_EQ(plan->GetVector("IMPLANT_1::PLANNING_SCHEME::IMPLANT_POSITION", left, 3), 0);
    ASSERT_EQ(plan->GetVector("IMPLANT_0::PLANNING_SCHEME::IMPLANT_POSITION", upper, 3), 0);
    EXPECT_LT(right[0], left[0]);  // as the surgeon sees the patient
    // Joined in one string, the numbers also prove the order: 24, 36, 46. The positions above rely
    // on it when they take entry 2 for the right side and entry 1 for the left.
    EXPECT_EQ(Told(*plan, "IMPLANT_0::NUMBER") + Told(*plan, "IMPLANT_1::NUMBER") + Told(*plan, "IMPLANT_2::NUMBER"),
              "243646");
    EXPECT_EQ(Told(*plan, "IMPLANT_1::SIZE"), "phi 4.10 x 10.00 mm");
    // The upper implant is the one in the other jaw; the lower one must not carry the tag,
    // whatever its value.
    EXPECT_TRUE(plan->TagExists("IMPLANT_0::PLANNING_SCHEME::OPPOSITE"));
    EXPECT_FALSE(plan->TagExists("IMPLANT_1::PLANNING_SCHEME::OPPOSITE"));

    QTimer opened;
    // The dialog is modal, so the click below doesn't return while it is open. The checks
    // therefore run from a timer inside the dialog's own event loop.
    QObject::connect(&opened, &QTimer::timeout, [&] {
        auto* const dialog = qobject_cast<ImplantReportDialog*>(QApplication::activeModalWidget());
        // Not open yet; the timer repeats and looks again.
        if (!dialog) return;
        // Stopped before anything below handles events, or this handler could be entered a second
        // time.
        opened.stop();
        kit::Save(*dialog, "report-general");
        dialog->findChild<QTabWidget*>()->setCurrentIndex(1);
        kit::Settle();
        kit::Save(*dialog, "report-planning");
        dialog->findChild<QTabWidget*>()->setCurrentIndex(2);
        dialog->findChild<QPlainTextEdit*>("implantDetailsText")->setPlainText("Two-stage healing");
        // The text reaches the implant while the dialog is still open, without any confirmation.
        EXPECT_EQ(ImplantsOf(*window)[0]->GetNote(), "Two-stage healing");
        kit::Settle();
        kit::Save(*dialog, "report-details");
        // The report keeps references to both documents, so this copy has to live as long as the
        // report.
        const xVarororAzerudiDocument settings = dialog->Settings();
        const TImplantReportAdvanced report(settings, *plan);
        EXPECT_EQ(report.Pages().size(), 2u + 4 + 1 + 3 + 1);  // two charts of implants, as text and as pictures
        EXPECT_TRUE(report.SavePdf("screens/implant-report.pdf"));
        EXPECT_FALSE(report.SavePdf("/nowhere/implant-report.pdf"));
        // Closes the dialog, and with it lets the click return.
        dialog->reject();
    });
    kit::Save(*window, "report-window");
    // Has to start before the click, which blocks.
    opened.start(200);
    QAbstractButton& tab = *window->MainTabWidget->getTabButton(TabWidgetTab::Reports);
    kit::Click(tab, {30, 20});
    // A timer still running would mean that no dialog was found and none of the checks above took
    // place.
    EXPECT_FALSE(opened.isActive());
    EXPECT_FALSE(tab.isChecked());  // or it couldn't be pressed again
}

/// A section on paper looks as it does on the screen, and what is called left is the patient's left.
TEST(ImplantReport, ShowsTheSidesThatItNames) {
    const Program program;
    OpenWindow window({1366, 768}, {160, 160, 130}, 0.75);
    AddCurve(*window);
    window->LayoutManager->SetDesktopView(_CPR_CROSS_AXIAL_VIEW);
    const phantom::Truth truth = phantom::Head().Truth();
    const TCPRCurve& curve = *FindCurrentCPR(*window->Item3DCollection);
    // The two gaps lie on opposite sides of the lower jaw, so a mix-up of left and right can't
    // pass for both.
    for (const phantom::GapTruth& gap : truth.gaps) {
        if (gap.fdi != 46 && gap.fdi != 36) continue;
        PlaceImplant(*window, gap);
        const TImplant& implant = *ImplantsOf(*window).back();
        auto* const cross = window->Control3DCollection->GetActiveWheelControl(nullptr);
        // Moves the section on the screen to this implant; before that its direction would belong
        // to another spot of the curve.
        cross->SetCenter(implant, nullptr);
        const xViewWidgetBase& view = *window->LayoutManager->FindImageWidget(TImageType::CrossSection);
        const ImplantPlanes planes = PlanesOf(implant, curve);
        // For vectors of length 1 this allows some 25 degrees. A mirrored section would come out
        // near -1.
        EXPECT_GT(views::Dot(planes.Across.Tangent, view.GetWidgetTangent()), 0.9) << gap.fdi;
        // The cheek lies away from the other side's teeth.
        EXPECT_EQ(ViewLetters(planes.Across, TImageType::CrossSection, *window), gap.fdi == 46 ? "  BL" : "  LB");
        EXPECT_EQ(planes.MesialLeft, gap.fdi == 36);
    }
    const phantom::Point& chin = truth.lowerArch[truth.lowerArch.size() / 2];
    const VolumePoint front = window->Volume()->Convertmm_3D({{chin[0], chin[1], chin[2]}});
    PlanCamera camera(*window);
    for (const int side : {1, -1}) {
        camera.Side(side);
        // Compares the chin with a point 20 further along y. The sign must change with the side,
        // and the margin of 5 pixels rules out a view in which both nearly coincide.
        const double ahead = camera.PixelOf(front).x() - camera.PixelOf(front + VolumeVector{{0, 20, 0}}).x();
        EXPECT_GT(side * ahead, 5) << "seen from his right a patient looks to the right";
    }
}

TEST(ImplantReport, KeepsItsLayout) {
    // One word is wider than a table column, so wrapping at spaces can't be enough and words have
    // to be broken.
    const QString longText =
        "Extraordinarily long description of a prosthetic component with a "
        "NameWithoutAnySpaceThatGoesOnAndOnAndOnUntilTheColumnEnds, revision 12";
    xVarororAzerudiDocument plan, settings;
    plan.SetData("IMPLANT_COUNT", 30);
    for (int i = 0; i < 30; ++i) {
        const QString prefix = QStringLiteral("IMPLANT_%1::").arg(i);
        plan.SetData(prefix + "NUMBER", QString::number(i + 1));
        // The numbers 0 to 29 go through many combinations of status bits, and so through cells
        // with few and with many lines.
        plan.SetData(prefix + "COLLISION_STATUS", i);
        for (const char* const key :
             {"MANUFACTURER", "MODEL", "SIZE", "IMPLANT_SELLING_CODE", "ABUTMENT_MODEL", "ABUTMENT_NAME", "SLEEVE"})
            plan.SetData(prefix + key, longText);
    }
    for (const char* const key : {"PatientName", "Description", "ProjectName", "DrugTherapy", "ImplantType"})
        settings.SetData(key, longText);
    settings.SetData("PlanningOverview", QString(longText + "\n").repeated(20));
    const TImplantReportAdvanced report(settings, plan);
    // The sum depends on how many rows and charts a page takes, so a change of row height or of
    // the lowest row can alter it.
    EXPECT_EQ(report.Pages().size(), 1u + 4 + 2 * 8 + 30);
    const QString path = "screens/implant-report-long.pdf";
    // The file written here is the one that must survive below.
    ASSERT_TRUE(report.SavePdf(path));

    // A disk that fills up with the very last bytes must not pass for a report.
    const qint64 size = QFileInfo(path).size();
    rlimit old{};
    getrlimit(RLIMIT_FSIZE, &old);
    // By default this signal ends the process. Ignored, it lets the write fail with an error that
    // SavePdf can report.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    // For a file of 50000 bytes, writing past 49800 fails. The hard limit stays as it was, since
    // an ordinary process couldn't raise it again.
    const rlimit small{rlim_t(size - 200), old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const Status saved = report.SavePdf(path);
    // The limit holds for the whole process, so it is lifted before the signal gets its old
    // handler back and before the checks write any output.
    setrlimit(RLIMIT_FSIZE, &old);
    std::signal(SIGXFSZ, handler);
    EXPECT_FALSE(saved);
    // The earlier report is still there in full length, not a shortened new one.
    EXPECT_EQ(QFileInfo(path).size(), size);
}
