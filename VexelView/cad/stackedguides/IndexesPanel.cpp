/*
 * Places, resizes and removes the abutment indexes of the carrier guide. Each edit goes through
 * Apply, which ends the tool, changes the design and calls Follow to refill the list and start the
 * tool again with the indexes that now stand. Selecting a row runs the other way: ShowSizes loads
 * the sizes of that index into the number fields. List rows match the order of Design().indexes,
 * while acts use the indexes' own numbers.
 */
#include "VexelView/cad/stackedguides/IndexesPanel.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/reconstructions/stackedguides/AbutmentIndexes.h"
#include "VexelCAD/tools/stackedguides/xVadoraPluginAbutmentIndexesWidget.h"
#include "VexelView/cad/stackedguides/PlacedList.h"
#include "VexelView/cad/workflows/StepTool.h"

using namespace StackedGuideWorkflow;
using IndexesTool = xVadoraPluginAbutmentIndexesWidget;

IndexesPanel::IndexesPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : StackedPanel(workflow, form, parent), m_list(new PlacedList("lstAbutmentIndexes", *m_items)) {
    m_params.AddAbutmentIndex.InvokeCallback = [this] { dispatch([this] { Place(); }); };
    m_params.ApplyToAll.InvokeCallback = [this] { dispatch([this] { Resize(true); }); };
    // Editing any of the three numbers resizes the selected index alone; the others follow only
    // through ApplyToAll.
    for (auto* const number : {&m_params.Length, &m_params.Width, &m_params.Height})
        number->ChangedCallback = [this](float, float) { dispatch([this] { Resize(false); }); };
    m_params.RemoveLastAbutmentIndex.InvokeCallback = [this] {
        Remove(tr("Remove Last Abutment Index"), [](int row, int rows) { return row == rows - 1; });
    };
    m_params.RemoveSelectedAbutmentIndex.InvokeCallback = [this] {
        Remove(tr("Remove Abutment Index"), [this](int row, int) { return row == m_list->currentRow(); });
    };
    m_params.RemoveAllAbutmentIndexes.InvokeCallback = [this] {
        Remove(tr("Remove All Abutment Indexes"), [](int, int) { return true; });
    };
    // Connected before Follow fills the list, since ShowSizes runs only through this signal.
    connect(m_list, &QListWidget::currentRowChanged, this, [this] { ShowSizes(); });
    AddControls(m_params);
    m_items->addStretch();
    Follow();
}

// The tool's callbacks hold this panel, so it ends before anything else goes. The controls are
// deleted here while m_params still exists.
IndexesPanel::~IndexesPanel() {
    EndStepTool<IndexesTool>();
    MarkChosen(Index, 0);
    for (QWidget* const controls : m_controls) delete controls;
}

TVadoraPluginAbutmentIndexParams IndexesPanel::Sizes() const {
    return {m_params.Length.Value, m_params.Width.Value, m_params.Height.Value, Design().isReduction};
}

/// Pressed again it is given up.
void IndexesPanel::Place() {
    auto* const tool = FindStepTool<IndexesTool>();
    if (!tool) return;
    if (tool->IsPlacing()) return tool->EndPlacing();
    const stacked::GuideLevels levels = LevelsOf(Design());
    const ml::vec3d up = levels.Reduction.z, plane = levels.Reduction.origin + up * levels.Carrier;
    // Drops the picked point onto the carrier plane along up, which must have unit length. With up
    // (0, 0, 1) and the plane at height 2, a pick at (4, 5, 3.5) lies 1.5 above it and becomes (4,
    // 5, 2).
    tool->Fit = [=](const ml::vec3d& picked) { return ml::frame::upright(picked - up * dot(picked - plane, up), up); };
    tool->Placed = [this](const ml::frame& place) {
        dispatch([=, this] { Apply(tr("Add Abutment Index"), AddIndex(Sizes(), place)); });
    };
    // The preview mesh is made in the identity frame, so it carries no position of its own.
    // Without a carrier object there is nothing to place on, and placing doesn't start.
    const ml::frame own{{}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    if (xMeshLabel* const carrier = Find(Carrier))
        tool->Place({MeshPtr(stacked::MakeIndex(Sizes(), own))}, {carrier->GetActor()}, up);
}

void IndexesPanel::Resize(bool all) {
    const auto indexes = Design().indexes;
    std::vector<int> numbers;
    // With no selection currentRow() is -1 and matches no row, so unless all are meant the list
    // stays empty and the design isn't changed.
    for (int row = 0; row < std::ssize(indexes); ++row)
        if (all || row == m_list->currentRow()) numbers.push_back(indexes[row].number);
    if (!numbers.empty()) Apply(tr("Abutment Indexes"), ResizeIndexes(numbers, Sizes()));
}

void IndexesPanel::Remove(const QString& what, const std::function<bool(int row, int rows)>& goes) {
    dispatch([=, this] {
        const auto indexes = Design().indexes;
        const int rows = static_cast<int>(indexes.size());
        std::vector<int> numbers;
        for (int row = 0; row < rows; ++row)
            if (goes(row, rows)) numbers.push_back(indexes[row].number);
        Apply(what, RemoveIndexes(numbers));
    });
}

void IndexesPanel::Apply(const QString& what, const Act<StackedGuideDesign>& act) {
    EndStepTool<IndexesTool>();  // its handles stand at objects that may go
    Change(what, {act});
    Follow();
}

void IndexesPanel::ShowSizes() {
    const auto indexes = Design().indexes;
    const int row = m_list->currentRow();
    if (row < 0 || row >= std::ssize(indexes)) return;
    MarkChosen(Index, indexes[row].number);
    // Loading these must not run ChangedCallback: Resize would then write a mix to the selected
    // index, such as its own length with the width and height of the row selected before.
    m_params.SetLengthEmit(indexes[row].sizes.Length, false);
    m_params.SetWidthEmit(indexes[row].sizes.Width, false);
    m_params.SetHeightEmit(indexes[row].sizes.Height, false);
}

void IndexesPanel::Follow() {
    QStringList names;
    std::vector<PlacingTool::Parts> standing;
    for (const StackedIndex& one : Design().indexes) {
        names << tr("Abutment Index") + ' ' + QString::number(one.number);
        // An index without an object in the scene is still listed, but the tool doesn't get it.
        if (xMeshLabel* const index = Find(Index, one.number)) standing.push_back({index});
    }
    m_list->Show(names);
    if (auto* const tool = StartStepTool<IndexesTool>(Find(Carrier))) tool->SetStanding(standing);
    m_params.SetApplyToAllEnable(names.size() > 1);
    m_params.SetRemoveLastAbutmentIndexEnable(!names.isEmpty());
    m_params.SetRemoveSelectedAbutmentIndexEnable(!names.isEmpty());
    m_params.SetRemoveAllAbutmentIndexesEnable(!names.isEmpty());
}
