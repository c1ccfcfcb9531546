#include <QDir>
#include <QPainter>

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/report/ImplantReport.h"
#include "VexelView/report/ImplantReportDialog.h"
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

}  // namespace

TEST(ImplantReport, TellsThePlan) {
    const Program program;
    RegisterImplantReport();
    OpenWindow window({1366, 768}, {400, 400, 320}, 0.3);
    AddCurve(*window);
    const phantom::Truth truth = phantom::Head().Truth();
    for (const phantom::GapTruth& gap : truth.gaps)
        if (gap.fdi == 46 || gap.fdi == 36) PlaceImplant(*window, gap);
    for (const auto* const canal : {&truth.leftCanal, &truth.rightCanal}) DrawCanal(*window, *canal);

    ImplantReportDialog dialog(*window);
    kit::Show(dialog, dialog.sizeHint());
    kit::Save(dialog, "report-dialog");
    auto plan = ReadPlan(*window, [](int) { return true; });
    ASSERT_TRUE(plan);
    ASSERT_EQ(plan->implants.size(), 2u);
    EXPECT_EQ(plan->implants[0].number, "36");
    EXPECT_EQ(plan->implants[0].otherNumber, "US 19");
    EXPECT_EQ(plan->implants[1].otherNumber, "US 30");

    const TImplantReportAdvanced report(std::move(*plan), dialog.Answers());
    QDir().mkpath("screens");
    ASSERT_TRUE(report.SavePdf("screens/implant-report.pdf"));
    EXPECT_FALSE(report.SavePdf("/nowhere/implant-report.pdf"));
}
