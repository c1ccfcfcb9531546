/*
 * Builds four sandbox panels: primitives are united, separate teeth become one object, crowns are
 * joined with roots, and contour volumes are drawn and turned into surfaces. The panels derive
 * from WithButtons, which passes button presses through dispatch. Between presses they remember
 * objects by id and look these up in the document again, because an object may be gone by then.
 * The first two panels share Unite, which computes a mesh in a job and then changes the document
 * in one undo step. After a change the panels read their charts, lists and button states from the
 * document again instead of adjusting them piece by piece.
 */
#include "VexelView/cad/sandbox/MergePanels.h"

#include <vtkImageData.h>

#include <QComboBox>
#include <QLabel>
#include <QMenu>
#include <QRegularExpression>
#include <QToolButton>
#include <QVBoxLayout>
#include <array>
#include <cmath>
#include <map>
#include <set>

#include "VexelCAD/document/objects/JawOf.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/registration/xMeshAlignmentWidget.h"
#include "VexelCAD/tools/voxels/xDatasetResampleWidget.h"
#include "VexelCAD/views/xMementoViewLayout.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelView/cad/crowns/CrownRootMenu.h"
#include "VexelView/cad/libraries/CustomObjects.h"
#include "VexelView/cad/sandbox/ObjectToolPanel.h"
#include "VexelView/cad/teeth/choice/TSelectTeethWidget.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

namespace {

constexpr TCADObjectType Primitive{131}, MergedTeeth{152}, Contoured{183};
// Not to be mixed up with MergedTeeth: 152 is given to the one object that Unite makes of several
// teeth, while 109 is looked for as a single tooth joined with its root. It is an int because it
// goes into the int sets of FindMeshes and is compared with a cast type in IsMerged.
constexpr int MergedTooth = 109;

xDocument& Doc() {
    return *xDocument::GetInstance();
}

QString NameOf(TCADObjectType type) {
    return sandboxobjects::NextName(xDocument::GetObjectTypes().value(static_cast<int>(type)));
}

// The cast is unchecked, so callers may pass only types whose objects are xMeshLabel. Contoured
// objects are xVolumeLabel and are therefore looked up with sandboxobjects::Find(IsContoured). The
// order is that of Find; who needs another one sorts the result.
std::vector<xMeshLabel*> FindMeshes(const std::set<int>& types) {
    std::vector<xMeshLabel*> meshes;
    for (xVisualObject* const object : sandboxobjects::Find())
        if (types.count(static_cast<int>(object->GetType()))) meshes.push_back(static_cast<xMeshLabel*>(object));
    return meshes;
}

// Callers keep an xUndoStep open around this, so that the addition belongs to the step they have
// named.
void AddObject(const std::shared_ptr<xVisualObject>& object) {
    object->SetObjectEditingFlags(15);
    Doc().AddVisualObject(object, true);
}

/// All as one new object, which takes their place when `hides`.
void Unite(const std::vector<xMeshLabel*>& parts, TCADObjectType type, const QString& what, bool hides) {
    // The bodies keep the meshes alive, as the job gets bare pointers to them; they have to
    // outlast RunWithProgress. Parts must not be empty, because the first one is read below; both
    // callers check that before.
    std::vector<MeshPtr> bodies;
    for (const xMeshLabel* const part : parts) bodies.push_back(PatientMesh(*part));
    const auto united = RunWithProgress(what, [&](Job& job) {
        std::vector<xPolyData*> all;
        for (const MeshPtr& body : bodies) all.push_back(body.get());
        return UniteAll(all, job);
    });
    // A job that did not succeed ends here, before the document is touched: nothing is added and
    // no part is hidden.
    if (!Succeeded(united, what)) return;
    const auto object =
        std::make_shared<xMeshLabel>(NameOf(type), type, Doc().GetFirstAvailableObjectId(), united->get());
    // The first part decides the jaw of the whole, even when the others belong to the opposite
    // one.
    SetJaw(*object, parts.front()->GetMaxilla());
    {
        // Adding the new object and hiding the parts share one step, so that a single undo
        // reverses both. The block closes the step before the repaint.
        auto& history = *xDocument::GetUndoManager();
        const xUndoStep step(&history, what);
        AddObject(object);
        // The parts are hidden and not deleted, through an undo entry for each. Primitives are
        // united without this and stay visible.
        if (hides)
            for (xMeshLabel* const part : parts)
                history.Add(part, std::make_unique<xVisualObjectVisibleUndo>(part, false, nullptr));
    }
    xDocument::GetDocumentState()->SceneRepaint();
}

/// A column of buttons over the controls for one object.
class WithButtons : public QWidget, public qv::enable_dispatch_t {
public:
    explicit WithButtons(QWidget* parent) : QWidget(parent), m_column(new QVBoxLayout(this)) {
        m_column->setContentsMargins(0, 0, 0, 0);
    }

protected:
    // Without a row the button goes into the column, below what is there already. The press is
    // copied into the connection and may run as long as the panel exists, so whatever it captures
    // by reference has to live as long.
    QToolButton* Button(const char* name, const QString& text, const std::function<void()>& press,
                        QBoxLayout* row = nullptr) {
        QToolButton* const button = page::Button(row ? row : m_column, name, text);
        connect(button, &QToolButton::clicked, this, [this, press] { dispatch(press); });
        return button;
    }
    QVBoxLayout* const m_column;
};

// Tells the primitives that were there when it was opened from those added since. Duplicate Last
// and the two Remove buttons touch the added ones, whereas Merge takes the visible primitives of
// both sorts. The united object is a Primitive with a new id, so it counts as added too and can be
// removed here.
class PrimitivesPanel : public WithButtons, private IxObjectsChangeEvent {
public:
    PrimitivesPanel(TMainForm& form, QWidget* parent) : WithButtons(parent) {
        // Has to come before the buttons can add anything: what is recorded here is out of reach
        // of the Remove buttons.
        for (const xMeshLabel* const known : Primitives()) m_known.insert(known->GetId());
        // A negative id means that nothing was added, so there is nothing to open. m_placing is
        // still unset at this point; the presses read it later, when the constructor has made it.
        // The form is held by reference and must outlive the panel.
        Button("btnAdd", tr("Add"), [this, &form] {
            if (const int id = CustomObjects::AddPrimitive(form, Primitive, NameOf(Primitive)); id >= 0)
                m_placing->Open(id);
        });
        m_ofAdded[0] = Button("btnDuplicateLast", tr("Duplicate Last"), [this] {
            const auto added = Added();
            if (added.empty()) return;
            // The name is made before the copy is in the document, so the copy cannot influence
            // it. DuplicateVisualObject takes an index but returns an id, hence the two different
            // lookups.
            const QString name = NameOf(Primitive);
            const int id = Doc().DuplicateVisualObject(Doc().GetVisualObjectIndex(added.back()), true, true);
            if (xVisualObject* const copy = Doc().GetVisualObjectById(id)) {
                // The copy gets a name of its own, and any display text taken over from its source
                // is cleared.
                copy->SetDisplayText({});
                copy->SetName(name);
                m_placing->Open(id);
            }
        });
        m_ofAdded[1] = Button("btnRemoveLast", tr("Remove Last"), [this] { Remove(true); });
        m_ofAdded[2] = Button("btnRemoveAll", tr("Remove All"), [this] { Remove(false); });
        // The number is checked again at the press, since the enabled state of the button may lag
        // behind the document.
        m_merge = Button("btnMerge", tr("Merge All Visible Geometric Primitives"), [] {
            if (const auto seen = Visible(); seen.size() > 1) Unite(seen, Primitive, tr("Merge Objects"), false);
        });
        // Registering reports later changes only, so UpdateButtons is called once by hand for the
        // first state. The destructor has to unregister.
        xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
        UpdateButtons();
        m_column->addWidget(m_placing = new ObjectToolPanel(
                                {.kind = xMeshAlignmentWidget::Kind,
                                 .suits = [](const xVisualObject& one) { return one.GetType() == Primitive; },
                                 .nothing = tr("Add a primitive first. It is laid onto other objects here.")},
                                this),
                            1);
    }
    // The document state may be gone before the panel, hence the check.
    ~PrimitivesPanel() override {
        if (const auto& state = xDocument::GetDocumentState()) state->xObjectsChangeEventSource::Unregister(this);
    }

private:
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override {
        dispatch([this] { UpdateButtons(); });
    }
    // Of the properties, visibility alone matters to the buttons, because Merge needs at least two
    // visible primitives.
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject*, TVisualObjectProperty property) override {
        if (property == TVisualObjectProperty::Visibility) dispatch([this] { UpdateButtons(); });
    }
    void UpdateButtons() {
        const bool any = !Added().empty();
        for (QToolButton* const button : m_ofAdded) button->setEnabled(any);
        m_merge->setEnabled(Visible().size() > 1);
    }
    static std::vector<xMeshLabel*> Primitives() {
        auto all = FindMeshes({static_cast<int>(Primitive)});
        // Sorted by id, so that "last" means the highest id, whatever order the document keeps its
        // objects in.
        std::ranges::sort(all, {}, &xMeshLabel::GetId);
        return all;
    }
    static std::vector<xMeshLabel*> Visible() {
        auto seen = Primitives();
        std::erase_if(seen, [](const xMeshLabel* one) { return !one->GetVisibility(); });
        return seen;
    }
    /// Since the step was opened.
    std::vector<xMeshLabel*> Added() const {
        // With 3 and 5 known and 3, 5, 8 and 9 in the document, this gives 8 and 9: Remove Last
        // takes 9, Remove All takes both, and 3 and 5 stay.
        auto added = Primitives();
        std::erase_if(added, [this](const xMeshLabel* one) { return m_known.count(one->GetId()) > 0; });
        return added;
    }
    void Remove(bool last) {
        const auto added = Added();
        if (added.empty()) return;
        // For the last one the range is just the final element; end() - 1 is valid because an
        // empty list has returned above.
        std::vector<xVisualObject*> gone(last ? added.end() - 1 : added.begin(), added.end());
        const xUndoStep step(xDocument::GetUndoManager().get(),
                             last ? tr("Remove Last Object") : tr("Remove All Objects"));
        Doc().DeleteVisualObjects(gone, true);
        xDocument::GetDocumentState()->SceneRepaint();
    }

    std::set<int> m_known;
    std::array<QToolButton*, 3> m_ofAdded;
    QToolButton* m_merge;
    ObjectToolPanel* m_placing;
};

/// By the number in its name; 0: it has none.
int ToothOf(const xVisualObject& object) {
    // The first run of digits counts: "Crown 36 - 2" gives "36". As it is read from the display
    // text, renaming an object can move it to another tooth, and an object that yields 0 is left
    // off the charts.
    static const QRegularExpression number("\\d+");
    return TTeethUtil::ToFdi(number.match(object.GetDisplayText()).captured());
}

/// By charts. A tooth may be there twice: joined with its root, and as it was separated.
class MergeTeethPanel : public WithButtons {
public:
    // Two things decide what is merged: the selection of the chart says which teeth, and the front
    // id in m_teeth says which object stands for a tooth. The chart and the select buttons change
    // the first, the context menu and the kind buttons the second. Both ways end in ShowChosen,
    // which brings the scene and the Merge button in line.
    explicit MergeTeethPanel(QWidget* parent) : WithButtons(parent) {
        m_nothing = page::Text(m_column, "lblNothing",
                               tr("There are no single teeth here. Import them from the reconstruction that separated "
                                  "them."));
        m_nothing->setWordWrap(true);
        m_help = page::Text(m_column, "lblHelp", {});
        m_help->setWordWrap(true);
        m_column->addWidget(m_chart = new TSelectTeethWidget(false, this));
        m_chart->SelectionChanged = [this] { ShowChosen(); };
        m_chart->ToothMenu = [this](int tooth) { AskForKind(tooth); };
        QHBoxLayout* row = nullptr;
        // Places the buttons in pairs: a new row begins when there is none yet or the present one
        // holds two. The row is shared by reference during construction, while the press keeps its
        // own copy of the condition.
        const auto select = [&](const char* name, const QString& text, const std::function<bool(int)>& chosen) {
            if (!row || row->count() == 2) m_column->addLayout(row = new QHBoxLayout);
            const auto press = [this, chosen] {
                // Walks m_teeth and not the possible numbers, so a tooth without an object cannot
                // get selected.
                std::vector<int> teeth;
                for (const auto& [tooth, ids] : m_teeth)
                    if (chosen(tooth)) teeth.push_back(tooth);
                m_chart->SetSelection(teeth);
                ShowChosen();
            };
            return Button(name, text, press, row);
        };
        m_upper = select("btnSelectMaxilla", tr("Select Maxilla"), teeth::IsUpper);
        m_lower = select("btnSelectMandible", tr("Select Mandible"), [](int tooth) { return !teeth::IsUpper(tooth); });
        select("btnSelectAll", tr("Select All"), [](int) { return true; });
        select("btnDeselectAll", tr("Deselect All"), [](int) { return false; });
        const auto kind = [this](const char* name, const QString& text, bool merged) {
            return Button(name, text, [this, merged] {
                // Moves the wanted kind to the front and otherwise keeps the order. If 12 is
                // merged and 40 separated, [12, 40] becomes [40, 12] for segmented teeth. A tooth
                // that lacks the wanted kind keeps its front object and can still be merged.
                for (auto& [tooth, ids] : m_teeth)
                    std::ranges::stable_partition(ids, [&](int id) { return IsMerged(id) == merged; });
                ShowChosen();
            });
        };
        m_kinds = {kind("btnAllMergedCrownRoots", tr("All Merged Crown Roots"), true),
                   kind("btnAllSegmentedTeeth", tr("All Segmented Teeth"), false)};
        m_merge = Button("btnMerge", tr("Merge"), [this] {
            std::vector<xMeshLabel*> chosen;
            for (const int tooth : m_chart->GetSelection())
                if (xMeshLabel* const object = Find(tooth)) chosen.push_back(object);
            // The borrowed looks are dropped before Unite, so that the temporary visibility does
            // not get mixed up with the hiding that Unite records for undo. Fill makes new ones
            // afterwards, also when nothing was united.
            m_looks.clear();
            if (!chosen.empty()) Unite(chosen, MergedTeeth, tr("Merge Teeth"), true);
            Fill();
        });
        m_column->addStretch();
        Fill();
    }

private:
    void Fill() {
        m_teeth.clear();
        // Going through the types one by one puts the object whose type comes first in SingleTeeth
        // at the front, so that it counts until the user picks another. Filling again forgets such
        // picks and clears the selection.
        for (const int type : sandboxobjects::SingleTeeth)
            for (const xMeshLabel* const object : FindMeshes({type}))
                if (const int tooth = ToothOf(*object)) m_teeth[tooth].push_back(object->GetId());
        std::vector<int> numbers;
        for (const auto& [tooth, ids] : m_teeth) numbers.push_back(tooth);
        m_chart->SetSelectable(numbers);
        m_chart->SetPresent(numbers);
        m_chart->SetSelection({});
        m_upper->setEnabled(std::ranges::any_of(numbers, teeth::IsUpper));
        // With no teeth, all_of is true and any_of is false, so both jaw buttons are disabled.
        // With 11 and 21 alone, only the upper one is enabled.
        m_lower->setEnabled(!std::ranges::all_of(numbers, teeth::IsUpper));
        m_nothing->setVisible(numbers.empty());
        // Two objects for one tooth are enough to offer the choice of kind; it is not checked
        // whether their types differ.
        const bool hasBoth = std::ranges::any_of(m_teeth, [](const auto& one) { return one.second.size() > 1; });
        for (QToolButton* const button : m_kinds) button->setVisible(hasBoth);
        QString help = tr("Click on Tooth marker to select/deselect it for merging");
        if (hasBoth) help += '\n' + tr("Right Click on selected Tooth marker to assign its Type");
        m_help->setText(help);
        ShowChosen();
    }
    // An id whose object has gone counts as not merged.
    static bool IsMerged(int id) {
        const xMeshLabel* const object = Doc().GetMeshLabelById(id);
        return object && static_cast<int>(object->GetType()) == MergedTooth;
    }
    xMeshLabel* Find(int tooth) const {
        const auto found = m_teeth.find(tooth);
        // front() is valid because Fill creates an entry only together with its first id. The
        // result is null when the object has been deleted since.
        return found == m_teeth.end() ? nullptr : Doc().GetMeshLabelById(found->second.front());
    }
    /// The first of its objects counts.
    void AskForKind(int tooth) {
        const auto found = m_teeth.find(tooth);
        // With a single object there is nothing to choose between, so no menu appears.
        if (found == m_teeth.end() || found->second.size() < 2) return;
        QMenu menu;
        for (const int id : found->second) {
            const xMeshLabel* const object = Doc().GetMeshLabelById(id);
            if (!object) continue;
            QAction* const kind = menu.addAction(IsMerged(id) ? tr("Merged Crown Root") : tr("Segmented Tooth"));
            kind->setCheckable(true);
            kind->setChecked(id == found->second.front());
            kind->setData(id);
        }
        if (const QAction* const chosen = menu.exec(QCursor::pos())) {
            auto& ids = found->second;
            // The picked id comes from this very list, so find succeeds. Picking 40 from [12, 40]
            // gives [40, 12]; picking the front one swaps it with itself. A dismissed menu returns
            // null and leaves the order alone.
            std::iter_swap(ids.begin(), std::ranges::find(ids, chosen->data().toInt()));
            ShowChosen();
        }
    }
    void ShowChosen() {
        // Earlier looks end before new ones are borrowed; otherwise the new ones would start from
        // an appearance that was itself borrowed.
        m_looks.clear();
        const auto& selected = m_chart->GetSelection();
        for (const auto& [tooth, ids] : m_teeth)
            for (const int id : ids)
                if (xMeshLabel* const object = Doc().GetMeshLabelById(id)) {
                    // For each tooth just the front object is shown, opaque if the tooth is
                    // selected and faint if not. With 36: [12, 40] and 37: [13] and 36 selected,
                    // 12 is solid, 40 hidden and 13 visible at 0.3.
                    const bool counts = id == ids.front();
                    const double opacity = std::ranges::count(selected, tooth) ? 1 : 0.3;
                    m_looks.push_back(std::make_unique<BorrowedLook>(object, [=](xVisualObject& one) {
                        one.SetVisibility(counts, false);
                        one.SetOpacity(opacity, false);
                    }));
                }
        // One selected tooth is enough here, unlike the primitives, where two are needed.
        m_merge->setEnabled(!selected.empty());
        xDocument::GetDocumentState()->SceneRefresh();
    }

    TSelectTeethWidget* m_chart;
    QToolButton *m_upper, *m_lower, *m_merge;
    std::array<QToolButton*, 2> m_kinds;  ///< where teeth are there twice
    QLabel *m_nothing, *m_help;
    std::map<int, std::vector<int>> m_teeth;  ///< objects by the numbers of teeth
    // Owned by the panel, so the borrowed looks end with it at the latest.
    std::vector<std::unique_ptr<BorrowedLook>> m_looks;
};

// The crown list leads. A change of its row runs FillRoots, which selects the tooth on the chart
// and lists the matching roots. A click on the chart goes the other way round, through ShowTooth
// to the crown list, and so arrives at FillRoots too.
class CrownRootPanel : public WithButtons, public AsksBeforeNext {
public:
    explicit CrownRootPanel(QWidget* parent) : WithButtons(parent) {
        m_column->addWidget(m_chart = new TSelectTeethWidget(false, this));
        m_chart->SetSingleSelection();
        m_chart->SelectionChanged = [this] { ShowTooth(); };
        m_chart->ToothMenu = [this](int tooth) { AskToRemove(tooth); };
        const auto list = [this](const char* name, const QString& text) {
            // The label's object name comes from that of the list: "cmbCrown" gives
            // "lbl_cmbCrown".
            page::Text(m_column, (QByteArray("lbl_") + name).constData(), text);
            auto* const made = Named(new QComboBox, name);
            made->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
            m_column->addWidget(made);
            return made;
        };
        m_crowns = list("cmbCrown", tr("Crown"));
        m_roots = list("cmbRoot", tr("Root"));
        m_merge = Button("btnMerge", tr("Merge"), [this] {
            // Either may be null when its object was deleted after the lists were filled; then
            // nothing is merged and Fill brings the lists up to date.
            xMeshLabel *const crown = Chosen(*m_crowns), *const root = Chosen(*m_roots);
            if (crown && root) MergeCrownWithRoot(*crown, *root);
            Fill();
        });
        m_all = Button("btnAutoMerge", tr("Auto-Merge"), [this] { MergeCrownsWithRoots(), Fill(); });
        m_nothing = page::Text(m_column, "lblNothing",
                               tr("There are no single crowns here. Import them from the reconstruction that separated "
                                  "them, and the whole teeth from the plan."));
        m_nothing->setWordWrap(true);
        m_column->addStretch();
        // Connected only now because FillRoots uses the chart, both lists and the Merge button,
        // and filling the crown list already sends this signal.
        connect(m_crowns, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] { FillRoots(); });
        Fill();
    }
    bool MayGoOn() override {
        // A merged tooth from an earlier visit counts as well. The comma shows the message first
        // and then yields false.
        return !FindMeshes({MergedTooth}).empty() ||
               (xError::ShowError(tr("To continue at least one tooth must be merged."), tr("Crown and Root Merge")),
                false);
    }

private:
    static xMeshLabel* Chosen(const QComboBox& list) {
        return list.currentIndex() < 0 ? nullptr : Doc().GetMeshLabelById(list.currentData().toInt());
    }
    static void Show(QComboBox& list, const std::vector<xMeshLabel*>& objects) {
        list.clear();
        // Hidden objects are not offered. As the buttons go by the number of rows, hiding the last
        // crown disables Auto-Merge at the next Fill.
        for (const xMeshLabel* const object : objects)
            if (object->GetVisibility()) list.addItem(object->GetDisplayText(), object->GetId());
    }
    /// What is merged is marked on the chart.
    void FillChart() {
        std::vector<int> teeth, merged;
        for (const xMeshLabel* const crown : FindSingleCrowns())
            if (const int tooth = ToothOf(*crown)) teeth.push_back(tooth);
        for (const xMeshLabel* const object : FindMeshes({MergedTooth}))
            if (const int tooth = ToothOf(*object)) merged.push_back(tooth);
        // Merged teeth stay selectable so that their menu can remove them. Crowns 11 and 21 with a
        // merged 36 make 11, 21 and 36 selectable, and only 36 present.
        teeth.insert(teeth.end(), merged.begin(), merged.end());
        m_chart->setVisible(!teeth.empty());
        m_chart->SetSelectable(teeth);
        m_chart->SetPresent(merged);
    }
    /// In the lists.
    void ShowTooth() {
        const std::vector<int>& chosen = m_chart->GetSelection();
        if (chosen.empty()) return;
        // The first crown with this number wins. A tooth that exists only as merged has no row,
        // and the lists stay as they are.
        for (int row = 0; row < m_crowns->count(); ++row)
            if (ToothAt(row) == chosen.front()) return m_crowns->setCurrentIndex(row);
    }
    void AskToRemove(int tooth) {
        for (xMeshLabel* const object : FindMeshes({MergedTooth})) {
            // The first object with this number is the one removed. The function returns after it,
            // so the found list is not walked on once TakeFromRoot has changed the document.
            if (ToothOf(*object) != tooth) continue;
            QMenu menu;
            menu.addAction(tr("Remove"));
            if (!menu.exec(QCursor::pos())) return;
            TakeFromRoot(*object);
            return Fill();
        }
    }
    void Fill() {
        FillChart();
        Show(*m_crowns, FindSingleCrowns());
        m_nothing->setVisible(m_crowns->count() == 0);
        m_all->setEnabled(m_crowns->count() > 0);
        // Called directly as well, since the signal does not come when the current row stays the
        // same, for example when the list was empty and still is.
        FillRoots();
    }
    int ToothAt(int row) const {
        const xMeshLabel* const crown = Doc().GetMeshLabelById(m_crowns->itemData(row).toInt());
        return crown ? ToothOf(*crown) : 0;
    }
    void FillRoots() {
        const int tooth = ToothAt(m_crowns->currentIndex());
        // A crown without a number clears the selection of the chart but still gets its roots
        // listed.
        m_chart->SetSelection(tooth ? std::vector{tooth} : std::vector<int>());
        const xMeshLabel* const crown = Chosen(*m_crowns);
        Show(*m_roots, crown ? FindRootsOf(*crown) : std::vector<xMeshLabel*>());
        m_merge->setEnabled(m_roots->count() > 0);
    }
    TSelectTeethWidget* m_chart;
    QComboBox *m_crowns, *m_roots;
    QToolButton *m_merge, *m_all;
    QLabel* m_nothing;
};

bool IsContoured(const xVisualObject& object) {
    return object.GetType() == Contoured;
}

/// On the voxels of the CT, or on coarser ones where those are too many.
std::shared_ptr<xVolumeLabel> MakeEmptyVolume() {
    constexpr int Most = 400;
    vtkImageData* const ct = xDatasetResampleWidget::GetCt();
    // Null without a CT; AddVolume then does nothing.
    if (!ct) return nullptr;
    auto volume = std::make_shared<xVolumeLabel>(sandboxobjects::NextName(QObject::tr("Contouring")), Contoured,
                                                 Doc().GetFirstAvailableObjectId());
    vtkImageData* const voxels = volume->GetVolume();
    int size[3];
    double spacing[3];
    for (int i = 0; i < 3; ++i) {
        // The grid is coarsened per axis and keeps its extent, measured between the first and last
        // points. 512 points 0.3 apart become 400 points 0.3 * 511 / 399 = 0.384 apart, and both
        // span 153.3. An axis with 300 points stays as it is. The max calls keep a single slice
        // from giving a zero spacing or a division by zero.
        const int all = ct->GetDimensions()[i];
        size[i] = std::min(all, Most);
        spacing[i] = ct->GetSpacing()[i] * std::max(1, all - 1) / std::max(1, size[i] - 1);
    }
    voxels->SetDimensions(size);
    voxels->SetSpacing(spacing);
    voxels->SetOrigin(ct->GetOrigin());
    voxels->AllocateScalars(VTK_FLOAT, 1);
    auto* const values = static_cast<float*>(voxels->GetScalarPointer());
    // AllocateScalars leaves the values undefined, so all are set here. One equal negative value,
    // such as -0.384 for spacings of 0.384, 0.3 and 0.3, has no change of sign anywhere and
    // therefore no surface yet.
    std::fill_n(values, voxels->GetNumberOfPoints(), static_cast<float>(-*std::max_element(spacing, spacing + 3)));
    // Neighbours in the slices have to be told apart.
    constexpr double Turn = 0.618;
    // Counts the contoured objects already in the document; the new one is not among them yet. The
    // hues run 0.35, 0.968, 0.586, 0.204 and so on, so that consecutive objects lie far apart on
    // the colour circle.
    const double hue = std::fmod(0.35 + Turn * static_cast<double>(sandboxobjects::Find(IsContoured).size()), 1);
    volume->SetColor(xColor(static_cast<float>(hue), 0.7f, 0.95f).HSV2RGB(), false);
    volume->Set2DFillType(TVolume2DFillType::OutlineArea);
    return volume;
}

// Volumes are drawn in the nested ObjectToolPanel, which shows the controls of MakeEditPanel for
// the chosen one. The drawing stays a volume; Create Surface adds separate meshes beside it.
class ContouringPanel : public WithButtons, public AsksBeforeNext {
public:
    explicit ContouringPanel(QWidget* parent) : WithButtons(parent) {
        m_views.Apply(TViewLayout(xViewLayouts::Quarters), {});  // the work is done in the slices
        Button("btnAddObject", tr("Add Object"), [this] { AddVolume(); });
        Button("btnCreateSurface", tr("Create Surface"), [] { MakeSurfaces(); });
        m_column->addWidget(m_drawing = new ObjectToolPanel(
                                {.panel = MakeEditPanel,
                                 .suits = IsContoured,
                                 .nothing = xDatasetResampleWidget::GetCt() ? QString()
                                                                            : tr("Contours are drawn in a CT. Open "
                                                                                 "the study of one first.")},
                                this),
                            1);
        // Gives the user something to draw into at once, unless there is a contoured object from
        // before.
        if (sandboxobjects::Find(IsContoured).empty()) dispatch([this] { AddVolume(); });
    }
    bool MayGoOn() override {
        xDocument::GetInputMode()->ResetTools();  // what is being drawn counts
        // Starts with all contoured objects and drops those that have a mesh. With three volumes,
        // one of them undrawn, that one is deleted and the step is left. If none has a mesh,
        // nothing is deleted and the user stays; the same goes for no volumes at all, as 0 equals
        // 0.
        std::vector<xVisualObject*> empty = sandboxobjects::Find(IsContoured);
        const std::size_t all = empty.size();
        std::erase_if(empty, [](const xVisualObject* one) { return one->GetMesh()->HasPointsPolys(); });
        if (empty.size() == all)
            return xError::ShowError(tr("All objects are empty. Please draw something first."), tr("Contouring")),
                   false;
        if (!empty.empty()) {
            const xUndoStep step(xDocument::GetUndoManager().get(), tr("Contouring"));
            Doc().DeleteVisualObjects(empty, true);
        }
        return true;
    }

private:
    void AddVolume() {
        const auto volume = MakeEmptyVolume();
        if (!volume) return;
        {
            const xUndoStep step(xDocument::GetUndoManager().get(), tr("Add Object"));
            AddObject(volume);
        }
        xDocument::GetDocumentState()->SceneRepaint();
        // Comes after adding, because Open looks the id up in the document.
        m_drawing->Open(volume->GetId());
    }
    /// So that all other tools can work on what was drawn.
    static void MakeSurfaces() {
        // Surfaces are collected before the undo step is opened, so a press that yields none
        // leaves no empty step behind.
        std::vector<std::shared_ptr<xMeshLabel>> made;
        for (const xVisualObject* const volume : sandboxobjects::Find(IsContoured)) {
            // Hidden volumes are passed over, so the user can choose by visibility what gets a
            // surface. The message below therefore also appears when everything drawn is hidden.
            if (!volume->GetVisibility()) continue;
            const xPolyDataPtr mesh = MakePolyData();
            volume->GetTransformedMesh(mesh.get());
            if (!mesh->HasPointsPolys()) continue;
            made.push_back(std::make_shared<xMeshLabel>(volume->GetDisplayText() + " - " + tr("Surface"),
                                                        TCADObjectType::Generic, Doc().GetFirstAvailableObjectId(),
                                                        mesh.get()));
            made.back()->SetColor(volume->GetColor(), false);
            // Records which volume the surface came from.
            made.back()->SetParentIds({volume->GetId()});
        }
        if (made.empty())
            return (void)xError::ShowError(tr("All objects are empty. Please draw something first."),
                                           tr("Create Surface"));
        {
            const xUndoStep step(xDocument::GetUndoManager().get(), tr("Create Surface"));
            for (const auto& object : made) AddObject(object);
        }
        xDocument::GetDocumentState()->SceneRepaint();
    }
    ObjectToolPanel* m_drawing;
    xMementoViewLayout m_views;
};

}  // namespace

// As with any Qt widget, a parent that is given owns the panel; without one the caller has to
// delete it.
QWidget* MakePrimitivesPanel(TMainForm& form, QWidget* parent) {
    return new PrimitivesPanel(form, parent);
}

QWidget* MakeMergeTeethPanel(QWidget* parent) {
    return new MergeTeethPanel(parent);
}

QWidget* MakeCrownRootPanel(QWidget* parent) {
    return new CrownRootPanel(parent);
}

QWidget* MakeContouringPanel(QWidget* parent) {
    return new ContouringPanel(parent);
}
