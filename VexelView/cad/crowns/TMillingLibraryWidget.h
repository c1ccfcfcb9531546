#pragma once

#include <QDialog>

#include "VexelCAD/catalogues/MillingPreSets.h"
#include "VexelCAD/catalogues/xProductionCenterDatabase.h"
#include "VexelView/cad/crowns/BottomsPanel.h"

class QComboBox;
class QLineEdit;
class QListWidget;

/// The pre-sets for the insides of crowns. Each change is saved at once.
class TMillingLibraryWidget : public QDialog {
    Q_OBJECT
public:
    explicit TMillingLibraryWidget(QWidget* parent);
    ~TMillingLibraryWidget() override;

private:
    using Id = xMillingParametersDatabase::Id;

    std::optional<Id> Selected() const;
    void Load(std::optional<Id> selected);
    void Show();
    /// Once the user has named it.
    void Add(const MillingPreSet& preSet, bool isMaterialFixed);
    void Save();
    void Delete();
    void Store(std::optional<Id> selected);
    /// The widest limits for a pre-set of no material.
    TProductionCenterMaterial Material() const;

    xMillingParametersDatabase m_preSets;
    TCrownBottomWidgetParams m_params;
    xProductionCenterDatabase m_centers;
    QComboBox* m_materials;  ///< with the numbers of centre and material
    QListWidget* m_list;
    QLineEdit *m_material, *m_laboratory;
    QWidget* m_controls;  ///< reads the parameters as long as it lives
    std::vector<QWidget*> m_forOne;
};

/// Takes a pre-set for the material, or for none in particular, keeps the present values as a new one, and opens the
/// library of them.
class MillingPreSetChooser : public QWidget {
    Q_OBJECT
public:
    MillingPreSetChooser(const TProductionCenterMaterial& material, std::function<TMilledBottomParams()> present,
                         std::function<void(const TMilledBottomParams&)> chosen);
    void SetMaterial(const TProductionCenterMaterial& material) {
        m_material = material;
        Load();
    }

private:
    void Load();
    void Save();

    TProductionCenterMaterial m_material;
    std::function<TMilledBottomParams()> m_present;
    std::function<void(const TMilledBottomParams&)> m_chosen;
    QComboBox* m_names;
};
