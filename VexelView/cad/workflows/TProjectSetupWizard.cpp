#include "VexelView/cad/workflows/TProjectSetupWizard.h"

#include <QFileDialog>
#include <QTemporaryDir>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/library/models/xModelBuilder.h"
#include "VexelView/cad/workflows/AssetFiles.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/PlannerProject.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/archive/TZIPUtil.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xError.h"

namespace {

constexpr TCADObjectType upperJaw{156}, lowerJaw{157};

/// Long lists don't fit on the screen.
QString List(const QStringList& lines) {
    constexpr int most = 10;
    return lines.mid(0, most).join('\n') + (lines.size() > most ? "\n…" : "");
}

}  // namespace

TProjectSetupWizard::TProjectSetupWizard(TMainForm& form, xDocument& document) : m_form(form), m_document(document) {
    setObjectName("ProjectSetupWizard");
    QVBoxLayout* const column = page::Column(this, tr("CAD Project"));
    const auto button = [&](const char* name, const QString& text, const char* icon, std::function<void()> press) {
        QToolButton* const made = page::Button(column, name, text);
        made->setIcon(ThemedIcon(icon));
        made->setIconSize(adjustSz({20, 20}));
        made->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        // The press must be over before a dialog opens.
        connect(made, &QToolButton::clicked, this, [this, press] { dispatch(press); });
    };
    page::Section(column, "lblImportScans", tr("Import New Files"));
    button("btnImportFromFile", tr("Scans"), "ik_scanFromFile", [this] { ImportFiles(); });
    page::Section(column, "lblImportFromPlanner", tr("Import From Quvero Project"));
    button("btnImportFromPlanner", tr("3D Objects"), "ik_scanFromPlanner", [this] { ImportFromPlan(); });
    page::Section(column, "lblTools", tr("Tools"));
    button("btnOpenProject", tr("Import CAD Project"), "ik_projectOpen", [this] { OpenProject(); });
    button("btnCloneProject", tr("Clone"), "ik_projectNew", [this] {
        if (m_form.Project && m_form.Project->CloneProjectFile())
            xError::ShowError(tr("You are working on the copy now: %1").arg(m_form.ProjectName()), tr("Clone"));
    });
    button("btnEncryptFilesXSTL", tr("Encrypt Files (*.xstl)"), "TB_47_a", [this] { EncryptFiles(0); });
    button("btnEncryptFilesESTL", tr("Encrypt Files (*.estl)"), "TB_47_a", [this] { EncryptFiles(1); });
    button("btnEncryptFilesEXPDC", tr("Encrypt Files (*.expdc)"), "TB_47_a", [this] { EncryptFiles(2); });
    button("btnDecryptFiles", tr("Decrypt Files"), "TB_47_a", [this] { DecryptFiles(); });
    column->addStretch();
}

void TProjectSetupWizard::Add(const std::vector<Surface>& surfaces) {
    if (surfaces.empty()) return;
    const bool first = m_document.GetVisualObjects().empty();
    {
        const xUndoStep step(xDocument::GetUndoManager().get(), tr("Import Object"));
        for (const auto& [name, mesh] : surfaces) {
            // An open scan shows its teeth; a closed one may be anything.
            const double up = xModelBuilder::FindUp(mesh.get())[2];
            const TCADObjectType type = up > 0.2 ? lowerJaw : up < -0.2 ? upperJaw : TCADObjectType::Generic;
            auto label = std::make_shared<xMeshLabel>(name, type, m_document.GetFirstAvailableObjectId(), mesh.get());
            label->SetMaxilla(type == upperJaw);
            m_document.AddVisualObject(label, true);
        }
    }
    xDocument::GetDocumentState()->SceneRepaint(first);
}

void TProjectSetupWizard::ImportFiles() {
    QStringList filters;
    for (const QString& suffix : xFileUtils::MeshFileSuffixes()) filters << "*." + suffix;
    const QStringList files =
        QFileDialog::getOpenFileNames(&m_form, tr("Scans"), ReadStringSetting("ImportScans", "Path", QDir::homePath()),
                                      tr("Scans") + " (" + filters.join(' ') + ')');
    if (files.isEmpty()) return;
    WriteStringSetting("ImportScans", "Path", QFileInfo(files.first()).absolutePath());
    Import(files);
}

void TProjectSetupWizard::Import(const QStringList& files) {
    std::vector<Surface> surfaces;
    QStringList failed;
    const Status read = RunWithProgress(tr("Import Object"), [&](Job& job) -> Status {
        for (const QString& file : files) {
            if (job.IsCancelled()) return Cancelled();
            auto content = xFileUtils::ReadMeshFile(file);
            if (content)
                surfaces.push_back({QFileInfo(file).completeBaseName(), std::move(content->mesh)});
            else
                failed << QFileInfo(file).fileName() + ": " + QString::fromStdString(content.error().text);
        }
        return {};
    });
    if (!read) return;
    Add(surfaces);
    if (!failed.isEmpty()) xError::ShowError(List(failed), tr("Error"));
}

void TProjectSetupWizard::ImportFromPlan() {
    std::vector<Surface> surfaces;
    for (const TImplant* const object : planmesh::All(m_form))
        if (xPolyDataPtr mesh = planmesh::InPatient(*object, *m_form.Volume()))
            surfaces.push_back({object->GetDisplayText(), std::move(mesh)});
    if (surfaces.empty()) return (void)xError::ShowError(tr("The plan has no surfaces."), tr("3D Objects"));
    Add(surfaces);
}

void TProjectSetupWizard::OpenProject() {
    const QString file = QFileDialog::getOpenFileName(
        &m_form, tr("Open Quvero Project"), ReadStringSetting("OpenCADProject", "Path", m_form.ProjectFolder()),
        tr("Quvero Project") + " (*.qvpr *.zip)");
    if (file.isEmpty()) return;
    WriteStringSetting("OpenCADProject", "Path", QFileInfo(file).absolutePath());
    if (!m_document.GetVisualObjects().empty() &&
        xError::ShowError(tr("This replaces what the CAD project holds now. Do you want to proceed anyway?"),
                          tr("Warning"), true, true) != 0)
        return;
    QFileInfo project(file);
    const QTemporaryDir unpacked;
    if (project.suffix().toLower() == "zip") {
        if (!unpacked.isValid() || TZIPUtil::decompress(file, unpacked.path(), true) != 0)
            return (void)xError::ShowError(tr("Error decompressing Quvero project file!"), tr("Error"));
        const auto found = QDir(unpacked.path()).entryInfoList({"*.qvpr"}, QDir::Files, QDir::Name | QDir::IgnoreCase);
        if (found.isEmpty())
            return (void)xError::ShowError(tr("This file does not contain a valid Quvero project file!"), tr("Error"));
        project = found.first();
    }
    const Status loaded = m_document.LoadProject(project.absolutePath(), project.completeBaseName(), true);
    const QString text = loaded ? m_document.GetLoadWarning() : QString::fromStdString(loaded.error().text);
    if (!text.isEmpty()) xError::ShowError(text, tr("Error"));
}

void TProjectSetupWizard::EncryptFiles(int kind) {
    TurnFiles(tr("Encrypting Files..."), [kind](const QString& folder, Job& job) {
        return AssetFiles::Encrypt(folder, AssetFiles::Form(kind), job);
    });
}

void TProjectSetupWizard::DecryptFiles() {
    TurnFiles(tr("Decrypting Files..."), &AssetFiles::Decrypt);
}

void TProjectSetupWizard::TurnFiles(const QString& title,
                                    const std::function<QStringList(const QString&, Job&)>& turn) {
    const QString folder = QFileDialog::getExistingDirectory(
        &m_form, tr("Select Target Folder"), ReadStringSetting("EncryptFiles", "Path", QDir::homePath()));
    if (folder.isEmpty()) return;
    WriteStringSetting("EncryptFiles", "Path", folder);
    const Result<QStringList> failed =
        RunWithProgress(title, [&](Job& job) -> Result<QStringList> { return turn(folder, job); });
    if (!failed) return (void)xError::ShowError(QString::fromStdString(failed.error().text), tr("Error"));
    if (!failed->isEmpty())
        xError::ShowError(tr("These files couldn't be read or written:") + '\n' + List(*failed), tr("Error"));
}
