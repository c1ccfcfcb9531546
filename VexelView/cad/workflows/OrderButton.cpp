/*
 * Adds buttons that save the project and hand it to the installed ProductionOrders. Both overloads
 * end in Order: the first may have the order file of the saved project rewritten on the way, the
 * second first writes meshes to a temporary folder and passes their path along. Whether there is a
 * button at all is decided when the column is built, not at the press.
 */
#include "VexelView/cad/workflows/OrderButton.h"

#include <QDir>
#include <QTemporaryDir>
#include <QToolButton>

#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelView/cad/workflows/DesignSources.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/cloud/ProductionOrders.h"
#include "foundation/files/TDirManip.h"
#include "foundation/files/WriteFile.h"
#include "foundation/files/xFileUtilsCommon.h"

static bool MayOrder() {
    const ProductionOrders& orders = ProductionOrders::installed();
    return orders.begin && orders.user();
}

using OrderChange = QByteArray (*)(const QByteArray& order);

/// In the files of the saved project. The next save writes the usual order again.
static Status ChangeOrder(const TMainForm& form, OrderChange adapt) {
    const QString path = QDir(form.ProjectFolder()).filePath(form.ProjectName() + ".erp");
    QByteArray order;
    if (!xFileUtilsCommon::ReadFile(path, order))
        return Fail(Failure::Kind::Io, path.toStdString() + " can't be read.");
    return WriteFile(path, adapt(order));
}

static void Order(TMainForm& form, const QString& title, const QString& design = {}, OrderChange adapt = nullptr) {
    const ProductionOrders& orders = ProductionOrders::installed();
    // Saving comes first because ChangeOrder rewrites a file of the saved project; a later save
    // would overwrite its changes.
    if (!form.SaveProjectFile(form.ProjectName()) || !orders.begin) return;
    // Without `adapt` the empty Status counts as success, and the order file stays as it was
    // saved.
    if (const Status changed = adapt ? ChangeOrder(form, adapt) : Status(); !changed)
        return form.ReportError(QString::fromStdString(changed.error().text));
    orders.begin({form.ProjectFolder(), form.ProjectName(), title, design});
}

void AddOrderButton(QBoxLayout* column, const QString& text, const QString& title, TMainForm& form, OrderChange adapt) {
    if (!MayOrder()) return;
    QObject::connect(
        page::Button(column, "btnProjectZazadaz", text), &QToolButton::clicked, &form,
        [&form, title, adapt] { Order(form, title, {}, adapt); }, Qt::QueuedConnection);
}

void AddOrderButton(QBoxLayout* column, const QString& text, const QString& title, const xReconstruction& workflow,
                    const std::function<std::vector<ExportPart>()>& find, TMainForm& form) {
    if (!MayOrder()) return;
    // The workflow and the form are captured by reference and have to outlive the button. The
    // button is also the receiver, so the connection ends with it.
    const auto order = [&workflow, title, find, &form] {
        const std::vector<ExportPart> parts = find();
        if (parts.empty()) return form.ReportError(QObject::tr("There is nothing to export!"));
        if (!designsources::MayLeave(workflow, form)) return;
        QString name = workflow.GetName();
        TDirManip::validateFileName(name);
        // The folder is deleted when this function returns, so `begin` must be done with the files
        // by then.
        const QTemporaryDir folder;
        const bool isOne = parts.size() == 1;
        // One part becomes a file, several become a folder. For the name "Crown", a single part
        // goes to Crown.stl, while a part with the ending "_a.stl" among others goes to
        // Crown/Crown_a.stl.
        const QString design = folder.filePath(isOne ? name + ".stl" : name);
        // The inner function limits the life of `writing`: it is gone before Order saves the
        // project. The first part that can't be written ends the loop, and nothing is ordered.
        const Status written = [&]() -> Status {
            const studyframe::Writing writing(PlanLink::Of(workflow).transform);
            if (isOne) return parts.front().write(design);
            if (!QDir().mkdir(design)) return Fail(Failure::Kind::Io, design.toStdString() + " can't be made.");
            for (const ExportPart& part : parts)
                if (Status done = part.write(design + '/' + name + part.ending); !done) return done;
            return {};
        }();
        if (!written) return form.ReportError(QString::fromStdString(written.error().text));
        Order(form, title, design);
    };
    const QToolButton* const button = page::Button(column, "btnZazadaz", text);
    QObject::connect(button, &QToolButton::clicked, button, order, Qt::QueuedConnection);
}
