/*
 * Asks in a modal dialog which meshes to merge, with a list of check boxes that all start out
 * checked. The edited mesh comes first and stays checked, so an accepted answer holds at least
 * that one.
 */
#include "VexelCAD/gui/edit/SelectLabelsToMerge.h"

#include <QDialog>
#include <QListWidget>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/StyleSheet.h"

std::optional<std::vector<xMeshLabel*>> SelectLabelsToMerge(xMeshLabel* mesh, const std::vector<xMeshLabel*>& others) {
    QDialog dialog;
    dialog.setObjectName("SelectLabelsToMerge");
    dialog.setWindowTitle(QObject::tr("Select Components To Merge"));
    setFileStylesheet("global_stylesheet.txt", &dialog);
    auto* const list = Named(new QListWidget, "labels");
    // Row i of the list stands for labels[i], and the loop that collects the answer relies on it.
    // For mesh A and the others B, null and A the rows are A and B.
    std::vector<xMeshLabel*> labels{mesh};
    for (xMeshLabel* const other : others)
        if (other && other != mesh) labels.push_back(other);
    for (const xMeshLabel* const label : labels) {
        auto* const entry = new QListWidgetItem(label->GetDisplayText(), list);
        entry->setCheckState(Qt::Checked);
    }
    // The object that is being edited is part of the result in any case.
    list->item(0)->setFlags(Qt::NoItemFlags);
    auto* const column = new QVBoxLayout(&dialog);
    column->addWidget(list);
    column->addLayout(AnswerButtons(dialog));
    // This is an empty optional, not an empty vector, so the caller can tell a cancel from a
    // choice.
    if (dialog.exec() != QDialog::Accepted) return {};
    std::vector<xMeshLabel*> chosen;
    for (std::size_t i = 0; i < labels.size(); ++i)
        if (list->item(static_cast<int>(i))->checkState() == Qt::Checked) chosen.push_back(labels[i]);
    return chosen;
}
