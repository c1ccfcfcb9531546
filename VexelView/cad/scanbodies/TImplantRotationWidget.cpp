/*
 * Lets the user turn registered implants step by step and shows each turn against the scan.
 * Choosing a tooth freezes the pose of its implant in m_frame, and everything in the preview is
 * drawn relative to that frame. The buttons don't touch the preview: they change the workflow,
 * whose notification leads to Show, which reads the design afresh. Undo and redo are meant to
 * reach the picture by the same way, so Show has to cope with an implant that is gone.
 */
#include "VexelView/cad/scanbodies/TImplantRotationWidget.h"

#include <QGraphicsView>
#include <QPushButton>
#include <QVBoxLayout>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelView/cad/libraries/CataloguePreview.h"
#include "VexelView/cad/scanbodies/ScanAround.h"
#include "VexelView/cad/workflows/HistoryButtons.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/TTeethView.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/Succeeded.h"

TImplantRotationWidget::TImplantRotationWidget(xReconstruction& workflow, int tooth, bool only, QWidget* parent,
                                               const std::vector<xReconstruction::AnyAct>& after)
    : QDialog(parent), m_workflow(workflow), m_preview(new CataloguePreview(this, {.tilt = 35})) {
    setObjectName("ImplantRotationWidget");
    setWindowTitle(tr("Implant Rotation"));
    // With `only`, m_teeth holds no other tooth than the given one. Choose refuses whatever isn't
    // in this list, so this is the place that restricts the choice.
    for (const auto& design : workflow.Take())
        for (const auto& [number, known] : design->implants)
            if (known.IsRegistered() && (!only || number == tooth)) m_teeth.push_back(number);
    auto* const column = new QVBoxLayout(this);
    auto* const history = new QHBoxLayout;
    column->addLayout(history);
    history->addStretch();
    AddHistoryButtons(*history);
    auto* const row = new QHBoxLayout;
    row->setSpacing(12);
    column->addLayout(row, 1);
    auto* const left = new QVBoxLayout;
    row->addLayout(left);
    // A jaw without a registered implant in m_teeth gets no chart.
    for (const bool isUpper : {true, false})
        if (std::ranges::any_of(m_teeth, [&](int one) { return teeth::IsUpper(one) == isUpper; }))
            AddChart(*left, isUpper);
    left->addWidget(m_controls = new TActiveToolWidget(&m_params, nullptr));
    left->addStretch();
    row->addWidget(m_preview, 1);
    auto* const close = Named(new QPushButton(tr("Close")), "closeButton");
    close->setAutoDefault(false);  // Return ends the typing of a number
    connect(close, &QPushButton::clicked, this, &QDialog::reject);
    column->addWidget(close, 0, Qt::AlignRight);

    // The turn and the acts in `after` go into one Change, under one name. `after` is captured by
    // copy, because the constructor's reference may be to a temporary, as with the default
    // argument. The tooth and the step are read when the inner lambda runs.
    m_params.Rotate.InvokeCallback = [this, after] {
        dispatch([this, after] {
            const QString what = tr("Rotate Implant");
            std::vector<xReconstruction::AnyAct> acts{ScanBodies::Rotate(m_tooth, m_params.GetStep())};
            acts.insert(acts.end(), after.begin(), after.end());
            Succeeded(m_workflow.Change(what, acts), what, this);
        });
    };
    // The shape is stored with the implant in the workflow, not just in the parameters. Show later
    // hands the changed implant back to m_params.Update.
    m_params.OnPolygonShape = [this](xImplantLibraryEntry::TPolygonShape shape) {
        dispatch([this, shape] {
            const QString what = tr("Polygon Shape");
            Succeeded(m_workflow.Change(what, {ScanBodies::SetPolygonShape(m_tooth, shape)}), what, this);
        });
    };
    // `this` is the key under which the destructor takes the callback back.
    m_workflow.RegisterLambda(this, [this] { dispatch([this] { Show(); }); });
    Choose(tooth);
    resize(860, 600);
}

TImplantRotationWidget::~TImplantRotationWidget() {
    // The workflow is only referenced here and can outlive the dialog, so it must not keep a
    // callback that captures `this`.
    m_workflow.UnregisterLambda(this);
    // The controls read m_params, which is destroyed before QWidget's destructor would delete the
    // child widgets. They therefore have to go first.
    delete m_controls;
}

void TImplantRotationWidget::AddChart(QVBoxLayout& column, bool isUpper) {
    auto* const chart = m_charts.emplace_back(new TTeethView(isUpper ? JawboneType::Maxilla : JawboneType::Mandible));
    page::Chart(&column, isUpper ? "gwMaxilla" : "gwMandible", chart);
    chart->SetAllTeethMode(ToothEditMode::SelectOnly);
    // Choose ends in Show, which updates this same chart. Queued, it runs after the chart has
    // finished handling its click.
    connect(
        chart, &JawChart::objectIdLeftClick, this, [this](const QString& tooth) { Choose(TTeethUtil::ToFdi(tooth)); },
        Qt::QueuedConnection);
}

void TImplantRotationWidget::Choose(int tooth) {
    // A click on a tooth without a listed implant leaves the selection and the frame as they were.
    if (!std::ranges::count(m_teeth, tooth)) return;
    m_tooth = tooth;
    const auto design = TakeJaw(m_workflow, JawOf(m_tooth));
    // The frame is taken here and not in Show: taken anew after each turn, it would cancel the
    // turn and the picture would stand still. Choosing the same tooth again makes its present pose
    // the new start.
    if (const xMarkerRegistration* const known = design->implants.Registered(tooth)) m_frame = *known->transform;
    Show();
}

void TImplantRotationWidget::Show() {
    for (TTeethView* const chart : m_charts) {
        for (const int tooth : m_teeth)
            chart->setObjectInfo(ToothText(tooth), tooth == m_tooth ? ItemStatus::UsedSelected : ItemStatus::Used,
                                 nullptr);
        chart->updateItems();
    }
    const auto design = TakeJaw(m_workflow, JawOf(m_tooth));
    const xMarkerRegistration* const known = design->implants.Registered(m_tooth);
    // The implant can vanish while the dialog is open, for example by undo. The controls are then
    // disabled, and the return below keeps the null pointer from being used.
    m_controls->setEnabled(known);
    if (!known) return m_preview->Show(tr("This tooth has no implant any more."));
    m_params.Update(*known->implant);
    xMarkerRegistration seen = *known;
    // What remains is the movement since the tooth was chosen: the identity at first, and a turn
    // of 30 degrees after one step of 30.
    seen.transform = m_frame.Inverse() * *known->transform;
    std::vector<Catalogue::Body> bodies;
    for (const auto& [part, type] : {std::pair(ImplantPart::Support, TCADObjectType{65}),
                                     {ImplantPart::Implant, TCADObjectType{22}},
                                     {ImplantPart::Marker, TCADObjectType{14}}})
        if (const MeshPtr body = ScanBodies::Placed(seen, part))
            bodies.push_back({body, xColor::Palette(type), QObject::tr(GetObjectTypeInfo(type).name)});
    // A tube along the implant's x axis, from (0, 0, 11) to (6, 0, 11), makes the turn visible
    // even on a round body. After a quarter turn about z from the start it ends at (0, 6, 11) or
    // (0, -6, 11), depending on the direction.
    const MeshPtr direction(MakePolyData());
    constexpr double Height = 11, Length = 6, Thin = 0.15;
    shapes::SetTubes(
        direction.get(),
        {{ml::vec3f((*seen.transform)({0, 0, Height})), ml::vec3f((*seen.transform)({Length, 0, Height}))}}, false,
        Thin);
    bodies.push_back({direction, xColor(0.9f, 0.2f, 0.2f), tr("Direction")});
    // The scan is placed by m_frame alone, so it stays still while the implant turns in it.
    if (const MeshPtr scan = design->Shared(Roles::Model))
        bodies.push_back({ScanAround(*scan, m_frame), xColor::Palette(TCADObjectType::Model),
                          QObject::tr(GetObjectTypeInfo(TCADObjectType::Model).name), 0.5});
    m_preview->Show(bodies);
}
