/*
 * Puts an undo and a redo button into a row and keeps them in step with the shared undo manager.
 * Clicks are queued to the manager, and the lambda registered there queues `show`, which sets the
 * state and tooltip of both buttons. The registration is keyed by the undo button and ends when
 * that is destroyed.
 */
#include "VexelView/cad/workflows/HistoryButtons.h"

#include <QToolButton>

#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelView/pages/PageForm.h"

void AddHistoryButtons(QBoxLayout& row) {
    const auto tr = [](const char* text) { return QObject::tr(text); };
    QToolButton *const undo = page::Button(&row, "btnUndo", tr("Undo")), *const redo =
                                                                             page::Button(&row, "btnRedo", tr("Redo"));
    for (QToolButton* const button : {undo, redo}) button->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    QObject::connect(
        undo, &QToolButton::clicked, undo, [] { xDocument::GetUndoManager()->Undo(); }, Qt::QueuedConnection);
    QObject::connect(
        redo, &QToolButton::clicked, redo, [] { xDocument::GetUndoManager()->Redo(); }, Qt::QueuedConnection);
    // Copies the pointers, since it still runs after this function has returned.
    const auto show = [=] {
        const xUndoManager& history = *xDocument::GetUndoManager();
        undo->setEnabled(history.CanUndo());
        redo->setEnabled(history.CanRedo());
        undo->setToolTip(history.CanUndo() ? tr("Undo") + ' ' + history.GetUndoDescription() : tr("Nothing to Undo"));
        redo->setToolTip(history.CanRedo() ? tr("Redo") + ' ' + history.GetRedoDescription() : tr("Nothing to Redo"));
    };
    // While a step is being made or undone, there is nothing to undo.
    xDocument::GetUndoManager()->RegisterLambda(undo,
                                                [=] { QMetaObject::invokeMethod(undo, show, Qt::QueuedConnection); });
    // By now the button is being destroyed, so its address serves only as a key. The manager may
    // be gone already, hence the test.
    QObject::connect(undo, &QObject::destroyed, [undo] {
        if (const auto& history = xDocument::GetUndoManager()) history->UnregisterLambda(undo);
    });
    show();
}
