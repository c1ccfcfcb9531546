/*
 * Offers the materials of the production centre catalogue in combo boxes and keeps the chosen one
 * as a copy in m_now. With ByCenter the centre decides which materials are listed, and the
 * material decides the colours and pre-sets. Take carries the selected material into m_now,
 * refills the lists that depend on it and tells the owner. MaterialOf, apart from the widget, gets
 * the material out of a workflow's designs.
 */
#include "VexelView/cad/workflows/MaterialChooser.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <algorithm>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"

static constexpr auto element = "ProductionCenterMaterial";

bool HasMaterial(const WorkflowTable& table) {
    return std::ranges::any_of(table.kind->fields, [](const auto& field) { return field.name == QString(element); });
}

/// Several kinds of designs have one. All know it as projects do.
TProductionCenterMaterial MaterialOf(const xReconstruction& workflow) {
    TProductionCenterMaterial material;
    const auto designs = workflow.Take();
    for (const DesignKind::Field& field : workflow.GetTable().kind->fields)
        if (field.name == QString(element) && !designs.empty()) {
            QDomDocument document;
            QDomElement parent = document.createElement("Design");
            // Writes the field into a scratch document and reads it back, so that no particular
            // type of design has to be known here. The first design speaks for all; without any,
            // the material stays as constructed.
            field.write(*designs.front(), document, parent, nullptr);
            material.Read(parent.firstChildElement(element));
        }
    return material;
}

bool MaterialChooser::IsOffered(const TProductionCenterMaterial& material) const {
    // One matching use is enough. Until OfferFor has set `m_use`, any crown matches.
    return std::ranges::any_of(material.AllowedReconstructionDesigns, [this](int use) {
        return m_use ? use == *m_use : xProductionCenterDatabase::IsCrown(use);
    });
}

MaterialChooser::MaterialChooser(Lists lists, const TProductionCenterMaterial& now,
                                 std::function<void(const TProductionCenterMaterial&)> chosen)
    : m_knownPreSets(xDocument::GetInstance()->GetRoot()), m_now(now), m_chosen(std::move(chosen)) {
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
        FillCenters();
        // `activated` comes only from the user's choice, so filling the lists in code doesn't call
        // the owner.
        connect(m_centers, qOverload<int>(&QComboBox::activated), this, [this] {
            FillMaterials();
            Take();
        });
    }
    m_materials =
        add("lblProductionCenterMaterialLibrary", tr("Material Library"), "cmbProductionCenterMaterialLibrary");
    m_colors = add("lblProductionCenterColor", tr("Color"), "cmbProductionCenterColor");
    if (lists == ByCenter) {
        m_preSets = add("lblPreSetLibrary", tr("Pre-Set Library"), "cmbPreSetLibrary");
        m_knownPreSets.Load();
    }
    // These show m_now without changing it, so a material that isn't offered is kept, with None
    // selected, until the user chooses or OfferFor drops it.
    FillMaterials();
    ShowColors();
    FillPreSets();
    connect(m_materials, qOverload<int>(&QComboBox::activated), this, &MaterialChooser::Take);
    connect(m_colors, qOverload<int>(&QComboBox::activated), this, [this](int place) {
        // The row after the colours is None. With two colours, rows 0 and 1 are stored as they are
        // and row 2 becomes -1.
        m_now.SelectedMaterialColor = place < m_now.MaterialColors.size() ? place : -1;
        if (m_chosen) m_chosen(m_now);
    });
}

// Needs a chooser made with ByCenter, since FillCenters works on the list of centres.
void MaterialChooser::OfferFor(int use) {
    m_use = use;
    FillCenters();
    FillMaterials();
    // The None row has the index m_offered.size(), so a smaller one means that the present
    // material fits the new use. Otherwise Take clears it and tells the owner.
    const bool isOffered = m_materials->currentIndex() < static_cast<int>(m_offered.size());
    if (m_now.IsChosen() && !isOffered) Take();
}

void MaterialChooser::FillCenters() {
    m_centers->clear();
    for (const auto& center : m_database.GetProductionCenters())
        if (std::ranges::any_of(center.Materials, [this](const auto& one) { return IsOffered(one); }))
            m_centers->addItem(center.DisplayString, center.Id);
    m_centers->addItem(tr("None"), -1);
    // A centre that isn't listed gives -1, and None, the last row, is selected instead.
    const int own = m_centers->findData(m_now.ProductionCenterId);
    m_centers->setCurrentIndex(own < 0 ? m_centers->count() - 1 : own);
}

/// Those for the material, or for none in particular.
void MaterialChooser::FillPreSets() {
    if (!m_preSets) return;
    m_preSets->clear();
    for (const auto id : m_knownPreSets.GetIds()) {
        const MillingPreSet& one = *m_knownPreSets.Find(id);
        if (one.ProductionCenterId == m_now.ProductionCenterId && one.MaterialId == m_now.MaterialId)
            m_preSets->addItem(one.GetDescription(), id);
    }
    m_preSets->addItem(tr("None"));
    // The choice starts at None again after each change of material, since the former pre-set may
    // not belong to the new one.
    m_preSets->setCurrentIndex(m_preSets->count() - 1);
}

// A copy, which stays valid when the lists are refilled. Without a list of pre-sets there is none.
std::optional<TMilledBottomParams> MaterialChooser::GetPreSet() const {
    const MillingPreSet* const chosen =
        m_preSets ? m_knownPreSets.Find(m_preSets->currentData().toULongLong()) : nullptr;
    return chosen ? std::optional<TMilledBottomParams>(*chosen) : std::nullopt;
}

// Fills m_offered and the rows side by side, so that row i is m_offered[i] and None follows at
// m_offered.size(). The pointers lead into m_database, which must stay unchanged as long as they
// are used.
void MaterialChooser::FillMaterials() {
    m_offered.clear();
    m_materials->clear();
    for (const auto& center : m_database.GetProductionCenters())
        for (const TProductionCenterMaterial& one : center.Materials) {
            // Without a list of centres the materials of all centres are taken, and each row names
            // its centre.
            if (!IsOffered(one) || (m_centers && m_centers->currentData().toInt() != center.Id)) continue;
            m_offered.push_back(&one);
            m_materials->addItem(m_centers ? one.MaterialName : one.MaterialName + ", " + one.ProductionCenterName);
        }
    m_materials->addItem(tr("None"));
    const auto own = std::ranges::find_if(m_offered, [this](const TProductionCenterMaterial* one) {
        return one->ProductionCenterId == m_now.ProductionCenterId && one->MaterialId == m_now.MaterialId;
    });
    // When nothing matches, the difference is the size of m_offered, which is the None row: with
    // three materials offered, index 3.
    m_materials->setCurrentIndex(static_cast<int>(own - m_offered.begin()));
}

void MaterialChooser::Take() {
    // The cast turns an index of -1 into a huge number, so no selection counts as None too.
    const auto place = static_cast<std::size_t>(m_materials->currentIndex());
    m_now = place < m_offered.size() ? *m_offered[place] : TProductionCenterMaterial();
    ShowColors();
    FillPreSets();
    if (m_chosen) m_chosen(m_now);
}

void MaterialChooser::ShowColors() {
    m_colors->clear();
    m_colors->addItems(m_now.MaterialColors);
    m_colors->addItem(tr("None"));
    const int color = m_now.SelectedMaterialColor;
    m_colors->setCurrentIndex(color < 0 ? m_colors->count() - 1 : color);
}
