/*
 * Asks the user for one reconstruction in a modal dialog, with its details beside the list. The
 * combo box keeps the id of each entry, GetSelected turns that id back into the document's object,
 * and both the details and the answer come from there. Ask runs the dialog; AskForKnown puts a
 * question before it and may settle the matter without it.
 */
#include "VexelView/cad/workflows/TSelectActiveReconstructionWidget.h"

#include <QComboBox>
#include <QVBoxLayout>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xBackgroundOverlay.h"
#include "foundation/widgets/xError.h"

TSelectActiveReconstructionWidget::TSelectActiveReconstructionWidget(const xDocument& document, const QString& title,
                                                                     QWidget* parent, const Offers& offers)
    : QDialog(parent), m_document(document) {
    setObjectName("SelectActiveReconstructionWidget");
    setWindowTitle(title);
    auto* const column = new QVBoxLayout(this);
    auto* const row = new QHBoxLayout;
    row->setSpacing(16);
    column->addLayout(row, 1);
    auto* const choice = new QVBoxLayout;
    row->addLayout(choice, 1);
    choice->addWidget(cmbActiveReconstruction = Named(new QComboBox, "cmbActiveReconstruction"));
    m_info.AddRows(*choice);
    choice->addStretch();
    auto* const charts = new QVBoxLayout;
    row->addLayout(charts, 1);
    m_info.AddCharts(*charts);
    charts->addStretch();
    column->addLayout(AnswerButtons(*this));
    // The id goes along as item data because a filter makes the position in the box differ from
    // that in the document.
    for (const auto& known : document.GetReconstructions())
        if (!offers || offers(*known)) cmbActiveReconstruction->addItem(known->GetName(), known->GetId());
    const xReconstructionBase* const active = document.GetActiveReconstruction();
    // findData gives -1 when the filter left out the active one; std::max turns that into 0, the
    // first entry.
    cmbActiveReconstruction->setCurrentIndex(active ? std::max(cmbActiveReconstruction->findData(active->GetId()), 0)
                                                    : 0);
    // Connected only after the start entry is set, so the details have to be filled once by hand
    // below.
    connect(cmbActiveReconstruction, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
            [this] { m_info.Show(GetSelected()); });
    m_info.Show(GetSelected());
    resize(adjustSz({766, 600}));
}

xReconstructionBase* TSelectActiveReconstructionWidget::GetSelected() const {
    return m_document.GetReconstructionById(cmbActiveReconstruction->currentData().toInt());
}

xReconstructionBase* TSelectActiveReconstructionWidget::Ask(const xDocument& document, const QString& title,
                                                            QWidget* parent, const Offers& offers) {
    TSelectActiveReconstructionWidget dialog(document, title, parent, offers);
    const auto dimmed = xBackgroundOverlay::ShowScoped(parent, 0.5);
    // The pointer belongs to the document, not to the dialog, so it outlives this call.
    return dialog.exec() == Accepted ? dialog.GetSelected() : nullptr;
}

std::optional<int> TSelectActiveReconstructionWidget::AskForKnown(const std::vector<xReconstruction*>& known,
                                                                  const QString& question, const QString& title,
                                                                  QWidget* parent) {
    // The answer is the position of the button: 0 gives -1, 1 goes on to the existing ones, and
    // anything else, such as 2 for Cancel, gives nothing.
    const int answer =
        xError::AskQuestion(question, title, QStringList{tr("Create New"), tr("Edit Existing"), tr("Cancel")}, parent);
    if (answer == 0) return -1;
    if (answer != 1) return {};
    // With a single one there is nothing to choose. `known` mustn't be empty, since its front is
    // read here and below.
    if (known.size() == 1) return known.front()->GetId();
    const auto isOne = [element = known.front()->GetElementName()](const xReconstructionBase& one) {
        return one.GetElementName() == element;
    };
    const xReconstructionBase* const chosen = Ask(*xDocument::GetInstance(), tr("Select Reconstruction"), parent, isOne);
    return chosen ? std::optional(chosen->GetId()) : std::nullopt;
}
