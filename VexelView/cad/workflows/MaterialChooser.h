#pragma once

#include <QWidget>
#include <functional>

#include "VexelCAD/catalogues/MillingPreSets.h"
#include "VexelCAD/catalogues/xProductionCenterDatabase.h"

class QComboBox;
class xReconstruction;
struct WorkflowTable;

/// Whether its designs are made of a material, and the one of a workflow in the document.
bool HasMaterial(const WorkflowTable& table);
TProductionCenterMaterial MaterialOf(const xReconstruction& workflow);

/// The material of a production centre, and its colour.
class MaterialChooser : public QWidget {
    Q_OBJECT
public:
    /// `ByCenter`: the centre is chosen first, and a pre-set for the insides of crowns last; otherwise the centre
    /// stands beside its materials.
    enum Lists { ByCenter, AllMaterials };
    MaterialChooser(Lists lists, const TProductionCenterMaterial& now,
                    std::function<void(const TProductionCenterMaterial&)> chosen = {});

    const TProductionCenterMaterial& GetMaterial() const { return m_now; }
    /// None when the user chose none.
    std::optional<TMilledBottomParams> GetPreSet() const;
    /// What is to be made, by its number in the catalogue; -1: nothing that has a material. Before, all materials for
    /// crowns are offered.
    void OfferFor(int use);
    /// Whether there are any to choose from: not every installation has a catalogue.
    bool HasMaterials() const { return !m_offered.empty(); }

private:
    bool IsOffered(const TProductionCenterMaterial& material) const;
    void FillCenters();
    void FillMaterials();
    void FillPreSets();
    /// From the list of materials.
    void Take();
    void ShowColors();

    xProductionCenterDatabase m_database;
    xMillingParametersDatabase m_knownPreSets;
    std::vector<const TProductionCenterMaterial*> m_offered;  ///< as the list has them
    TProductionCenterMaterial m_now;
    const std::function<void(const TProductionCenterMaterial&)> m_chosen;
    std::optional<int> m_use;
    QComboBox *m_centers = nullptr, *m_materials, *m_colors, *m_preSets = nullptr;
};
