/*
 * The page that makes a printable model from a scan in the plan. onUpdate fills the two lists from
 * the plan, and m_surfaces and m_analogs hold the objects in the same order as the rows, so a
 * row's index finds its object. CreateModel gathers the chosen scan, analogs and settings, builds
 * the model, engraves the text and only then changes the plan. A direction set from the view is
 * kept in m_up, where a zero vector means that the builder is to find one. RegisterModels adds the
 * page to the tabs.
 */
#include "VexelView/models/TModelWizard.h"

#include <vtkCamera.h>

#include <QBoxLayout>
#include <QLabel>
#include <QListWidget>
#include <QToolButton>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/tools/voxels/PlaceOnFront.h"
#include "VexelCAD/tools/voxels/xVolumeAddTextWidget.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/PlanSources.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/models/ModelPanel.h"
#include "VexelView/models/PlanModel.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/study/ReadableName.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/Succeeded.h"

using ml::vec3d;

TModelWizard::TModelWizard(TMainForm& form, QWidget* parent) : TBaseWizard(parent), m_form(form) {
    setObjectName("ModelWizard");
    QVBoxLayout* const column = page::Column(this, {});
    page::Section(column, "lblTitle", tr("Model"));
    column->addWidget(m_panel = Named(new ModelPanel, "frmItems"));
    page::Text(column, "lblAnalogs", tr("Analogs"));
    column->addWidget(lstAnalogs = Named(new QListWidget, "lstAnalogs"));
    btnCreateModel = page::Button(column, "btnCreateModel", tr("Create Model"));
    column->addStretch();
    // The press must be over before the progress window opens.
    connect(btnCreateModel, &QToolButton::clicked, this, [this] { dispatch([this] { CreateModel(); }); });
    m_panel->DirectionFromView = [this] { SetDirectionFromView(); };
    // Zero stands for no choice, and CreateModel then looks for the direction itself.
    m_panel->ResetDirection = [this] { m_up = {}; };
    m_panel->ToleranceChanged = [this] {
        // Analogs now shown are shown again so that they follow the new tolerance. Doing this for
        // the others would bring them into view.
        for (TPin* const pin : planmodel::Analogs(m_form))
            if (pin->GetModelToolPolyObject()) pin->ShowModelTool(true);
        m_form.Draw();
    };
}

void TModelWizard::onShow() {
    // The patient's name is filled in on the first show only, so later shows keep what the user
    // typed.
    if (!std::exchange(m_named, true)) m_panel->SetText(ReadableName(m_form.DicomPatientName));
    onUpdate();
}

void TModelWizard::onUpdate() {
    // Has to be read before m_surfaces is cleared, since Surface() looks the chosen index up
    // there.
    TSurface* const before = Surface();
    m_surfaces.clear();
    std::vector<QString> names;
    int selected = 0;
    for (TSurface* const object : planmesh::All(m_form)) {
        // Models are results of this page and aren't offered as scans.
        if (object->GetName() == "Model") continue;
        // The size before the push is the index of this row. If B was chosen from A and B and A is
        // gone, B is now found at 0. If the chosen one itself is gone, the first row is selected.
        if (object == before) selected = int(names.size());
        names.push_back(object->GetDisplayText());
        m_surfaces.emplace_back(object);
    }
    m_panel->SetSurfaces(names, selected);

    // Implants that the user left out stay so.
    std::vector<QPointer<TPin>> left;
    for (int i = 0; i < lstAnalogs->count(); ++i) {
        const QListWidgetItem& row = *lstAnalogs->item(i);
        // Rows without flags are unchecked because the library has no analog, not by the user, so
        // they don't count as left out. This loop needs the old rows and the old m_analogs, and so
        // comes before both are cleared.
        if (row.flags() != Qt::NoItemFlags && row.checkState() == Qt::Unchecked) left.push_back(m_analogs[i]);
    }
    m_analogs.clear();
    lstAnalogs->clear();
    for (TPin* const pin : planmodel::Analogs(m_form)) {
        auto* const row = new QListWidgetItem(pin->GetDisplayText(), lstAnalogs);
        const bool known = planmodel::HasAnalog(*pin);
        row->setFlags(known ? Qt::ItemIsEnabled | Qt::ItemIsUserCheckable : Qt::NoItemFlags);
        row->setToolTip(known ? QString() : tr("The library has no analog for it."));
        // An implant that is new to the list starts checked, as it can't be among those left out.
        row->setCheckState(known && std::find(left.begin(), left.end(), pin) == left.end() ? Qt::Checked
                                                                                           : Qt::Unchecked);
        m_analogs.emplace_back(pin);
    }
    // Room for one to five rows: eight implants get the height of five, and the list scrolls.
    lstAnalogs->setFixedHeight(lstAnalogs->sizeHintForRow(0) * std::clamp(lstAnalogs->count(), 1, 5) + 8);
    // Finds the label by the name that the constructor gave it, so the two strings must agree.
    findChild<QLabel*>("lblAnalogs")->setVisible(lstAnalogs->count() > 0);
    lstAnalogs->setVisible(lstAnalogs->count() > 0);
    btnCreateModel->setEnabled(!m_surfaces.empty());
    btnCreateModel->setToolTip(m_surfaces.empty() ? tr("Import a scan of the jaw first.") : QString());
}

TSurface* TModelWizard::Surface() const {
    const int at = m_panel->Surface();
    // Null when nothing is chosen, and also when the surface was destroyed since the last update,
    // as the entry is then empty.
    return at >= 0 && at < int(m_surfaces.size()) ? m_surfaces[at].data() : nullptr;
}

/// The jaw then grows towards the user, away from the bottom.
void TModelWizard::SetDirectionFromView() {
    TPresenterWindow3D* const window = m_form.LayoutManager->Get3DWindow();
    // Without a 3D window the earlier direction stays.
    if (!window) return;
    const VolumeVector ahead = VolumeVector::From(window->Widget3D()->GetCamera()->GetDirectionOfProjection());
    const TRawData& volume = *m_form.Volume();
    const VolumePoint centre = m_form.Volume()->Convertmm_3D({});
    // The camera looks away from the user, so the start minus the end points towards the user. The
    // difference drops the position, so the choice of `centre` doesn't matter.
    m_up = normalized(vec3d(volume.Convert3D_mm(centre).data()) - vec3d(volume.Convert3D_mm(centre + ahead).data()));
}

void TModelWizard::CreateModel() {
    TSurface* const scan = Surface();
    const xPolyDataPtr surface = scan ? planmesh::InPatient(*scan, *m_form.Volume()) : nullptr;
    // Up to here nothing has changed, so the page can simply stop.
    if (!surface || !sources::MayLeave(m_form, {scan})) return;
    std::vector<TPin*> pins;
    // The extrusions point to the meshes in these analogs, so this vector must live until the
    // model is built. Moving the pointers into it leaves the meshes where they are.
    std::vector<std::unique_ptr<planmodel::Analog>> analogs;
    std::vector<xModelBuilder::Extrusion> extrusions;
    for (int i = 0; i < lstAnalogs->count(); ++i) {
        if (lstAnalogs->item(i)->checkState() != Qt::Checked || !m_analogs[i]) continue;
        auto analog = planmodel::AnalogOf(*m_analogs[i], *m_form.Volume());
        // An analog without a shape is passed over before its pin is added, so the model doesn't
        // name it as a source.
        if (!analog) continue;
        extrusions.push_back(analog->Extrusion);
        analogs.push_back(std::move(analog));
        pins.push_back(m_analogs[i]);
    }
    xModelBuilder::ModelShape shape = m_panel->Shape();
    shape.Front = {0, -1, 0};
    shape.Up = m_up;
    auto model = RunWithProgress(tr("Create Model"), [&](Job& job) {
        // The job writes to the outer `shape`, so the text below is placed with the direction
        // found here. m_up stays zero, and the next scan gets a direction of its own.
        if (length(shape.Up) == 0) shape.Up = xModelBuilder::FindUp(surface.get());
        return xModelBuilder::CreateModel(surface.get(), extrusions, shape, job);
    });
    if (model && !m_panel->Text().trimmed().isEmpty()) {
        const xMeshLabel blank({}, TCADObjectType::Model, 0, model->get());
        const auto text = PlaceOnFront(blank, m_panel->Text(), shape.Up, shape.Front);
        // The letters are made while `blank` can still read the model's mesh, which is moved away
        // for the subtraction. No place for the text gives an empty mesh, and so the message
        // below.
        const xPolyDataPtr letters = text ? xVolumeAddTextWidget::MakeLetters(*text, blank) : MakePolyData();
        if (letters->HasPointsPolys())
            model = RunWithProgress(tr("Engrave Text"), [&](Job& job) {
                // The result replaces `model`: if engraving fails, the check below stops and no
                // model without its text is added.
                return SolidChain(std::move(*model), 1, job).Subtract("Engrave Text", letters.get()).Take();
            });
        else
            m_form.ReportError(tr("The text has no room on the model and is left out."));
    }
    // The plan changes only after this, so a failed run leaves the earlier model in place.
    if (!Succeeded(model)) return;
    // One model is remembered for each scan. Making it again replaces that one and leaves those of
    // other scans alone.
    auto made = std::find_if(m_made.begin(), m_made.end(), [&](const Made& m) { return m.Scan == scan; });
    if (made == m_made.end()) made = m_made.insert(made, {scan, nullptr});
    // Deleted before the new one is added, so that its name is free again. Otherwise a second run
    // would turn "Model" into a name made of teeth.
    if (made->Model && !made->Model->IsDeleted()) m_form.Item3DCollection->DeleteItem(made->Model);
    made->Model = planmodel::Add(m_form, **model, *scan, pins);
    // Both have the same surface: shown together they flicker.
    m_form.SetItemVisibility(scan, false);
    m_form.SetIsSceneChanged();
    m_form.Draw();
    m_form.ShowInfo(tr("The model is in the plan. Its file is written on the export page."));
}

void RegisterModels() {
    RegisterPlannerPart("models", 60, [](TMainForm& form) {
        constexpr TabWidgetTab analogModel{19};
        TMainTabWidget& tabs = *form.MainTabWidget;
        // The Design button may be there already, so it is added only when missing, and before the
        // tab that goes under it.
        if (!tabs.getTabButton(TabWidgetTab::Design))
            tabs.addTabSubmenuButton(TModelWizard::tr("Design"), TabWidgetTab::Design, Icon("ik_design"));
        tabs.addTabButton(TabWidgetTab::Design, TModelWizard::tr("Model"), TModelWizard::tr("Model Design"),
                          analogModel, Icon("ik_modelFromScan"));
        // The user comes from the plan and goes back to it.
        tabs.addPage({.layout = _WIZARD_CREATE_MODEL,
                      .tab = analogModel,
                      .make = [&form] { return new TModelWizard(form); },
                      .overlay = true});
    });
}
