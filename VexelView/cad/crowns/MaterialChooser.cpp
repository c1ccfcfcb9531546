/*
 * Two boxes in a row, one for the material and one for its color, filled from the database of
 * production centers. The current choice is held in m_now; each choice by the user updates it and
 * hands it to the callback. In both boxes the last entry stands for none.
 */
#include "VexelView/cad/crowns/MaterialChooser.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <algorithm>

#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"

MaterialChooser::MaterialChooser(const TProductionCenterMaterial& now,
                                 std::function<void(const TProductionCenterMaterial&)> chosen)
    : m_now(now), m_chosen(std::move(chosen)) {
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    const auto add = [row](const char* label, const QString& text, const char* name) {
        auto* const column = new QVBoxLayout;
        row->addLayout(column, 1);
        page::Text(column, label, text);
        auto* const box = Named(new QComboBox, name);
        box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        column->addWidget(box);
        return box;
    };
    m_materials = add("lblMaterialLibrary", tr("Material Library"), "cmbMaterialLibrary");
    m_colors = add("lblMaterialColor", tr("Color"), "cmbMaterialColor");
    if (const Status loaded = m_centers.LoadDatabase(); !loaded) qWarning("%s", loaded.error().text.c_str());
    // The list keeps pointers into the materials of m_centers, so that database must not be
    // reloaded while the chooser is in use.
    for (const auto& center : m_centers.GetProductionCenters())
        for (const TProductionCenterMaterial& one : center.Materials)
            if (std::ranges::count(one.AllowedReconstructionDesigns, xProductionCenterDatabase::CrownBridge) > 0)
                m_offered.push_back(&one);
    for (const TProductionCenterMaterial* const one : m_offered)
        m_materials->addItem(one->MaterialName + ", " + one->ProductionCenterName);
    m_materials->addItem(tr("None"));
    const auto known = std::ranges::find_if(m_offered, [&](const TProductionCenterMaterial* one) {
        return one->ProductionCenterId == now.ProductionCenterId && one->MaterialId == now.MaterialId;
    });
    // If the material isn't offered, the search ends behind the last one, which is the place of
    // "None": with five materials, that is 5.
    m_materials->setCurrentIndex(static_cast<int>(known - m_offered.begin()));
    ShowColors();
    setVisible(!m_offered.empty());
    // Qt emits this signal only for choices by the user, so setting the index in code doesn't call
    // the callback.
    connect(m_materials, qOverload<int>(&QComboBox::activated), this, [this](int place) {
        const bool none = place >= static_cast<int>(m_offered.size());
        // Copies the whole material, including its preset color, so a color chosen for the
        // previous one is dropped. The color box has to be filled again before the callback runs.
        m_now = none ? TProductionCenterMaterial() : *m_offered[place];
        ShowColors();
        m_chosen(m_now);
    });
    connect(m_colors, qOverload<int>(&QComboBox::activated), this, [this](int place) {
        // With three colors, places 0 to 2 are colors and 3 is "None", stored as -1.
        m_now.SelectedMaterialColor = place < m_now.MaterialColors.size() ? place : -1;
        m_chosen(m_now);
    });
}

void MaterialChooser::ShowColors() {
    m_colors->clear();
    m_colors->addItems(m_now.MaterialColors);
    m_colors->addItem(tr("None"));
    const int color = m_now.SelectedMaterialColor;
    // Reverses that: -1 with three colors selects place 3, the last of four entries.
    m_colors->setCurrentIndex(color < 0 ? m_colors->count() - 1 : color);
}
