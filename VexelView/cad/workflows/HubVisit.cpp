/*
 * Decides whether the user may leave, by comparing the present state with m_before. Without
 * changes nobody is asked. Ok restores the former state and leaves, Finalize is handed to the
 * caller with the changes still in place, and any other answer stays.
 */
#include "VexelView/cad/workflows/HubVisit.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "foundation/widgets/MessageDialogs.h"

HubVisit::Answer HubVisit::AskToEnd(QWidget* parent) {
    if (!m_before.HaveChanged()) return Answer::Leave;
    const auto answer = ShowMessageGeneral(
        QObject::tr("Exiting Sandbox"),
        QObject::tr("ATTENTION! Clicking on Ok will revert all operations performed in SandBox! Click on Finalize to "
                    "save the operations first and go back to the other wizards."),
        {{QMessageBox::Ok, QObject::tr("Ok")},
         {QMessageBox::Apply, QObject::tr("Finalize")},
         {QMessageBox::Cancel, QObject::tr("Cancel")}},
        parent);
    if (answer == QMessageBox::Apply) return Answer::Finalize;
    if (answer != QMessageBox::Ok) return Answer::Stay;
    // Comes before the reset and the repaint, which deal with what it has replaced.
    m_before.Restore();
    xDocument::GetUndoManager()->Reset();  // its records are of objects that went
    xDocument::GetDocumentState()->SceneRepaint();
    return Answer::Leave;
}
