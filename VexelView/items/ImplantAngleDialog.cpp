/*
 * Shows two angles of one implant and sets them on Apply, the bucco-lingual one also on another
 * implant if one is chosen. The constructor fills the fields and connects them; Apply goes through
 * Turn, which makes a plan step for each implant. The combo boxes hold names, which Find looks up
 * when they are needed. The jaw boxes act on the current curve at once, without Apply.
 */
#include "VexelView/items/ImplantAngleDialog.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

#include "VexelView/items/ImplantAngles.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/scene/PlanStep.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/NumberBoxes.h"

ImplantAngleDialog::ImplantAngleDialog(TImplant& implant, QWidget* parent) : QDialog(parent), m_implant(&implant) {
    setObjectName("setImplantAngleDlg");
    setWindowTitle(tr("Set Implant Angle"));
    // Closing deletes the dialog, so it has to be made with new.
    setAttribute(Qt::WA_DeleteOnClose);
    auto* const column = Named(new QVBoxLayout(this), "verticalLayout_2");
    auto* const grid = Named(new QGridLayout, "gridLayout");
    grid->setColumnStretch(0, 1);
    grid->setHorizontalSpacing(12);
    grid->setVerticalSpacing(8);
    column->addLayout(grid);
    int row = 0;
    const auto add = [&](const char* name, const QString& text, QWidget* field) {
        auto* const label = Named(new QLabel(text), name);
        label->setBuddy(field);
        field->setMinimumWidth(130);
        grid->addWidget(label, row, 0);
        grid->addWidget(field, row++, 1);
    };
    const auto spin = [](const char* name, double value) {
        auto* const box = Named(new NumberBox, name);
        // Range and decimals come before the value, since the box fits a value to them when it is
        // set.
        box->setRange(-80, 80);
        box->setDecimals(1);
        box->setSuffix(QStringLiteral("\u00b0"));
        box->setValue(value);
        return box;
    };
    const auto implants = [&](const char* name) {
        auto* const box = Named(new QComboBox, name);
        // The empty entry is current at first and stands for no implant; Find returns null for it.
        box->addItem({});
        for (TObject3D* const item : implant.Host().Items3D()->AllItems()) {
            const auto* const other = dynamic_cast<TImplant*>(item);
            if (other && other != &implant && !other->IsDeleted()) box->addItem(other->GetName());
        }
        return box;
    };
    const ImplantAngles angles = GetAngles(implant);
    add("label", tr("Mesio-distal angle"), m_mesioDistal = spin("mesioDistalAngle", angles.MesioDistal));
    add("label_2", tr("BL angle"), m_buccoLingual = spin("blAngle", angles.BuccoLingual));
    add("label_3", tr("Apply the BL angle also to"), m_alsoTo = implants("applyBLAngleTo"));
    add("label_4", tr("Calculate 3D angle with"), m_compare = implants("calculate3DAngleWith"));
    // The last add has moved row on already, so row - 1 puts the result beside its field.
    grid->addWidget(m_angle = Named(new QLabel("0"), "calculated3DAngle"), row - 1, 2);
    m_angle->setMinimumWidth(48);
    // Connected after the names are filled in, so that filling doesn't start a calculation.
    connect(m_compare, &QComboBox::currentTextChanged, this, &ImplantAngleDialog::calculate3DAngleWithChanged);

    // Which way is out of the jaw.
    auto* const jaws = Named(new QButtonGroup(this), "buttonGroup");
    auto* const line = Named(new QHBoxLayout, "horizontalLayout");
    TCPRCurve* const curve = FindCurrentCPR(*implant.Host().Items3D());
    for (const auto& [name, text, side] : {std::tuple{"maxillaChk", tr("Maxilla"), 1},
                                           {"mandibleChk", tr("Mandible"), -1},
                                           {"otherChk", tr("Other"), 0}}) {
        auto* const box = Named(new QCheckBox(text), name);
        // Sides -1, 0 and 1 become ids 0, 1 and 2, because a button group given -1 picks an id of
        // its own. The slot takes the 1 off again.
        jaws->addButton(box, side + 1);
        box->setEnabled(curve);
        box->setChecked(curve && curve->GetMaxilla_0_Mandibla() == side);
        line->addWidget(box);
    }
    grid->addLayout(line, row, 0, 1, 3);
    connect(jaws, &QButtonGroup::idClicked, this, [this](int id) {
        // The curve is looked up at the click, as another may be current by then. setChecked
        // doesn't lead here, since idClicked tells of clicks.
        TCPRCurve* const drawn = m_implant ? FindCurrentCPR(*m_implant->Host().Items3D()) : nullptr;
        if (drawn) drawn->SetMaxilla_0_Mandibla(id - 1);
    });

    auto* const buttons = Named(new QHBoxLayout, "hboxLayout");
    auto *const apply = Named(new QPushButton(tr("Apply")), "applyButton"), *const close =
                                                                                Named(new QPushButton(tr("Close")),
                                                                                      "closeButton");
    apply->setDefault(true);
    buttons->addStretch();
    buttons->addWidget(apply);
    buttons->addWidget(close);
    column->addSpacing(8);
    column->addLayout(buttons);
    connect(apply, &QPushButton::clicked, this, &ImplantAngleDialog::setImplAngleAcceptClicked);
    // Close undoes nothing: what Apply has set stays.
    connect(close, &QPushButton::clicked, this, &QDialog::accept);
}

TImplant* ImplantAngleDialog::Find(const QComboBox& names) const {
    if (!m_implant || names.currentText().isEmpty()) return nullptr;
    return dynamic_cast<TImplant*>(m_implant->Host().Items3D()->FindItem(names.currentText(), _IMPLANT_OBJECT));
}

void ImplantAngleDialog::Turn(TImplant& implant, double mesioDistal, double buccoLingual) {
    // The step is made before the angles change and lives until Turn ends.
    const PlanStep step(implant, tr("Rotate Object"));
    SetAngles(implant, {mesioDistal, buccoLingual});
}

void ImplantAngleDialog::setImplAngleAcceptClicked() {
    if (!m_implant) return;
    Turn(*m_implant, m_mesioDistal->value(), m_buccoLingual->value());
    if (TImplant* const other = Find(*m_alsoTo)) {
        // The other implant keeps its own mesio-distal angle: with 5 and 10 in the boxes, one at 2
        // and -3 is given 2 and 10.
        Turn(*other, GetAngles(*other).MesioDistal, m_buccoLingual->value());
    }
    calculate3DAngleWithChanged();
}

void ImplantAngleDialog::calculate3DAngleWithChanged() {
    const TImplant* const other = Find(*m_compare);
    // Find returns null when m_implant is null, so m_implant is dereferenced only when it is
    // there. Without a choice the label shows 0.0.
    m_angle->setText(QString("%1\u00b0").arg(other ? Get3DAngle(*m_implant, *other) : 0, 1, 'f', 1));
}
