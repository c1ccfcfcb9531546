#include "VexelView/cad/workflows/MaterialChooser.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <algorithm>

#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"

static bool IsOffered(const TProductionCenterMaterial& material) {
    return std::ranges::count(material.AllowedReconstructionDesigns, xProductionCenterDatabase::CrownBridge) > 0;
}

MaterialChooser::MaterialChooser(Lists lists, const TProductionCenterMaterial& now,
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
    if (const Status loaded = m_database.LoadDatabase(); !loaded) qWarning("%s", loaded.error().text.c_str());
    if (lists == ByCenter) {
        m_centers = add("lblProductionCenterLibrary", tr("Production Center"), "cmbProductionCenterLibrary");
        for (const auto& center : m_database.GetProductionCenters())
            if (std::ranges::any_of(center.Materials, IsOffered)) m_centers->addItem(center.DisplayString, center.Id);
        m_centers->addItem(tr("None"), -1);
        const int own = m_centers->findData(now.ProductionCenterId);
        m_centers->setCurrentIndex(own < 0 ? m_centers->count() - 1 : own);
        connect(m_centers, qOverload<int>(&QComboBox::activated), this, [this] {
            FillMaterials();
            Take();
        });
    }
    m_materials =
        add("lblProductionCenterMaterialLibrary", tr("Material Library"), "cmbProductionCenterMaterialLibrary");
    m_colors = add("lblProductionCenterColor", tr("Color"), "cmbProductionCenterColor");
    FillMaterials();
    const auto known = std::ranges::find_if(m_offered, [&](const TProductionCenterMaterial* one) {
        return one->ProductionCenterId == now.ProductionCenterId && one->MaterialId == now.MaterialId;
    });
    m_materials->setCurrentIndex(static_cast<int>(known - m_offered.begin()));
    ShowColors();
    connect(m_materials, qOverload<int>(&QComboBox::activated), this, &MaterialChooser::Take);
    connect(m_colors, qOverload<int>(&QComboBox::activated), this, [this](int place) {
        m_now.SelectedMaterialColor = place < m_now.MaterialColors.size() ? place : -1;
        if (m_chosen) m_chosen(m_now);
    });
}

void MaterialChooser::FillMaterials() {
    m_offered.clear();
    m_materials->clear();
    for (const auto& center : m_database.GetProductionCenters())
        for (const TProductionCenterMaterial& one : center.Materials) {
            if (!IsOffered(one) || (m_centers && m_centers->currentData().toInt() != center.Id)) continue;
            m_offered.push_back(&one);
            m_materials->addItem(m_centers ? one.MaterialName : one.MaterialName + ", " + one.ProductionCenterName);
        }
    m_materials->addItem(tr("None"));
}

void MaterialChooser::Take() {
    const auto place = static_cast<std::size_t>(m_materials->currentIndex());
    m_now = place < m_offered.size() ? *m_offered[place] : TProductionCenterMaterial();
    ShowColors();
    if (m_chosen) m_chosen(m_now);
}

void MaterialChooser::ShowColors() {
    m_colors->clear();
    m_colors->addItems(m_now.MaterialColors);
    m_colors->addItem(tr("None"));
    const int color = m_now.SelectedMaterialColor;
    m_colors->setCurrentIndex(color < 0 ? m_colors->count() - 1 : color);
}
