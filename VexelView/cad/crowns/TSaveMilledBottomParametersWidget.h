#pragma once

#include <QDialog>

#include "VexelCAD/catalogues/MillingPreSets.h"
#include "VexelCAD/catalogues/xProductionCenterDatabase.h"

class QComboBox;
class QLineEdit;

/// A row for each material of the production centres, with the numbers of both, and one for none.
void AddMaterials(QComboBox& list, const xProductionCenterDatabase& centers);
void SelectMaterial(QComboBox& list, const MillingPreSet& preSet);

/// Names a new pre-set, and ties it to a material of a production centre, whose usual values it takes over.
class TSaveMilledBottomParametersWidget : public QDialog {
    Q_OBJECT
public:
    /// `isMaterialFixed`: the values were made for the pre-set's material, which stays.
    TSaveMilledBottomParametersWidget(xMillingParametersDatabase& preSets, MillingPreSet preSet, bool isMaterialFixed,
                                      QWidget* parent);
    /// With the name and the material that the user gave it; it is in the database then, which isn't saved.
    const MillingPreSet& GetPreSet() const { return m_preSet; }

    /// Only with names that no other one has.
    void accept() override;

private:
    xMillingParametersDatabase& m_preSets;
    xProductionCenterDatabase m_centers;
    MillingPreSet m_preSet;
    QComboBox* m_materials;
    QLineEdit *m_name, *m_laboratory;
};
