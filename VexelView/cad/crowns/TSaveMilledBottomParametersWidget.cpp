/*
 * The dialog turns a set of values into a named pre-set and adds it to the caller's database,
 * which the caller has to save. The two functions before it fill a list with materials and select
 * one in it; they share the pair of centre and material numbers that is kept with each row as a
 * QPoint.
 */
#include "VexelView/cad/crowns/TSaveMilledBottomParametersWidget.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QPoint>

#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/Succeeded.h"

void AddMaterials(QComboBox& list, const xProductionCenterDatabase& centers) {
    for (const auto& center : centers.GetProductionCenters())
        for (const TProductionCenterMaterial& one : center.Materials)
            list.addItem(one.MaterialName + ", " + center.DisplayString, QPoint(center.Id, one.MaterialId));
    // This row has to stay the last one, as SelectMaterial falls back to it.
    list.addItem(QObject::tr("None"), QPoint(-1, -1));
}

// A material that isn't in the list, or none at all, selects the last row. findData gives -1 for
// it.
void SelectMaterial(QComboBox& list, const MillingPreSet& preSet) {
    const int known = list.findData(QPoint(preSet.ProductionCenterId, preSet.MaterialId));
    list.setCurrentIndex(known < 0 ? list.count() - 1 : known);
}

// The two name fields are filled from m_preSet, not from the parameter, which has been moved from
// by then. This works because m_preSet is declared before them.
TSaveMilledBottomParametersWidget::TSaveMilledBottomParametersWidget(xMillingParametersDatabase& preSets,
                                                                     MillingPreSet preSet, bool isMaterialFixed,
                                                                     QWidget* parent)
    : QDialog(parent),
      m_preSets(preSets),
      m_preSet(std::move(preSet)),
      m_materials(Named(new QComboBox, "cmbProductionCenterLibrary")),
      m_name(Named(new QLineEdit(m_preSet.MaterialName), "leName")),
      m_laboratory(Named(new QLineEdit(m_preSet.AdditionalName), "leAdditionalName")) {
    setObjectName("SaveMilledBottomParametersWidget");
    setWindowTitle(tr("Add Pre-Set Library"));
    Succeeded(m_centers.LoadDatabase(), tr("Error"), this);
    AddMaterials(*m_materials, m_centers);
    SelectMaterial(*m_materials, m_preSet);
    m_materials->setEnabled(!isMaterialFixed);
    auto* const form = new QFormLayout(this);
    form->addRow(tr("Material Library"), m_materials);
    form->addRow(tr("Material Variation"), m_name);
    form->addRow(tr("Laboratory"), m_laboratory);
    form->addRow(AnswerButtons(*this));
    connect(m_materials, qOverload<int>(&QComboBox::activated), this, [this] {
        const QPoint place = m_materials->currentData().toPoint();
        // The defaults go straight into m_preSet, while the names in the fields stay. For a pair
        // the database doesn't know, the values are left as they are.
        if (const auto* const chosen = m_centers.GetProductionCenterMaterial(place.x(), place.y()))
            chosen->SetDefaults(m_preSet);
    });
    resize(460, sizeHint().height());
}

void TSaveMilledBottomParametersWidget::accept() {
    const QPoint place = m_materials->currentData().toPoint();
    m_preSet.MaterialName = m_name->text().trimmed();
    m_preSet.AdditionalName = m_laboratory->text().trimmed();
    m_preSet.ProductionCenterId = place.x();
    m_preSet.MaterialId = place.y();
    // The order matters: Add is reached only when both names have text, so an incomplete pre-set
    // never gets into the database. An empty reason means it was added.
    const QString why = m_preSet.MaterialName.isEmpty()     ? tr("Invalid material variation!")
                        : m_preSet.AdditionalName.isEmpty() ? tr("Invalid laboratory name!")
                        : !m_preSets.Add(m_preSet)          ? tr("Material already exists in the database!")
                                                            : QString();
    // In the other case the dialog stays open with what was typed, and the user can try again.
    if (why.isEmpty()) return QDialog::accept();
    xError::ShowError(why, tr("Error"), false, this);
}
