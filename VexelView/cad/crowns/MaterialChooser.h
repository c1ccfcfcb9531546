#pragma once

#include <QWidget>
#include <functional>

#include "VexelCAD/catalogues/xProductionCenterDatabase.h"

class QComboBox;

/// The material of a production centre for the crowns, and its colour. Hidden where there is no catalogue.
class MaterialChooser : public QWidget {
    Q_OBJECT
public:
    MaterialChooser(const TProductionCenterMaterial& now, std::function<void(const TProductionCenterMaterial&)> chosen);

private:
    void ShowColors();

    xProductionCenterDatabase m_centers;
    std::vector<const TProductionCenterMaterial*> m_offered;
    TProductionCenterMaterial m_now;
    const std::function<void(const TProductionCenterMaterial&)> m_chosen;
    QComboBox *m_materials, *m_colors;
};
