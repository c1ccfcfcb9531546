#include "VexelView/cad/sandbox/MergePanels.h"

#include <vtkImageData.h>

#include <QComboBox>
#include <QLabel>
#include <QListWidget>
#include <QToolButton>
#include <QVBoxLayout>
#include <array>
#include <set>

#include "VexelCAD/document/objects/JawOf.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/registration/xMeshAlignmentWidget.h"
#include "VexelCAD/tools/voxels/xDatasetResampleWidget.h"
#include "VexelCAD/views/xMementoViewLayout.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelView/cad/crowns/CrownRootMenu.h"
#include "VexelView/cad/libraries/CustomObjects.h"
#include "VexelView/cad/sandbox/ObjectToolPanel.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"

namespace {

constexpr TCADObjectType Primitive{131}, MergedTeeth{152}, Contoured{183};

xDocument& Doc() {
    return *xDocument::GetInstance();
}

QString NameOf(TCADObjectType type) {
    return sandboxobjects::NextName(xDocument::GetObjectTypes().value(static_cast<int>(type)));
}

std::vector<xMeshLabel*> FindMeshes(const std::set<int>& types) {
    std::vector<xMeshLabel*> meshes;
    for (xVisualObject* const object : sandboxobjects::Find())
        if (types.count(static_cast<int>(object->GetType()))) meshes.push_back(static_cast<xMeshLabel*>(object));
    return meshes;
}

void AddObject(const std::shared_ptr<xVisualObject>& object) {
    object->SetObjectEditingFlags(15);
    Doc().AddVisualObject(object, true);
}

/// All as one new object, which takes their place when `hides`.
void Unite(const std::vector<xMeshLabel*>& parts, TCADObjectType type, const QString& what, bool hides) {
    std::vector<MeshPtr> bodies;
    for (const xMeshLabel* const part : parts) bodies.push_back(PatientMesh(*part));
    const auto united = RunWithProgress(what, [&](Job& job) {
        std::vector<xPolyData*> all;
        for (const MeshPtr& body : bodies) all.push_back(body.get());
        return UniteAll(all, job);
    });
    if (!Succeeded(united, what)) return;
    const auto object =
        std::make_shared<xMeshLabel>(NameOf(type), type, Doc().GetFirstAvailableObjectId(), united->get());
    SetJaw(*object, parts.front()->GetMaxilla());
    {
        auto& history = *xDocument::GetUndoManager();
        const xUndoStep step(&history, what);
        AddObject(object);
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
    QToolButton* Button(const char* name, const QString& text, const std::function<void()>& press) {
        QToolButton* const button = page::Button(m_column, name, text);
        connect(button, &QToolButton::clicked, this, [this, press] { dispatch(press); });
        return button;
    }
    QVBoxLayout* const m_column;
};

class PrimitivesPanel : public WithButtons, private IxObjectsChangeEvent {
public:
    PrimitivesPanel(TMainForm& form, QWidget* parent) : WithButtons(parent) {
        for (const xMeshLabel* const known : Primitives()) m_known.insert(known->GetId());
        Button("btnAdd", tr("Add"), [this, &form] {
            if (const int id = CustomObjects::AddPrimitive(form, Primitive, NameOf(Primitive)); id >= 0)
                m_placing->Open(id);
        });
        m_ofAdded[0] = Button("btnDuplicateLast", tr("Duplicate Last"), [this] {
            const auto added = Added();
            if (added.empty()) return;
            const QString name = NameOf(Primitive);
            const int id = Doc().DuplicateVisualObject(Doc().GetVisualObjectIndex(added.back()), true, true);
            if (xVisualObject* const copy = Doc().GetVisualObjectById(id)) {
                copy->SetDisplayText({});
                copy->SetName(name);
                m_placing->Open(id);
            }
        });
        m_ofAdded[1] = Button("btnRemoveLast", tr("Remove Last"), [this] { Remove(true); });
        m_ofAdded[2] = Button("btnRemoveAll", tr("Remove All"), [this] { Remove(false); });
        m_merge = Button("btnMerge", tr("Merge All Visible Geometric Primitives"), [] {
            if (const auto seen = Visible(); seen.size() > 1) Unite(seen, Primitive, tr("Merge Objects"), true);
        });
        xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
        UpdateButtons();
        m_column->addWidget(m_placing = new ObjectToolPanel(
                                {.kind = xMeshAlignmentWidget::Kind,
                                 .suits = [](const xVisualObject& one) { return one.GetType() == Primitive; },
                                 .nothing = tr("Add a primitive first. It is laid onto other objects here.")},
                                this),
                            1);
    }
    ~PrimitivesPanel() override {
        if (const auto& state = xDocument::GetDocumentState()) state->xObjectsChangeEventSource::Unregister(this);
    }

private:
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override {
        dispatch([this] { UpdateButtons(); });
    }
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
        auto added = Primitives();
        std::erase_if(added, [this](const xMeshLabel* one) { return m_known.count(one->GetId()) > 0; });
        return added;
    }
    void Remove(bool last) {
        const auto added = Added();
        if (added.empty()) return;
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

class MergeTeethPanel : public WithButtons {
public:
    explicit MergeTeethPanel(QWidget* parent) : WithButtons(parent) {
        m_column->addWidget(m_list = Named(new QListWidget, "lstTeeth"));
        m_list->setMaximumHeight(adjustHeight(260));
        m_list->setSelectionMode(QListWidget::MultiSelection);
        const auto select = [this](const char* name, const QString& text, const std::function<bool(bool)>& chosen) {
            Button(name, text, [this, chosen] {
                for (int i = 0; i < m_list->count(); ++i)
                    m_list->item(i)->setSelected(chosen(m_list->item(i)->data(Qt::UserRole + 1).toBool()));
            });
        };
        select("btnSelectMaxilla", tr("Select Maxilla"), [](bool upper) { return upper; });
        select("btnSelectMandible", tr("Select Mandible"), [](bool upper) { return !upper; });
        select("btnSelectAll", tr("Select All"), [](bool) { return true; });
        select("btnDeselectAll", tr("Deselect All"), [](bool) { return false; });
        QToolButton* const merge = Button("btnMerge", tr("Merge"), [this] {
            std::vector<xMeshLabel*> teeth;
            for (const QListWidgetItem* const one : m_list->selectedItems())
                if (xMeshLabel* const tooth = Doc().GetMeshLabelById(one->data(Qt::UserRole).toInt()))
                    teeth.push_back(tooth);
            if (!teeth.empty()) Unite(teeth, MergedTeeth, tr("Merge Teeth"), true);
            Fill();
        });
        connect(m_list, &QListWidget::itemSelectionChanged, merge, [this, merge] {
            merge->setEnabled(!m_list->selectedItems().empty());
            ShowChosen();
        });
        Fill();
        merge->setEnabled(false);
        if (m_list->count() == 0)
            page::Text(m_column, "lblNothing",
                       tr("There are no single teeth here. Import them from the reconstruction that separated them."))
                ->setWordWrap(true);
        m_column->addStretch();
    }

private:
    void Fill() {
        m_list->clear();
        for (const xMeshLabel* const tooth : FindMeshes({46, 95, 102, 109})) {
            if (!tooth->GetVisibility()) continue;
            auto* const item = new QListWidgetItem(tooth->GetDisplayText(), m_list);
            item->setData(Qt::UserRole, tooth->GetId());
            item->setData(Qt::UserRole + 1, tooth->GetMaxilla());
        }
    }
    void ShowChosen() {
        m_faint.clear();
        for (int i = 0; i < m_list->count(); ++i)
            if (xMeshLabel* const tooth = Doc().GetMeshLabelById(m_list->item(i)->data(Qt::UserRole).toInt());
                tooth && !m_list->item(i)->isSelected())
                m_faint.push_back(
                    std::make_unique<BorrowedLook>(tooth, [](xVisualObject& one) { one.SetOpacity(0.3, false); }));
        xDocument::GetDocumentState()->SceneRefresh();
    }
    QListWidget* m_list;
    std::vector<std::unique_ptr<BorrowedLook>> m_faint;  ///< those that aren't chosen
};

class CrownRootPanel : public WithButtons {
public:
    explicit CrownRootPanel(QWidget* parent) : WithButtons(parent) {
        const auto list = [this](const char* name, const QString& text) {
            page::Text(m_column, (QByteArray("lbl_") + name).constData(), text);
            auto* const made = Named(new QComboBox, name);
            made->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
            m_column->addWidget(made);
            return made;
        };
        m_crowns = list("cmbCrown", tr("Crown"));
        m_roots = list("cmbRoot", tr("Root"));
        m_merge = Button("btnMerge", tr("Merge"), [this] {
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
        connect(m_crowns, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] { FillRoots(); });
        Fill();
    }

private:
    static xMeshLabel* Chosen(const QComboBox& list) {
        return list.currentIndex() < 0 ? nullptr : Doc().GetMeshLabelById(list.currentData().toInt());
    }
    static void Show(QComboBox& list, const std::vector<xMeshLabel*>& objects) {
        list.clear();
        for (const xMeshLabel* const object : objects)
            if (object->GetVisibility()) list.addItem(object->GetDisplayText(), object->GetId());
    }
    void Fill() {
        Show(*m_crowns, FindSingleCrowns());
        m_nothing->setVisible(m_crowns->count() == 0);
        m_all->setEnabled(m_crowns->count() > 0);
        FillRoots();
    }
    void FillRoots() {
        const xMeshLabel* const crown = Chosen(*m_crowns);
        Show(*m_roots, crown ? FindRootsOf(*crown) : std::vector<xMeshLabel*>());
        m_merge->setEnabled(m_roots->count() > 0);
    }
    QComboBox *m_crowns, *m_roots;
    QToolButton *m_merge, *m_all;
    QLabel* m_nothing;
};

/// On the voxels of the CT, or on coarser ones where those are too many.
std::shared_ptr<xVolumeLabel> MakeEmptyVolume() {
    constexpr int Most = 400;
    vtkImageData* const ct = xDatasetResampleWidget::GetCt();
    if (!ct) return nullptr;
    auto volume = std::make_shared<xVolumeLabel>(sandboxobjects::NextName(QObject::tr("Contouring")), Contoured,
                                                 Doc().GetFirstAvailableObjectId());
    vtkImageData* const voxels = volume->GetVolume();
    int size[3];
    double spacing[3];
    for (int i = 0; i < 3; ++i) {
        const int step = (ct->GetDimensions()[i] + Most - 1) / Most;
        size[i] = (ct->GetDimensions()[i] + step - 1) / step;
        spacing[i] = ct->GetSpacing()[i] * step;
    }
    voxels->SetDimensions(size);
    voxels->SetSpacing(spacing);
    voxels->SetOrigin(ct->GetOrigin());
    voxels->AllocateScalars(VTK_FLOAT, 1);
    auto* const values = static_cast<float*>(voxels->GetScalarPointer());
    std::fill_n(values, voxels->GetNumberOfPoints(), static_cast<float>(-*std::max_element(spacing, spacing + 3)));
    volume->SetColor(xColor::Palette(Contoured), false);
    volume->Set2DFillType(TVolume2DFillType::OutlineArea);
    return volume;
}

class ContouringPanel : public WithButtons {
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
        if (sandboxobjects::Find(IsContoured).empty()) dispatch([this] { AddVolume(); });
    }

private:
    static bool IsContoured(const xVisualObject& object) { return object.GetType() == Contoured; }
    void AddVolume() {
        const auto volume = MakeEmptyVolume();
        if (!volume) return;
        {
            const xUndoStep step(xDocument::GetUndoManager().get(), tr("Add Object"));
            AddObject(volume);
        }
        xDocument::GetDocumentState()->SceneRepaint();
        m_drawing->Open(volume->GetId());
    }
    /// So that all other tools can work on what was drawn.
    static void MakeSurfaces() {
        std::vector<std::shared_ptr<xMeshLabel>> made;
        for (const xVisualObject* const volume : sandboxobjects::Find(IsContoured)) {
            if (!volume->GetVisibility()) continue;
            const xPolyDataPtr mesh = MakePolyData();
            volume->GetTransformedMesh(mesh.get());
            if (!mesh->HasPointsPolys()) continue;
            made.push_back(std::make_shared<xMeshLabel>(volume->GetDisplayText() + " - " + tr("Surface"),
                                                        TCADObjectType::Generic, Doc().GetFirstAvailableObjectId(),
                                                        mesh.get()));
            made.back()->SetColor(volume->GetColor(), false);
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
