#include <sys/resource.h>

#include <QFileInfo>
#include <QPlainTextEdit>
#include <QTabWidget>
#include <QTimer>
#include <csignal>

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/report/ImplantReport.h"
#include "VexelView/report/ImplantReportDialog.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/tests/openwindow.h"

namespace {

TItem3DCollection& Items(TMainForm& form) {
    return static_cast<TItem3DCollection&>(*form.Item3DCollection);
}

void PlaceImplant(TMainForm& form, const phantom::GapTruth& gap) {
    TImplantInfo info;
    info.name = std::to_string(gap.fdi);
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
    for (std::size_t i = 0; i < canal.centre.size(); i += std::max<std::size_t>(1, canal.centre.size() / 10))
        points.push_back(form.Volume()->Convertmm_3D({{canal.centre[i][0], canal.centre[i][1], canal.centre[i][2]}}));
    nerve->SetPoints(points);
    nerve->SetDiameter(2 * canal.radius);
    nerve->EndDraw();
}

/// The shortest way from the implant's tip to the wall of a canal.
double ToCanal(const phantom::GapTruth& gap, double length, const phantom::CanalTruth& canal) {
    double nearest = HUGE_VAL;
    for (const phantom::Point& point : canal.centre) {
        double square = 0;
        for (int i = 0; i < 3; ++i) square += std::pow(gap.crest[i] - gap.axis[i] * length - point[i], 2);
        nearest = std::min(nearest, std::sqrt(square) - canal.radius);
    }
    return nearest;
}

}  // namespace

TEST(ImplantReport, TellsThePlan) {
    const Program program;
    RegisterImplantReport();
    OpenWindow window({1366, 768}, {400, 400, 320}, 0.3);
    AddCurve(*window);
    const phantom::Truth truth = phantom::Head().Truth();
    for (const auto* const canal : {&truth.leftCanal, &truth.rightCanal}) DrawCanal(*window, *canal);
    for (const phantom::GapTruth& gap : truth.gaps)
        if (gap.fdi == 46 || gap.fdi == 36 || gap.fdi == 24) PlaceImplant(*window, gap);

    TPinInfo pin;
    pin.name = "Pin 1", pin.diameter = 1.5, pin.length = 14;
    const phantom::Point chin = truth.lowerArch[truth.lowerArch.size() / 2];
    Items(*window).AddPin(pin)->InitVtkHandle(
        window->Volume()->Convertmm_3D({{chin[0] + 4, chin[1] - 4, chin[2] - 18}}), {{0, -1, 0}}, {});
    Items(*window).CurrentItem()->EndDraw();

    EXPECT_FALSE(ReadPlan(*window, [](int percent) { return percent < 60; }));
    auto plan = ReadPlan(*window, [](int) { return true; });
    ASSERT_TRUE(plan);
    ASSERT_EQ(plan->implants.size(), 3u);
    EXPECT_EQ(plan->implants[0].number + plan->implants[0].otherNumber, "24US 12");
    EXPECT_FALSE(plan->implants[0].nerveDistance);
    EXPECT_EQ(plan->implants[1].number + plan->implants[1].otherNumber, "36US 19");
    EXPECT_EQ(plan->implants[2].number + plan->implants[2].otherNumber, "46US 30");
    EXPECT_LT(plan->views.Places[2].x(), plan->views.Places[1].x());  // the patient's right is on the left
    for (const TImplantReportImplantData& implant : plan->implants) {
        if (implant.number == "24") continue;
        const auto gap = std::find_if(truth.gaps.begin(), truth.gaps.end(),
                                      [&](const auto& each) { return each.fdi == implant.number.toInt(); });
        const auto& canal = implant.number == "36" ? truth.leftCanal : truth.rightCanal;
        EXPECT_NEAR(implant.nerveDistance.value_or(-1), ToCanal(*gap, 10, canal), 0.5);
        // The phantom's cortex has 1550 HU, the spongy bone below about 450.
        EXPECT_GT(*std::max_element(implant.outside.Profile.begin(), implant.outside.Profile.begin() + 5), 1100);
        EXPECT_NEAR(implant.outside.Profile[17], 450, 200);
    }

    QTimer opened;
    QObject::connect(&opened, &QTimer::timeout, [&] {
        auto* const dialog = qobject_cast<ImplantReportDialog*>(QApplication::activeModalWidget());
        if (!dialog) return;
        opened.stop();
        kit::Save(*dialog, "report-general");
        dialog->findChild<QTabWidget*>()->setCurrentIndex(1);
        kit::Settle();
        kit::Save(*dialog, "report-planning");
        dialog->findChild<QTabWidget*>()->setCurrentIndex(2);
        dialog->findChild<QPlainTextEdit*>("implantDetailsText")->setPlainText("Two-stage healing");
        EXPECT_EQ(ImplantsOf(*window)[0]->GetNote(), "Two-stage healing");
        kit::Settle();
        kit::Save(*dialog, "report-details");
        const TImplantReportAdvanced report(std::move(*plan), dialog->Answers());
        EXPECT_EQ(report.PageCount(), 7);
        EXPECT_TRUE(report.SavePdf("screens/implant-report.pdf"));
        EXPECT_FALSE(report.SavePdf("/nowhere/implant-report.pdf"));
        dialog->reject();
    });
    kit::Save(*window, "report-window");
    opened.start(200);
    kit::Click(*window->MainTabWidget->getTabButton(TabWidgetTab::Reports), {30, 20});
}

TEST(ImplantReport, KeepsItsLayout) {
    const QString longText =
        "Extraordinarily long description of a prosthetic component with a "
        "NameWithoutAnySpaceThatGoesOnAndOnAndOnUntilTheColumnEnds, revision 12";
    ReportPlan plan;
    for (int i = 0; i < 30; ++i) {
        TImplantReportImplantData implant;
        implant.number = QString::number(i + 1);
        implant.manufacturer = implant.model = implant.size = implant.sellingCode = implant.abutmentModel =
            implant.abutmentName = implant.sleeve = implant.note = longText;
        implant.collisionStatus = i;
        plan.implants.push_back(implant);
    }
    ReportAnswers answers;
    answers.patientName = answers.description = answers.projectName = answers.drugTherapy = answers.implantType =
        longText;
    answers.notes = QString(longText + "\n").repeated(20);
    const TImplantReportAdvanced report(std::move(plan), std::move(answers));
    EXPECT_EQ(report.PageCount(), 1 + 3 + 30);
    const QString path = "screens/implant-report-long.pdf";
    ASSERT_TRUE(report.SavePdf(path));

    // A disk that fills up with the very last bytes must not pass for a report.
    const qint64 size = QFileInfo(path).size();
    rlimit old{};
    getrlimit(RLIMIT_FSIZE, &old);
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    const rlimit small{rlim_t(size - 200), old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const Status saved = report.SavePdf(path);
    setrlimit(RLIMIT_FSIZE, &old);
    std::signal(SIGXFSZ, handler);
    EXPECT_FALSE(saved);
    EXPECT_EQ(QFileInfo(path).size(), size);
}
