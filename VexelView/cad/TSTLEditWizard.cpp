/*
 * Lets the user edit copies of the plan's surfaces in the CAD document and writes back only what
 * differs. Edit notes the surface, the tool and the layout to return to before it switches the
 * layout, and Open reads them. Open also fills m_copies, which maps the id of a copy to its
 * original and a digest of its mesh. FindChanges compares the document with that map, and PutBack
 * carries the differences into the plan. GoOn and MayLeave are the ways out; both end in GoBack,
 * whose m_settled flag stops a second question.
 */
#include "VexelView/cad/TSTLEditWizard.h"

#include <QComboBox>
#include <QSignalBlocker>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/edit/TModelEditPanel.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/ml/city_hash.h"
#include "VexelCAD/tools/repair/xMeshBooleanWidget.h"
#include "VexelCAD/tools/sculpt/TFreeformToolsPalette.h"
#include "VexelCAD/views/xViewWidget.h"
#include "VexelView/cad/PlanContext.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/PlanSources.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/scans/T3DObjectImportWizard.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/volume/TSegmentationWizard.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/xError.h"

namespace {

/// What the menus of objects offer.
enum : short { MayRemove = 1, MayDuplicate = 2 };

/// Tells every change, also of what side the triangles show.
unsigned long long Digest(xPolyData& mesh) {
    // Hashes the raw bytes. Turning a triangle from (0, 1, 2) to (0, 2, 1) leaves the points alone
    // but changes the second hash. The factor 31 keeps the two parts from being interchangeable.
    const auto of = [](const auto& all) {
        return ml::city_hash64({reinterpret_cast<const char*>(all.data()), all.size_bytes()});
    };
    return of(mesh.Points()) * 31 + of(mesh.Triangles());
}

xPolyDataPtr InWorld(const xMeshLabel& label) {
    // The transformation is applied to the points, so an object that was only moved also counts as
    // changed.
    xPolyDataPtr mesh = MakePolyData();
    label.GetTransformedMesh(mesh.get());
    // Copied separately, so that the colours reach the plan together with an edited mesh.
    xMeshLibrary::CopyArray(label.GetMesh(), mesh.get(), xArrayNames::Colors);
    return mesh;
}

/// Who looks into a scan from behind gets to see its other side.
void LookAtFront(const xMeshLabel& scan) {
    const xPolyDataPtr mesh = InWorld(scan);
    const auto points = mesh->Points();
    ml::vec3d facing;
    double area = 0;
    for (const auto& [a, b, c] : mesh->Triangles()) {
        // The cross product is normal to the triangle and twice its area long, so large triangles
        // weigh more. Both sums carry the factor two, which cancels out in the comparison below.
        const ml::vec3d across = cross(ml::vec3d(points[b] - points[a]), ml::vec3d(points[c] - points[a]));
        facing += across;
        area += length(across);
    }
    auto* const view = dynamic_cast<xViewWidget*>(xDocument::GetViewLayout()->GetView(TViewMode::View3D));
    constexpr double Open = 0.2;  // closed bodies face all sides alike
    // A flat patch facing up has facing.z equal to area, a ratio of 1. At a ratio of 0.15 the
    // surface shows no clear side and the view stays as it is.
    if (!view || std::abs(facing.z) < Open * area) return;
    // A positive product means that the camera looks along the normals and so sees the back. The
    // view then moves to the side the normals point to.
    if (dot(ml::vec3d(view->GetCamera()->GetDirectionOfProjection()), facing) > 0)
        view->SetViewOrientation(facing.z < 0 ? TViewOrientation::Bottom : TViewOrientation::Top);
}

}  // namespace

TSTLEditWizard::TSTLEditWizard(TMainForm& form, xVexelCADPlanner& cad)
    : m_form(form), m_cad(cad), m_chooser(Named(new QComboBox, "chooser")), m_items(new QVBoxLayout) {
    setObjectName("STLEditWizard");
    QVBoxLayout* const column = page::Column(this, tr("STL Edit"));
    column->addWidget(m_chooser);
    column->addLayout(m_items, 1);
    // The entries carry object ids as data, so the choice does not depend on the order in the
    // list.
    connect(m_chooser, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
            [this] { AddActiveWidget(m_chooser->currentData().toInt()); });
    m_cad.AddStep(_WIZARD_EDIT_STL_DATA_IMPORT,
                  {[this] { Open(); }, [this] { Close(); }, [this](int direction) { return GoOn(direction); }, true,
                   [this] { return MayLeave(); }});
}

TSTLEditWizard::~TSTLEditWizard() = default;

void TSTLEditWizard::Edit(TSurface& object, TTool tool, TLayoutType back) {
    // These are set before the layout changes, because that is what leads to Open.
    m_edited = &object;
    m_tool = tool;
    m_back = back;
    m_form.LayoutManager->SetLayoutType(_WIZARD_EDIT_STL_DATA_IMPORT);
    // The tabs stay locked until Close, so the page is left by its own buttons.
    m_form.MainTabWidget->disableTabButtons();
}

void TSTLEditWizard::Open() {
    xDocument& document = m_cad.GetDocument();
    // Filling the list would otherwise report a new choice and build a panel for it too early.
    const QSignalBlocker quiet(m_chooser);
    int edited = -1;
    m_settled = false;
    for (TSurface* const original : planmesh::All(m_form)) {
        const xPolyDataPtr mesh = planmesh::InPatient(*original, *m_form.Volume());
        const int id = document.GetFirstAvailableObjectId();
        auto label =
            std::make_shared<xMeshLabel>(original->GetDisplayText(), TCADObjectType::Model, id, mesh.get(), true);
        label->SetColor(xColor(original->GetColor()), false);
        // Only the surface to edit is visible at first; the others appear when they are chosen.
        label->SetVisibility(original == m_edited, false);
        label->SetObjectEditingFlags(MayRemove | MayDuplicate);
        label->SetParentIds({id});  // what is made of it tells so
        label->SetDisableExport(!sources::Changes(*original).isEmpty());
        document.AddVisualObject(label, false);
        // The digest is taken from the label as InWorld gives it, the same way as in FindChanges.
        // Hashing the mesh that went in could tell a change where only the conversion differs.
        m_copies[id] = {original, Digest(*InWorld(*label))};
        if (original == m_edited) edited = id;
    }
    AddPlanContext(m_form, document);
    // What is in the document but not in m_copies came in as context. It gets no original and no
    // editing flags, but a digest, so that FindChanges notices when a tool has changed it.
    for (const auto& object : document.GetVisualObjects())
        if (auto* const label = dynamic_cast<xMeshLabel*>(object.get()); label && !m_copies.count(label->GetId())) {
            label->SetObjectEditingFlags(0);
            m_copies[label->GetId()] = {nullptr, Digest(*InWorld(*label))};
        }
    // Undo starts after the copies are in, so it cannot remove them.
    xDocument::GetUndoManager()->Reset();
    UpdateChooser();
    m_chooser->setCurrentIndex(m_chooser->findData(edited));
    m_items->addWidget(m_palette = new TFreeformToolsPalette(new TActiveToolWidget(nullptr), this));
    // The signals of the chooser are blocked, so the panel has to be built by hand.
    AddActiveWidget(edited);
    // The requested tool is used up here, so the next opening does not start it again. There is no
    // panel if the surface was not found.
    if (const TTool tool = std::exchange(m_tool, TTool::None); tool != TTool::None && m_panel)
        m_panel->GetParams().SetTool(tool);
    // Registered last, so the objects added above do not report back to this page.
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
}

void TSTLEditWizard::UpdateChooser() {
    const QSignalBlocker quiet(m_chooser);
    // The choice is remembered by id, since positions shift when objects come and go.
    const QVariant before = m_chooser->currentData();
    m_chooser->clear();
    for (const auto& object : m_cad.GetDocument().GetVisualObjects()) {
        const auto copy = m_copies.find(object->GetId());
        // Context objects are not offered, as they are there only to be seen. An object made by a
        // tool is not in m_copies and so is offered.
        const bool context = copy != m_copies.end() && !copy->second.Original;
        if (!context && !object->GetDisableSave() && dynamic_cast<const xMeshLabel*>(object.get()))
            m_chooser->addItem(object->GetDisplayText(), object->GetId());
    }
    const int now = m_chooser->findData(before);
    m_chooser->setCurrentIndex(std::max(now, 0));
    // If 7 was chosen and only 3 and 5 are left, the first entry, 3, is selected and gets the
    // panel. With the list empty, -1 just removes the old one. A choice that still exists keeps
    // its panel and the work in it.
    if (before.isValid() && now < 0) AddActiveWidget(m_chooser->count() ? m_chooser->currentData().toInt() : -1);
}

/// Tools add and remove several in one go, while they still work.
void TSTLEditWizard::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) {
    dispatch([this] {
        // Close sets the palette to null, so an update that arrives after it is dropped.
        if (m_palette) UpdateChooser();
    });
}

void TSTLEditWizard::OnObjectsPropertyChange(IxObjectsChangeEvent* sender, xVisualObject*,
                                             TVisualObjectProperty property) {
    // Of the properties only the name appears in the chooser.
    if (property == TVisualObjectProperty::Name) OnObjectsChange(sender, TVisualObjectEvent::Changed, -1);
}

void TSTLEditWizard::AddActiveWidget(int id) {
    // The old panel goes in any case, also when the id belongs to no label.
    delete m_panel;
    m_panel = nullptr;
    xMeshLabel* const label = m_cad.GetDocument().GetMeshLabelById(id);
    if (!label) return;
    TModelEditWidgetParams::Options options;
    options.keepParts = true;
    // Collected when asked and not now, so surfaces made later by a tool are included.
    options.mergeCandidates = [this] {
        std::vector<xMeshLabel*> surfaces;
        for (const auto& object : m_cad.GetDocument().GetVisualObjects())
            if (auto* const mesh = dynamic_cast<xMeshLabel*>(object.get());
                mesh && mesh->GetType() == TCADObjectType::Model)
                surfaces.push_back(mesh);
        return surfaces;
    };
    m_panel = new TModelEditPanel(label, std::move(options), this);
    m_items->addWidget(m_panel, 1);
    LookAtFront(*label);
    // Open hides the copies except the one to edit, so a newly chosen one often has to be shown
    // first, and the others are told of it.
    if (label->GetVisibility()) return;
    label->SetVisibility(true, true);
    xDocument::GetDocumentState()->NotifyObjectsPropertyChange(nullptr, label, TVisualObjectProperty::Visibility);
}

void TSTLEditWizard::Close() {
    // Unregistered before anything is torn down, so no change is reported to a page half closed.
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Unregister(this);
    delete m_panel;
    m_panel = nullptr;
    delete m_palette;
    m_palette = nullptr;
    const QSignalBlocker quiet(m_chooser);
    m_chooser->clear();
    // The entries point to objects of the plan, which may go once this page is closed.
    m_copies.clear();
    m_edited = nullptr;
    m_form.MainTabWidget->enableTabButtons();
}

bool TSTLEditWizard::GoOn(int direction) {
    xDocument::GetInputMode()->ResetTools();  // some hand over their work when they end
    // Forward leaves only if the plan took the changes. Back asks only if there is something to
    // lose.
    const bool leave = direction > 0 ? PutBack()
                                     : FindChanges().IsEmpty() ||
                                           m_form.Ask(tr("STL Edit"), tr("Do you want to discard all changes?"));
    if (leave) GoBack();
    return true;
}

void TSTLEditWizard::GoBack() {
    // Set before the layout changes, as MayLeave would otherwise ask about changes that are
    // already settled.
    m_settled = true;
    m_form.LayoutManager->SetLayoutType(m_back);
}

bool TSTLEditWizard::MayLeave() {
    if (m_settled) return true;
    xDocument::GetInputMode()->ResetTools();
    if (FindChanges().IsEmpty()) return true;
    enum { Yes, No };
    // The options are in the order of the enum, so the answer is compared as an index: 0 is yes, 1
    // is no.
    const int answer = xError::AskQuestion(
        tr("Do you want to apply the changes?"), tr("STL Edit"),
        QList<xError::QuestionOption>{{tr("Yes"), {}}, {tr("No"), {}}, {tr("Cancel"), "TB_04_a"}}, &m_form);
    // No leaves without writing, yes leaves only if PutBack succeeded, and anything else stays on
    // the page.
    if (answer != No && (answer != Yes || !PutBack())) return false;
    GoBack();
    return true;
}

TSTLEditWizard::Changes TSTLEditWizard::FindChanges() const {
    Changes changes;
    const xDocument& document = m_cad.GetDocument();
    // A surface counts as deleted when its id is gone from the document. Context objects have no
    // original and are passed over.
    for (const auto& [id, copy] : m_copies)
        if (copy.Original && !document.GetVisualObjectById(id)) changes.Deleted.push_back(copy.Original);
    for (const auto& object : document.GetVisualObjects()) {
        const auto* const label = dynamic_cast<xMeshLabel*>(object.get());
        if (!label || label->GetDisableSave()) continue;
        const auto copy = m_copies.find(label->GetId());
        const bool known = copy != m_copies.end();
        xPolyDataPtr mesh = InWorld(*label);
        // The same digest means untouched. Otherwise a copy with an original is an edit, and a new
        // label or a changed context object is an addition. An edit without triangles is still
        // listed, so that PutBack can refuse it; an empty addition is dropped.
        if (known && Digest(*mesh) == copy->second.Hash) continue;
        if (known && copy->second.Original)
            changes.Edited.emplace_back(copy->second.Original, std::move(mesh));
        else if (mesh->HasPointsPolys())
            // Implants and the like keep their shape; what a tool made of one is a surface of its own.
            changes.Added.emplace_back(label, std::move(mesh));
    }
    return changes;
}

QString TSTLEditWizard::SourcesOf(const xMeshLabel& made) const {
    // The first parent from the plan with a record of sources decides. A surface made only of
    // context objects or of parents without a record gets none.
    for (const int id : made.GetParentIds())
        if (const auto copy = m_copies.find(id); copy != m_copies.end() && copy->second.Original)
            if (const QString plan = copy->second.Original->Record.Sources; !plan.isEmpty()) return plan;
    return {};
}

bool TSTLEditWizard::PutBack() {
    const Changes changes = FindChanges();
    // Checked for the whole list before the first write, so a refusal leaves the plan as it was.
    for (const auto& [object, mesh] : changes.Edited)
        if (!mesh->HasPointsPolys()) {
            xError::ShowError(
                tr("Nothing is left of %1. Undo some steps, or discard the changes.").arg(object->GetDisplayText()),
                tr("STL Edit"));
            return false;
        }
    // Nothing to write counts as success and does not mark the plan as modified.
    if (changes.IsEmpty()) return true;
    for (const auto& [object, mesh] : changes.Edited) {
        // The step is a local object and lives until the end of the loop body, so it spans the
        // change to this one surface.
        const PlanStep step(*object, tr("STL Edit"));
        // Turns the mesh back from patient to item coordinates, the reverse of what Open did.
        object->SetMesh(planmesh::InItem(*mesh, *object->GetPolyObjectVTK(), *m_form.Volume()));
    }
    for (TSurface* const object : changes.Deleted) {
        const PlanStep step(*object, tr("STL Edit"));
        m_form.Item3DCollection->DeleteItem(object);
    }
    for (const auto& [label, mesh] : changes.Added) {
        planmesh::Add(m_form, *mesh,
                      label->GetRawDisplayText().isEmpty() ? label->GetName() : label->GetRawDisplayText(),
                      label->GetColor().GetQColor(),
                      [this, &made = *label](TSurface& surface) { surface.Record.Sources = SourcesOf(made); });
        // What the tool hid when it made this of it would cover the result.
        for (const int id : label->GetParentIds()) {
            // The hiding is carried over only if the source is still in the document and came from
            // the plan; context objects have no original to hide.
            const xMeshLabel* const source = m_cad.GetDocument().GetMeshLabelById(id);
            if (const auto copy = m_copies.find(id); copy != m_copies.end() && source && !source->GetVisibility())
                if (TSurface* const original = copy->second.Original) m_form.SetItemVisibility(original, false);
        }
    }
    // Runs after all edits, deletions and additions, so it judges the plan in its final state.
    sources::MarkOutdated(*m_form.Item3DCollection);
    m_form.Item3DCollection->SetModified(true);
    m_form.SetIsSceneChanged();
    return true;
}

void RegisterSurfaceEditing() {
    RegisterPlannerPart("surface editing", 61, [](TMainForm& form) {
        xVexelCADPlanner* const cad = xVexelCADPlanner::Of(form);
        if (!cad) return;
        TMainTabWidget& tabs = *form.MainTabWidget;
        auto* const scans = dynamic_cast<T3DObjectImportWizard*>(tabs.getWizard(_WIZARD_IMPORT_DATA));
        // The actions are added to the import page, so without it there is no way into this one.
        if (!scans) return;
        tabs.addPage({.layout = _WIZARD_EDIT_STL_DATA_IMPORT,
                      .tab = TabWidgetTab::DataImport,
                      .make = [&form, cad] { return new TSTLEditWizard(form, *cad); },
                      .next = TMainTabWidget::tr("Apply Changes"),
                      .previous = TMainTabWidget::tr("Discard Changes"),
                      .cadMode = TMode::CAD_EDIT_STL});
        // The page is made by the function above and looked up only when an action runs, not while
        // registering.
        const auto page = [&tabs] {
            return static_cast<TSTLEditWizard*>(tabs.getWizard(_WIZARD_EDIT_STL_DATA_IMPORT));
        };
        // The first entry is spelled out as a tuple, so the type of the list can be deduced from
        // it.
        for (const auto& [name, text, tool] :
             {std::tuple("btnFilter", TSTLEditWizard::tr("Edit"), TTool::None),
              {"btnBoolean", TSTLEditWizard::tr("Boolean Operations"), xMeshBooleanWidget::Kind}})
            scans->AddAction(name, text, [page, tool = tool](TSurface& object) { page()->Edit(object, tool); });
        // The threshold page is optional. It passes its own layout, so the user returns there
        // after editing and not to the default one.
        if (auto* const thresholds = dynamic_cast<TSegmentationWizard*>(tabs.getWizard(_WIZARD_DOUBLESCAN_LAYOUT)))
            thresholds->Edit = [page](TSurface& made) { page()->Edit(made, TTool::None, _WIZARD_DOUBLESCAN_LAYOUT); };
    });
}
