/*
 * Lets the user choose a kind and a way of placing for a surface, and hands both back through the
 * arguments of showDialog. The two buttons and the list of other surfaces form one exclusive
 * choice, which ChoosePosition keeps consistent: a checked button puts the list back to its first
 * row, and no checked button means that a row of the list counts. The last entry of the kinds is
 * open for a free name, filled either by Propose or by asking the user in ChooseType.
 */
#include "VexelView/scans/TObjectImportWidget.h"

#include <QComboBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "VexelView/items/TSurface.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/Named.h"
#include "plan/Kinds.h"

TObjectImportWidget::TObjectImportWidget(TMainForm& form) : QDialog(&form), m_form(form) {
    setObjectName("objectImportWidget");
    setWindowTitle(tr("Object Import"));
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(20, 16, 20, 16);
    column->setSpacing(10);
    column->addWidget(Named(new QLabel(tr("Object Name:")), "label_2"));
    column->addWidget(modelOpticalScanCmb = Named(new QComboBox, "modelOpticalScanCmb"));
    column->addSpacing(8);
    column->addWidget(Named(new QLabel(tr("Object Position:")), "label_4"));
    auto* const row = new QHBoxLayout;
    column->addLayout(row);
    const auto choice = [&](const char* name, const QString& text) {
        auto* const button = Named(new QPushButton(text), name);
        button->setCheckable(true);
        // Without this, Enter could press one of these buttons instead of answering the dialog.
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, [this, button] { ChoosePosition(button); });
        row->addWidget(button);
        return button;
    };
    registrationBtn = choice("registrationBtn", tr("Matching"));
    keepOriginalBtn = choice("keepOriginalBtn", tr("Keep Original Position"));
    registrationBtn->setChecked(true);
    row->addWidget(useRegistrationCmb = Named(new QComboBox, "useRegistrationCmb"), 1);
    column->addSpacing(14);
    column->addLayout(AnswerButtons(*this));

    const QStringList kinds = plan::NamesOf(plan::Offered);
    // A face goes to the top and the others follow in their given order. Other is left out here
    // because its entry must be the last one.
    for (const QString& kind : kinds)
        if (!plan::Is(kind, plan::Kind::Other))
            modelOpticalScanCmb->insertItem(plan::Is(kind, plan::Kind::Face) ? 0 : modelOpticalScanCmb->count(),
                                            tr(kind.toUtf8()), kind);
    // This entry carries no data until it is given a name, and showDialog takes missing data as no
    // answer.
    modelOpticalScanCmb->addItem(tr("Other"));
    modelOpticalScanCmb->setCurrentText(tr("Anatomy"));
    connect(modelOpticalScanCmb, QOverload<int>::of(&QComboBox::activated), this, &TObjectImportWidget::ChooseType);
    // The signal activated comes only from the user, so the reset of the row in ChoosePosition
    // doesn't lead back here. Going back to row 0 selects matching again, so there is a choice at
    // any time.
    connect(useRegistrationCmb, QOverload<int>::of(&QComboBox::activated), this,
            [this](int index) { ChoosePosition(index > 0 ? nullptr : registrationBtn); });
}

void TObjectImportWidget::Propose(const QString& type) {
    // A type that isn't in the list takes over the last entry, text and data alike, and so counts
    // as named without a question.
    int index = modelOpticalScanCmb->findData(type);
    if (index < 0) {
        index = modelOpticalScanCmb->count() - 1;
        modelOpticalScanCmb->setItemText(index, type);
        modelOpticalScanCmb->setItemData(index, type);
    }
    modelOpticalScanCmb->setCurrentIndex(index);
}

/// The last entry stands for a kind that the user names himself.
void TObjectImportWidget::ChooseType(int index) {
    // Only the last entry asks: of 8 entries that is index 7. Cancelling or a blank name leaves
    // its text and data as they were.
    if (index + 1 < modelOpticalScanCmb->count()) return;
    bool accepted = false;
    const QString name = GetInputText(this, tr("STL type"), tr("STL type"), QLineEdit::Normal, {}, &accepted).trimmed();
    if (!accepted || name.isEmpty()) return;
    modelOpticalScanCmb->setItemText(index, name);
    modelOpticalScanCmb->setItemData(index, name);
}

void TObjectImportWidget::ChoosePosition(QPushButton* chosen) {
    // With null both buttons are released, which showDialog reads as SameAs.
    for (QPushButton* const button : {registrationBtn, keepOriginalBtn}) button->setChecked(button == chosen);
    if (chosen) useRegistrationCmb->setCurrentIndex(0);
}

bool TObjectImportWidget::showDialog(QString& name, int& mode, TSurface*& reference) {
    const std::vector<TSurface*> others = planmesh::All(m_form);
    useRegistrationCmb->addItem(tr("Same as..."), -1);
    // The data is the index in `others`, not the row, because surfaces may be skipped: if
    // others[0] is left out, others[1] stands in row 1 with data 1, and others[3] may follow in
    // row 2 with data 3.
    for (std::size_t i = 0; i < others.size(); ++i) {
        if (others[i] != reference && others[i]->Record.FileOrigin)
            useRegistrationCmb->addItem(tr("Same as: ") + others[i]->GetDisplayText(), int(i));
    }
    useRegistrationCmb->setVisible(useRegistrationCmb->count() > 1);
    // An object that exists keeps its name: the list is reduced to that one entry and locked, and
    // only the position is asked for.
    if (!name.isEmpty()) {
        const bool fromFile = reference && reference->Record.FileOrigin;  // older plans don't tell where it lay there
        keepOriginalBtn->setEnabled(fromFile);
        useRegistrationCmb->setEnabled(fromFile);
        setWindowTitle(tr("Matching"));
        modelOpticalScanCmb->clear();
        modelOpticalScanCmb->addItem(name, name);
        modelOpticalScanCmb->setEnabled(false);
    }
    const xBackgroundOverlay::TScopedShow dimmed = xBackgroundOverlay::ShowScoped(&m_form, 0.5);
    if (exec() != Accepted) return false;
    const QString type = modelOpticalScanCmb->currentData().toString();
    if (type.isEmpty()) return false;  // nobody said what it is
    name = type;
    // Neither button is checked only after a row above 0 was picked, so in SameAs the data is a
    // valid index and never the -1 of row 0.
    mode = keepOriginalBtn->isChecked() ? KeepOriginal : registrationBtn->isChecked() ? Matching : SameAs;
    reference = mode == SameAs ? others[std::size_t(useRegistrationCmb->currentData().toInt())] : nullptr;
    WriteIntegerSetting("ImportObjectProperties", "MaintainFileRefSystem", mode);
    return true;
}
