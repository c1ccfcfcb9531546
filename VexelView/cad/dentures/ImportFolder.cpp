/*
 * Reads a denture from a folder that the user picks and offers this as the import of the denture
 * workflow. The tooth library is asked for before loading and noted on each base that was read.
 */
#include "VexelView/cad/dentures/ImportFolder.h"

#include <QCoreApplication>
#include <QFileDialog>

#include "VexelCAD/reconstructions/dentures/DentureWorkflow.h"
#include "VexelCAD/reconstructions/dentures/ImportedDenture.h"
#include "VexelView/cad/dentures/TDentureGuideGenuineCheckWidget.h"
#include "VexelView/cad/workflows/FolderImport.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"

static Result<WorkflowCase> ReadFolder(QWidget* parent) {
    constexpr const char *Group = "ImportDenture", *Key = "Path";
    const QString folder =
        QFileDialog::getExistingDirectory(parent, QObject::tr("Select Import Folder"),
                                          ReadStringSetting(Group, Key, QCoreApplication::applicationDirPath()));
    // Leaves before the setting is written, so cancelling keeps the folder of the last real
    // choice.
    if (folder.isEmpty()) return Cancelled();
    WriteStringSetting(Group, Key, folder);
    const QString library = TDentureGuideGenuineCheckWidget::Ask(parent);
    auto read = RunWithProgress(QObject::tr("Load Files"), [&](Job& job) { return ImportDenture(folder, job); });
    // Either base may be missing, as a folder can hold just one jaw; a failed read is returned as
    // it is.
    if (read)
        for (const MeshPtr& base : {read->prosthesis, read->upperProsthesis})
            if (base) OriginOf(base).library = library;
    return read;
}

void RegisterDentureImport() {
    FolderImport::Register(DentureWorkflow::ImportTable.element, ReadFolder);
}
