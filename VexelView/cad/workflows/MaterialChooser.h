#pragma once

#include <QWidget>
#include <functional>

#include "VexelCAD/catalogues/xProductionCenterDatabase.h"

class QComboBox;

/// The material of a production centre for crowns, and its colour.
class MaterialChooser : public QWidget {
    Q_OBJECT
public:
    /// `ByCenter`: the centre is chosen first; otherwise it stands beside its materials.
    enum Lists { ByCenter, AllMaterials };
    MaterialChooser(Lists lists, const TProductionCenterMaterial& now,
                    std::function<void(const TProductionCenterMaterial&)> chosen = {});

    const TProductionCenterMaterial& GetMaterial() const { return m_now; }
    /// Whether there are any to choose from: not every installation has a catalogue.
    bool HasMaterials() const { return !m_offered.empty(); }

private:
    void FillMaterials();
    /// From the list of materials.
    void Take();
    void ShowColors();

    xProductionCenterDatabase m_database;
    std::vector<const TProductionCenterMaterial*> m_offered;  ///< as the list has them
    TProductionCenterMaterial m_now;
    const std::function<void(const TProductionCenterMaterial&)> m_chosen;
    QComboBox *m_centers = nullptr, *m_materials, *m_colors;
};
