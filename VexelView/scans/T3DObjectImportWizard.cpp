/*
 * Shows the plan's surfaces as tiles and starts what can be done with the selected one: another
 * place, a match to another surface, deletion. onUpdate compares the tiles with the form's
 * collection, rebuilds them when they differ and ends in Select, which sets m_selected and from it
 * the state of the buttons. Button actions go through dispatch, so they run after the click and
 * look at the selection only then. Imports are left to m_import, and a match to another surface
 * goes to the matching page as a ScanMatching::Scan.
 */
#include "VexelView/scans/T3DObjectImportWizard.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QFileInfo>
#include <QToolButton>

#include "VexelView/items/DesignedOn.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/scans/T3DObjectMatchingWizard.h"
#include "VexelView/scans/T3DObjectWidget.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Named.h"

/// Surfaces of the plan, but for teeth, which have pages of their own.
static std::vector<TSurface*> Listed(const TMainForm& form) {
    std::vector<TSurface*> listed;
    for (TObject3D* const item : form.Item3DCollection->AllItems()) {
        // The cast gives null for items that are not surfaces. Deleted objects can still be in the
        // collection, so they are sorted out here as well.
        auto* const object = dynamic_cast<TSurface*>(item);
        if (object && !object->IsDeleted() && object->GetType() != _TOOTH_OBJECT) listed.push_back(object);
    }
    return listed;
}

T3DObjectImportWizard::T3DObjectImportWizard(TMainForm& form, T3DObjectMatchingWizard& matching,
                                             doublescan::SeriesReader read, QWidget* parent)
    : TBaseWizard(parent), m_form(form), m_matching(matching), m_import(form, matching, read) {
    setObjectName("t3dobjectimportwizard");
    QVBoxLayout* const column = page::Column(this, tr("Import 3D Objects"));
    const auto button = [&](QBoxLayout* into, const char* name, const QString& text, auto act) {
        QToolButton* const made = page::Button(into, name, text);
        // What follows opens dialogs and other pages; the press must be over by then.
        connect(made, &QToolButton::clicked, this, [this, act] { dispatch(act); });
        return made;
    };
    button(column, "importObjectBtn", tr("Import"), [this] { m_import.importSTLObject(nullptr); });
    column->addWidget(patientFilesCmb = Named(new QComboBox, "patientFilesCmb"));
    patientFilesCmb->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    // activated comes only from a choice by the user, so refilling the list in onUpdate imports
    // nothing. Row 0 is a heading without data: its path is empty and is ignored. The path is read
    // before the list goes back to that row.
    connect(patientFilesCmb, QOverload<int>::of(&QComboBox::activated), this, [this](int index) {
        const QString file = patientFilesCmb->itemData(index).toString();
        patientFilesCmb->setCurrentIndex(0);
        if (!file.isEmpty()) dispatch([this, file] { m_import.importSTLObject(nullptr, file); });
    });
    if (read) button(column, "importDoubleScanBtn", tr("Double scan"), [this] { m_import.importDoubleScan(); });
    page::Section(column, "label_2", tr("3D Objects"));
    column->addLayout(listwidget_objects = new QVBoxLayout);
    listwidget_objects->setSpacing(6);
    auto* const actions = new QHBoxLayout;
    column->addLayout(actions);
    // The selection is tested when the action runs, not at the click, as the object may have gone
    // in between.
    btnMatchingDicom = button(actions, "btnMatchingDicom", tr("STL on DICOM"), [this] {
        if (m_selected) m_import.importSTLObject(m_selected);
    });
    btnMatchingSTL = button(actions, "btnMatchingSTL", tr("STL on STL"), [this] { MatchToAnother(); });
    column->addLayout(m_actions = new QVBoxLayout);
    btnDelete = button(column, "btnDelete", tr("Delete"), [this] { DeleteSelected(); });
    column->addStretch();
}

// The button lands between the matching buttons and Delete, and is kept in m_added so that Select
// can switch it with the selection. It starts enabled only if something is selected already.
void T3DObjectImportWizard::AddAction(const char* name, const QString& text, std::function<void(TSurface&)> act) {
    QToolButton* const button = page::Button(m_actions, name, text);
    button->setEnabled(m_selected);
    m_added.push_back(button);
    connect(button, &QToolButton::clicked, this, [this, act = std::move(act)] {
        dispatch([this, act] {
            if (m_selected) act(*m_selected);
        });
    });
}

void T3DObjectImportWizard::onUpdate() {
    const QStringList files = ScanImport::PatientFiles(m_form);
    patientFilesCmb->clear();
    patientFilesCmb->addItem(tr("Import from the patient's files"));
    for (const QString& file : files) patientFilesCmb->addItem(QFileInfo(file).fileName(), file);
    patientFilesCmb->setVisible(!files.isEmpty());
    const std::vector<TSurface*> listed = Listed(m_form);
    // With both ends given, std::equal compares the lengths too, so a surface added at the end
    // counts as a difference, as does another order. If nothing differs the tiles stay, and only
    // their previews are renewed below.
    const bool same =
        std::equal(listed.begin(), listed.end(), m_tiles.begin(), m_tiles.end(),
                   [](const TSurface* object, const T3DObjectWidget* tile) { return tile->Object() == object; });
    if (!same) {
        // Hiding takes the old tiles from sight at once, while deleteLater keeps them alive until
        // the event loop runs again, so a signal of a tile that is still being handled doesn't
        // lose its sender.
        for (T3DObjectWidget* const tile : m_tiles) {
            tile->hide();
            tile->deleteLater();
        }
        m_tiles.clear();
        for (TSurface* const object : listed) {
            auto* const tile = new T3DObjectWidget(m_form, *object);
            connect(tile, &T3DObjectWidget::clicked, this, [this, tile] { Select(tile); });
            listwidget_objects->addWidget(tile);
            m_tiles.push_back(tile);
        }
    }
    // Keeps the selection across a rebuild. If its object is no longer listed, the first tile
    // takes over, or nothing if there are none: with A, B and C listed and B selected, the loss of
    // B selects A.
    const auto selected = std::find_if(m_tiles.begin(), m_tiles.end(),
                                       [this](const T3DObjectWidget* tile) { return tile->Object() == m_selected; });
    Select(selected == m_tiles.end() ? (m_tiles.empty() ? nullptr : m_tiles.front()) : *selected);
    for (T3DObjectWidget* const tile : m_tiles) tile->updatePreview();
}

/// An object is about to go.
void T3DObjectImportWizard::onCustomEvent(std::any event) {
    // any_cast on a pointer gives null when the event holds something else, and the loop then ends
    // before its first step. The tile is deleted at once, not later, so that it is gone before its
    // object.
    const auto* const item = std::any_cast<TObject3D*>(&event);
    for (std::size_t i = 0; item && i < m_tiles.size(); ++i) {
        if (m_tiles[i]->Object() != *item) continue;
        delete m_tiles[i];
        m_tiles.erase(m_tiles.begin() + std::ptrdiff_t(i));
        return;
    }
}

// Null means that nothing is selected; the buttons are then all disabled.
void T3DObjectImportWizard::Select(const T3DObjectWidget* selected) {
    m_selected = selected ? selected->Object() : nullptr;
    for (T3DObjectWidget* const tile : m_tiles) tile->setSelected(tile == selected);
    btnMatchingDicom->setEnabled(m_selected && !m_selected->isTrackedObject());
    // Builds on the state set just above, and needs a second surface to match to: off with one
    // tile, on with two if the selected one isn't tracked.
    btnMatchingSTL->setEnabled(btnMatchingDicom->isEnabled() && m_tiles.size() > 1);
    btnDelete->setEnabled(m_selected);
    for (QToolButton* const button : m_added) button->setEnabled(m_selected);
}

void T3DObjectImportWizard::MatchToAnother() {
    if (!m_selected) return;
    ScanMatching::Scan scan = ScanMatching::Scan::Of(*m_selected);
    // The first other surface in the order of the tiles becomes the target: with A, B and C listed
    // and B selected, it is A. The user can choose another on the matching page.
    for (const T3DObjectWidget* const tile : m_tiles) {
        if (tile->Object() != m_selected && !scan.Onto) scan.Onto = tile->Object();
    }
    m_matching.Match(std::move(scan));
}

// The scene counts as changed only if the deletion reports that it took place.
void T3DObjectImportWizard::DeleteSelected() {
    if (m_selected && designedon::Delete({m_selected})) m_form.SetIsSceneChanged();
}
