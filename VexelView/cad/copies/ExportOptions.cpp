#include "VexelView/cad/copies/ExportOptions.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/reconstructions/bars/BarDesign.h"
#include "VexelCAD/reconstructions/copies/CopyDesign.h"
#include "VexelView/cad/crowns/ExportCrowns.h"
#include "VexelView/cad/workflows/OrderButton.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"

bool IsCopy(const xReconstruction& workflow) {
    return workflow.GetTable().kind == &DesignKind::Of<CopyDesign>();
}

namespace {

/// What goes over the bar stands in for the last step of one.
bool IsOverBarOfCopy(const xReconstruction& workflow) {
    return IsCopy(workflow) && workflow.Panel() == "OverdentureFinish";
}

MeshPtr FindBars(const xReconstruction& workflow) {
    std::vector<xPolyData*> bars;
    const auto designs = workflow.Take();
    for (const auto& design : designs)
        if (xPolyData* const bar = design->Mesh(BarRoles::Bar)) bars.push_back(bar);
    if (bars.empty()) return nullptr;
    MeshPtr all(MakePolyData());
    xMeshLibrary::MergePolys(bars, all.get(), true, false);
    return all;
}

QWidget* MakePanel(xReconstruction& copy, TMainForm& form, QWidget* parent) {
    xReconstruction& workflow = copy.GetCurrent();
    auto* const panel = new QWidget(parent);
    auto* const column = new QVBoxLayout(panel);
    column->setContentsMargins(0, 0, 0, 0);
    QObject::connect(
        page::Button(column, "btnExportOverdenture", QObject::tr("Export Overdenture")), &QToolButton::clicked, panel,
        [&workflow, &form] { ExportCrowns(dynamic_cast<CrownReconstruction&>(workflow), form); }, Qt::QueuedConnection);
    AddOrderButton(
        column, QObject::tr("Send Bar to ZazAdaz"), QObject::tr("Bar"), workflow,
        [&workflow] {
            const MeshPtr bars = FindBars(workflow);
            return bars ? std::vector{ExportPart::Stl({}, bars)} : std::vector<ExportPart>();
        },
        form);
    AddOrderButton(column, QObject::tr("Send Bar && Overdenture to ZazAdaz"), copy.GetName(), form);
    column->addStretch();
    return panel;
}

}  // namespace

void OfferExportOptions() {
    WorkflowPanels::OfferAside({"btnExportOptions", QObject::tr("Export Options"), IsOverBarOfCopy, MakePanel});
}
