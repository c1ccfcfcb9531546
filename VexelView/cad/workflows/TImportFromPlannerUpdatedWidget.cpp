/*
 * Shows surfaces of the plan as tiles and returns those the user marks. It works in two ways, set
 * by m_one: a dialog from the public constructor gives any number of surfaces with the CAD type
 * picked for each, while AskForOne gives a single surface and hides the type lists. A click
 * reaches Click with the tile's place in m_tiles, which holds the choice, and the OK button
 * follows that choice.
 */
#include "VexelView/cad/workflows/TImportFromPlannerUpdatedWidget.h"

#include <QComboBox>
#include <QLabel>
#include <QPushButton>

#include "VexelView/cad/workflows/ScanImport.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/scans/T3DObjectWidget.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TileArea.h"
#include "foundation/widgets/xBackgroundOverlay.h"
#include "plan/Kinds.h"

TImportFromPlannerUpdatedWidget::TImportFromPlannerUpdatedWidget(TMainForm& form)
    : TImportFromPlannerUpdatedWidget(form, planmesh::All(form), false) {}

TImportFromPlannerUpdatedWidget::TImportFromPlannerUpdatedWidget(TMainForm& form, const std::vector<TSurface*>& objects,
                                                                 bool one)
    : QDialog(&form), m_form(form), m_one(one) {
    setObjectName("ImportFromPlannerUpdatedWidget");
    setWindowTitle(tr("Import 3D Objects"));
    auto* const column = new QVBoxLayout(this);
    if (!one) column->addWidget(new QLabel(tr("Toggle the selection of objects you wish to import.")));
    auto* const tiles = new TileArea(4);
    column->addWidget(tiles, 1);
    for (TSurface* const object : objects) {
        Tile tile{new T3DObjectWidget(form, *object), Named(new QComboBox, "cmbObjectType")};
        tile.object->hidePropertiesWidget();
        for (const TCADObjectType type : ScanImport::Offered)
            tile.type->addItem(tr(GetObjectTypeInfo(type).name), static_cast<int>(type));
        // findData gives -1 for a type the list lacks; max turns that into the first entry.
        tile.type->setCurrentIndex(std::max(0, tile.type->findData(static_cast<int>(TypeOf(*object)))));
        tile.type->setFocusPolicy(Qt::StrongFocus);
        tiles->Add(tile.object, tile.type);
        tile.type->setVisible(!one);
        // The tile isn't in m_tiles yet, so the size is the place it is about to get. A place
        // stays right when the vector grows, an address wouldn't.
        connect(tile.object, &T3DObjectWidget::clicked, this, [this, at = m_tiles.size()] { Click(at); });
        m_tiles.push_back(tile);
    }
    column->addLayout(AnswerButtons(*this, one ? QString() : tr("Import Selected")));
    findChild<QPushButton*>("okButton")->setEnabled(false);
    resize(adjustSz({1000, 600}));
}

void TImportFromPlannerUpdatedWidget::Click(std::size_t place) {
    for (std::size_t i = 0; i < m_tiles.size(); ++i) {
        Tile& tile = m_tiles[i];
        // With m_one the clicked tile is chosen, even if it was before, and the others are
        // dropped. Otherwise only the clicked one flips: a click on the first of {yes, no, yes}
        // leaves {no, no, yes}.
        tile.chosen = i == place ? m_one || !tile.chosen : !m_one && tile.chosen;
        tile.object->setSelected(tile.chosen);
    }
    findChild<QPushButton*>("okButton")->setEnabled(std::ranges::any_of(m_tiles, &Tile::chosen));
}

/// What the plan calls it, and the side on which its teeth are seen: the name alone doesn't tell the jaw.
TCADObjectType TImportFromPlannerUpdatedWidget::TypeOf(const TSurface& object) const {
    using plan::Kind;
    const plan::KindInfo& known = plan::InfoOf(object.GetName());
    const bool isOther = known.kind == Kind::OtherJaw || known.kind == Kind::OtherWaxup;
    const double up = planmesh::Facing(object.GetPolyObjectVTK()->Mesh()).z;
    constexpr double clear = 0.2;
    // Teeth that clearly face down (z below -0.2) make it an upper one, above 0.2 a lower one. In
    // between the plan decides: for a maxilla plan and OtherJaw with z = 0.1, true != true gives
    // false, so lower.
    const bool upper = std::abs(up) > clear ? up < 0 : m_form.IsMaxillaOrientation() != isOther;
    const TCADObjectType type{upper ? known.upper : known.lower};
    // A type that the lists don't offer becomes Generic.
    return std::ranges::count(ScanImport::Offered, type) ? type : TCADObjectType::Generic;
}

std::vector<std::pair<const TSurface*, TCADObjectType>> TImportFromPlannerUpdatedWidget::showDialog() {
    const auto dimmed = xBackgroundOverlay::ShowScoped(&m_form, 0.5);
    std::vector<std::pair<const TSurface*, TCADObjectType>> chosen;
    if (exec() != Accepted) return chosen;
    // A tile whose widget has no surface to give is skipped, even when chosen.
    for (const Tile& tile : m_tiles)
        if (tile.chosen && tile.object->Object())
            chosen.emplace_back(tile.object->Object(), TCADObjectType(tile.type->currentData().toInt()));
    return chosen;
}

const TSurface* TImportFromPlannerUpdatedWidget::AskForOne(TMainForm& form, const QString& title,
                                                           const std::vector<TSurface*>& objects) {
    TImportFromPlannerUpdatedWidget dialog(form, objects, true);
    dialog.setWindowTitle(title);
    // The last surface is preselected, so OK works at once. With no surfaces the size less one
    // would wrap around; OK then stays disabled.
    if (!objects.empty()) dialog.Click(objects.size() - 1);
    const auto chosen = dialog.showDialog();
    return chosen.empty() ? nullptr : chosen.front().first;
}
