#include "VexelView/cad/crowns/CrownMenu.h"

#include <QApplication>
#include <QDir>
#include <QFileDialog>
#include <QMenu>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelView/cad/crowns/CrownShapeMenu.h"
#include "VexelView/cad/teeth/choice/TTeethReplaceWidget.h"
#include "foundation/settings/xGUI.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using namespace CrownWorkflow;
using CrownReconstruction = Reconstruction<CrownDesign>;

namespace {

/// The tooth whose crown it is, or 0.
int FindTooth(const CrownReconstruction& workflow, const xVisualObject& object) {
    for (const CrownDesign& design : workflow.Take())
        for (const int tooth : design.Restored())
            for (const Role& role : {Crown, Merged})
                if (workflow.Find({role, tooth}) == &object) return tooth;
    return 0;
}

void Change(int workflow, const QString& what, const Act<CrownDesign>& act) {
    auto* const found = FindCrownWorkflow(workflow);
    if (found) Succeeded(found->Change(what, {act}), what);
}

/// `single`: only for this tooth. From now on all crowns come from the library that the user takes.
void TakeFromLibrary(int workflow, const std::vector<int>& teeth, bool single) {
    const auto choice = TTeethReplaceWidget::Ask(teeth, single, QApplication::activeWindow());
    if (!choice || choice->teeth.empty()) return;
    xGUI::WriteGlobalStringSetting("Options", "TeethLibrary", choice->name);
    Change(workflow, single ? QObject::tr("Replace") : QObject::tr("Replace Teeth"),
           CrownWorkflow::TakeFromLibrary(choice->teeth));
}

MeshPtr AskForFile() {
    const QString file = QFileDialog::getOpenFileName(QApplication::activeWindow(), QObject::tr("Import From File"),
                                                      ReadStringSetting("ImportScans", "Path", QDir::homePath()),
                                                      xFileUtils::MeshFileFilter(QObject::tr("3D Files")));
    if (file.isEmpty()) return nullptr;
    auto read = xFileUtils::ReadMeshFile(file);
    if (read) return MeshPtr(std::move(read->mesh));
    xError::ShowError(QString::fromStdString(read.error().text), QObject::tr("Import From File"));
    return nullptr;
}

void AddCrown(QMenu& menu, const CrownReconstruction& workflow, int id, int tooth) {
    QObject::connect(
        menu.addAction(QObject::tr("Tooth From Library")), &QAction::triggered, qApp,
        [=] { TakeFromLibrary(id, {tooth}, true); }, Qt::QueuedConnection);
    std::vector<int> all;
    for (const CrownDesign& design : workflow.Take())
        for (const int one : design.Restored()) all.push_back(one);
    if (all.size() > 1)
        QObject::connect(
            menu.addAction(QObject::tr("Teeth From Library")), &QAction::triggered, qApp,
            [=] { TakeFromLibrary(id, all, false); }, Qt::QueuedConnection);
    QObject::connect(
        menu.addAction(QObject::tr("Import From File")), &QAction::triggered, qApp,
        [=] {
            if (const MeshPtr crown = AskForFile()) Change(id, QObject::tr("Replace"), ReplaceCrown(tooth, crown));
        },
        Qt::QueuedConnection);
    AddShapeEntries(menu, id, tooth);
}

void AddAntagonist(QMenu& menu, int id) {
    const auto replace = [id](const MeshPtr& scan) {
        if (scan) Change(id, QObject::tr("Replace"), ReplaceAntagonist(scan));
    };
    QMenu* const imported = menu.addMenu(QObject::tr("Select From Imported"));
    for (const xMeshLabel* const one : FindImported())
        QObject::connect(
            imported->addAction(one->GetDisplayText()), &QAction::triggered, qApp,
            [replace, number = one->GetId()] {
                const xMeshLabel* const scan = xDocument::GetInstance()->GetMeshLabelById(number);
                if (scan) replace(PatientMesh(*scan));
            },
            Qt::QueuedConnection);
    imported->menuAction()->setEnabled(!imported->isEmpty());
    QObject::connect(
        menu.addAction(QObject::tr("Import From File")), &QAction::triggered, qApp,
        [replace] { replace(AskForFile()); }, Qt::QueuedConnection);
}

}  // namespace

bool MayReplaceAntagonist(const CrownReconstruction& workflow) {
    const std::vector<CrownDesign> designs = workflow.Take();
    return designs.size() == 1 && designs.front().Mesh(Antagonist);
}

void AddCrownEntries(QMenu& menu, const xVisualObject& object) {
    for (const auto& known : xDocument::GetInstance()->GetReconstructions()) {
        const int id = known->GetId();
        const auto* const workflow = FindCrownWorkflow(id);
        const QString step = workflow ? workflow->Panel() : QString();
        if (step != "CrownPlacement" && !IsModelation(step)) continue;
        if (const int tooth = FindTooth(*workflow, object))
            AddCrown(menu, *workflow, id, tooth);
        else if (MayReplaceAntagonist(*workflow) && workflow->Find({Antagonist, 0}) == &object)
            AddAntagonist(menu, id);
    }
}
