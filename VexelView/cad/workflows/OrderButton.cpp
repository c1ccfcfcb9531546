#include "VexelView/cad/workflows/OrderButton.h"

#include <QTemporaryDir>
#include <QToolButton>

#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelView/cad/workflows/DesignSources.h"
#include "VexelView/cad/workflows/ExportParts.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/cloud/ProductionOrders.h"
#include "foundation/files/TDirManip.h"

static bool MayOrder() {
    const ProductionOrders& orders = ProductionOrders::installed();
    return orders.begin && orders.user();
}

static void Order(TMainForm& form, const QString& title, const QString& design = {}) {
    const ProductionOrders& orders = ProductionOrders::installed();
    if (form.SaveProjectFile(form.ProjectName()) && orders.begin)
        orders.begin({form.ProjectFolder(), form.ProjectName(), title, design});
}

void AddOrderButton(QBoxLayout* column, const QString& text, const QString& title, TMainForm& form) {
    if (!MayOrder()) return;
    QObject::connect(
        page::Button(column, "btnProjectZazadaz", text), &QToolButton::clicked, &form,
        [&form, title] { Order(form, title); }, Qt::QueuedConnection);
}

void AddOrderButton(QBoxLayout* column, const QString& text, const QString& title, const xReconstruction& workflow,
                    const std::function<MeshPtr()>& find, TMainForm& form) {
    if (!MayOrder()) return;
    const auto order = [&workflow, title, find, &form] {
        const MeshPtr mesh = find();
        if (!mesh) return form.ReportError(QObject::tr("There is nothing to export!"));
        if (!designsources::MayLeave(workflow, form)) return;
        QString name = workflow.GetName();
        TDirManip::validateFileName(name);
        const QTemporaryDir folder;
        const QString file = folder.filePath(name + ".stl");
        const Status written = [&] {
            const studyframe::Writing writing(PlanLink::Of(workflow).transform);
            return ExportPart::Stl({}, mesh).write(file);
        }();
        if (!written) return form.ReportError(QString::fromStdString(written.error().text));
        Order(form, title, file);
    };
    const QToolButton* const button = page::Button(column, "btnZazadaz", text);
    QObject::connect(button, &QToolButton::clicked, button, order, Qt::QueuedConnection);
}
