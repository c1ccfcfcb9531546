#include "VexelView/pages/TMaxillaMandible.h"

#include <QBoxLayout>
#include <QPushButton>

#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/TTeethView.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/xError.h"

QStringList TMaxillaMandible::getImplantPositionDialog(JawboneType jaw, const QStringList& taken, QWidget* parent) {
    TMaxillaMandible dialog(jaw, taken, parent);
    return dialog.exec() == Accepted ? dialog.m_chosen : QStringList();
}

TMaxillaMandible::TMaxillaMandible(JawboneType jaw, const QStringList& taken, QWidget* parent) : QDialog(parent) {
    setObjectName("implantSelection");
    setWindowTitle(tr("Identify Tooth"));
    auto* const column = new QVBoxLayout(this);
    page::Text(column, "hint", tr("Choose teeth, then click on their places in the 3D view."));
    if (jaw != JawboneType::Mandible) AddChart(*column, JawboneType::Maxilla, taken);
    if (jaw != JawboneType::Maxilla) AddChart(*column, JawboneType::Mandible, taken);
    auto* const buttons = new QHBoxLayout;
    column->addLayout(buttons);
    buttons->addStretch();
    auto* const ok = Named(new QPushButton(tr("OK")), "okButton");
    auto* const cancel = Named(new QPushButton(tr("Cancel")), "cancelButton");
    ok->setDefault(true);
    buttons->addWidget(ok);
    buttons->addWidget(cancel);
    connect(ok, &QPushButton::clicked, this, &TMaxillaMandible::okClicked);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    column->setSizeConstraint(QLayout::SetFixedSize);
}

void TMaxillaMandible::AddChart(QBoxLayout& column, JawboneType jaw, const QStringList& taken) {
    auto* const chart = new TTeethView(jaw);
    page::Chart(&column, jaw == JawboneType::Maxilla ? "maxillaWidget" : "mandibleWidget", chart);
    for (const QString& tooth : taken) {
        chart->setObjectInfo(tooth, ItemStatus::Collision, nullptr);  // red
        chart->SetToothMode(tooth, ToothEditMode::Locked);
    }
    chart->updateItems();
    const auto toggle = [this, chart](const QString& tooth) {
        const bool left = m_chosen.removeAll(tooth) > 0;
        if (!left) m_chosen << tooth;
        chart->setObjectInfo(tooth, left ? ItemStatus::Free : ItemStatus::Pending, nullptr);
        chart->updateItems();
    };
    connect(chart, &JawChart::addObject, this, toggle);
    connect(chart, &JawChart::appendObject, this, toggle);
}

void TMaxillaMandible::okClicked() {
    if (!m_chosen.isEmpty()) return accept();
    xError::ShowError(tr("Please select implant position or press Cancel!"), tr("Implant position"), false, this);
}
