/*
 * Offers the objects of the document that pass a filter, in a list under the names of their
 * workflows, beside a 3D preview. Fill builds the rows once, in the constructor, and stores the id
 * of an object in its row. From then on each change of the selection goes through ShowSelected,
 * which looks the object up by that id. showDialog runs the dialog and returns the object along
 * with its reconstruction, or tells that the user wants to import instead.
 */
#include "VexelCAD/gui/choose/TSelectObjectToEditWidget.h"

#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

#include "VexelCAD/document/ReconstructionOf.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/choose/ObjectsPreview.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/KeepSize.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xBackgroundOverlay.h"

TSelectObjectToEditWidget::TSelectObjectToEditWidget(const Question& question, QWidget* parent)
    : QDialog(parent), m_mayImport(!question.import.isEmpty()) {
    setObjectName("SelectObjectToEditWidget");
    setWindowTitle(question.title);
    auto* const column = new QVBoxLayout(this);
    auto* const row = new QHBoxLayout;
    column->addLayout(row, 1);
    row->addWidget(lstObjects = Named(new QListWidget, "lstObjects"), 2);
    row->addWidget(m_preview = new ObjectsPreview(this), 3);
    QHBoxLayout* const answers = AnswerButtons(*this);
    column->addLayout(answers);
    if (m_mayImport) {
        auto* const import = Named(new QPushButton(question.import), "btnImport");
        answers->insertWidget(0, import);
        // Importing closes the dialog as a cancel does, so showDialog returns no object, and the
        // flag alone tells the two apart.
        connect(import, &QPushButton::clicked, this, [this] {
            m_isImport = true;
            reject();
        });
    }
    lstObjects->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // The list is filled before the signals are connected, so choosing the first row in Fill
    // doesn't call ShowSelected. The call at the end of the constructor does that once, when the
    // preview and the buttons exist.
    Fill(question);
    connect(lstObjects, &QListWidget::itemSelectionChanged, this, [this] { ShowSelected(); });
    connect(lstObjects, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
    KeepSize(*this, objectName(), adjustSz({1000, 600}));
    ShowSelected();
}

void TSelectObjectToEditWidget::Fill(const Question& question) {
    const xDocument& document = *xDocument::GetInstance();
    for (const auto& group : document.GetObjectGroups()) {
        QListWidgetItem* title = nullptr;
        for (const xObjectsSubGroup& part : group->groups)
            for (const xVisualObject* const object : part.objects) {
                // Pictures are ruled out before GetMesh is called, and a mesh without points or
                // polygons would leave nothing to edit. A filter in the question replaces the test
                // for xMeshLabel altogether.
                if (part.hidden || IsPicture(object->GetType()) || !object->GetMesh()->HasPointsPolys() ||
                    !(question.offers ? question.offers(*object) : dynamic_cast<const xMeshLabel*>(object) != nullptr))
                    continue;
                // The heading is made with the first object that passes, so a group without one
                // leaves no trace. A workflow with two suitable meshes gives three rows: its name
                // and two entries.
                if (!title) {
                    title = new QListWidgetItem(
                        group->reconstruction ? group->reconstruction->GetName() : tr("Imported"), lstObjects);
                    // Without flags a heading can't be selected, so a chosen row has an id.
                    title->setFlags(Qt::NoItemFlags);
                    QFont bold = lstObjects->font();
                    bold.setBold(true);
                    title->setFont(bold);
                }
                auto* const item = new QListWidgetItem("    " + object->GetDisplayText(), lstObjects);
                item->setData(Qt::UserRole, object->GetId());
                // The first object offered starts out selected; later ones find a current item and
                // leave it.
                if (!lstObjects->currentItem()) lstObjects->setCurrentItem(item);
            }
    }
}

xVisualObject* TSelectObjectToEditWidget::GetSelectedLabel() const {
    const QList<QListWidgetItem*> chosen = lstObjects->selectedItems();
    return chosen.isEmpty() ? nullptr
                            : xDocument::GetInstance()->GetVisualObjectById(chosen[0]->data(Qt::UserRole).toInt());
}

void TSelectObjectToEditWidget::ShowSelected() {
    const xVisualObject* const chosen = GetSelectedLabel();
    m_preview->Show(chosen ? std::vector{chosen} : std::vector<const xVisualObject*>());
    // The button is found by its name, so AnswerButtons must have run before. With nothing
    // selected the dialog can't be confirmed by it.
    findChild<QPushButton*>("okButton")->setEnabled(chosen);
}

TSelectObjectToEditWidget::Answer TSelectObjectToEditWidget::showDialog() {
    // With an empty list the dialog isn't opened at all: the answer is to import where the
    // question allows that, and otherwise the same as a cancel.
    if (lstObjects->count() == 0) return {nullptr, nullptr, m_mayImport};
    const auto dimmed = xBackgroundOverlay::ShowScoped(parentWidget(), 0.5);
    xVisualObject* const chosen = exec() == Accepted ? GetSelectedLabel() : nullptr;
    return {chosen, chosen ? GetReconstructionOf(*chosen) : nullptr, m_isImport};
}
