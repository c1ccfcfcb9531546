/*
 * Edits the shapes of what stands on the bar of a jaw: slots, screw seats, spacers with their
 * channels, and locator margins. Three tables pair numbers of a panel with members of a shape, and
 * Read and Write walk them in opposite directions. A row change in the list calls Show, which
 * loads the design into the fields. An edited field goes the other way: its callback dispatches
 * the new shape, and Apply hands it to BarWorkflow. Derived constructors call List themselves,
 * because it leads to Show, which is pure virtual in the base.
 */
#include "VexelView/cad/barparts/BarPartsPanel.h"

#include <QListWidget>
#include <QVBoxLayout>

#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/tools/barparts/xBarLocatorMarginLinesWidget.h"
#include "VexelView/cad/barparts/PlacingPanel.h"
#include "VexelView/cad/workflows/ListStates.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"

namespace {

/// A number of the panel, and what it stands for in the shape.
template <class Params, class Shape>
struct Field {
    // The pointers name members, not objects, so the tables can be constexpr and serve any
    // instance of a panel.
    params::Number<float> Params::*control;
    void (Params::*set)(float value, bool tell);
    float Shape::*member;
    // The panel's number is the member times this. Top Diameter uses 2: 4.5 in the panel is 2.25
    // in TopRadii, and shows as 4.5 again.
    float times = 1;
};

// Members that the table doesn't list keep what Shape itself gives them, so the caller has to fill
// them in, as BarSlotsPanel::Get does with Cylinder.
template <class Params, class Shape, std::size_t Count>
Shape Read(const Params& params, const Field<Params, Shape> (&fields)[Count]) {
    Shape shape;
    for (const auto& field : fields) shape.*field.member = (params.*field.control).Value / field.times;
    return shape;
}

// Passes false for tell: these numbers come from the design and needn't go back to it as a change.
template <class Params, class Shape, std::size_t Count>
void Write(Params& params, const Field<Params, Shape> (&fields)[Count], const Shape& shape) {
    for (const auto& field : fields) (params.*field.set)(shape.*field.member * field.times, false);
}

// Makes the control and its setter from one name, so a row can't pair the control of one number
// with the setter of another.
#define FIELD(Params, Name) &Params::Name, &Params::Set##Name##Emit

using Slots = xBarSlotsParams;
// BaseDiameter is halved although the member has the same name: 9 in the panel is stored as 4.5.
// Rectangled isn't here because it's no number, and Roundness because it belongs to the whole bar.
constexpr Field<Slots, TSlotParams> SlotFields[]{{FIELD(Slots, Angle), &TSlotParams::Angle},
                                                 {FIELD(Slots, Height), &TSlotParams::Height},
                                                 {FIELD(Slots, BaseDiameter), &TSlotParams::BaseDiameter, 2},
                                                 {FIELD(Slots, BaseRoundness), &TSlotParams::BaseRoundness},
                                                 {FIELD(Slots, Width), &TSlotParams::Width},
                                                 {FIELD(Slots, Depth), &TSlotParams::Depth}};

using Seats = xBarParametricScrewSeatParams;
using Seat = TParametricScrewSeatParams;
// No row has a factor: these diameters go into the shape as the panel shows them.
constexpr Field<Seats, Seat> SeatFields[]{{FIELD(Seats, HeadDiameter), &Seat::HeadDiameter},
                                          {FIELD(Seats, HeadHeight), &Seat::HeadHeight},
                                          {FIELD(Seats, CollarDiameter), &Seat::CollarDiameter},
                                          {FIELD(Seats, CollarHeight), &Seat::CollarHeight},
                                          {FIELD(Seats, SeatAngle), &Seat::SeatAngle},
                                          {FIELD(Seats, ChamferHeigth), &Seat::ChamferHeigth},
                                          {FIELD(Seats, ChamferAngle), &Seat::ChamferAngle},
                                          {FIELD(Seats, BaseDiameter), &Seat::BaseDiameter},
                                          {FIELD(Seats, BaseHeight), &Seat::BaseHeight},
                                          {FIELD(Seats, BaseAngle), &Seat::BaseAngle},
                                          {FIELD(Seats, BaseAngledHeight), &Seat::BaseAngledHeight}};

using Spacers = xBarSpacersParams;
// The three diameters become radii, so 5.5 at the bottom is stored as 2.75. The roundnesses aren't
// scaled.
constexpr Field<Spacers, TSpacerParams> SpacerFields[]{
    {FIELD(Spacers, Height), &TSpacerParams::Height},
    {FIELD(Spacers, TopDiameter), &TSpacerParams::TopRadii, 2},
    {FIELD(Spacers, TopRoundness), &TSpacerParams::TopRoundness},
    {FIELD(Spacers, BottomOffset), &TSpacerParams::BottomOffset},
    {FIELD(Spacers, BottomIntDiameter), &TSpacerParams::BottomIntRadii, 2},
    {FIELD(Spacers, BottomExtDiameter), &TSpacerParams::BottomExtRadii, 2},
    {FIELD(Spacers, BottomIntRoundness), &TSpacerParams::BottomIntRoundness},
    {FIELD(Spacers, BottomExtRoundness), &TSpacerParams::BottomExtRoundness},
    {FIELD(Spacers, BottomExtension), &TSpacerParams::BottomExtension}};

#undef FIELD

}  // namespace

BarPartsPanel::BarPartsPanel(CrownReconstruction& workflow, QWidget* parent, std::optional<BarPart::Kind> kind)
    : BodiesPanel(workflow, parent), m_kind(kind), m_list(Named(new QListWidget, "lstItemList")) {
    m_list->setMaximumHeight(adjustHeight(110));
    m_list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_items->addWidget(m_list);
    // The marks and the fields come from the same copy of the design. Looking up numbers[row]
    // relies on List having added the rows in the order of Numbers().
    connect(m_list, &QListWidget::currentRowChanged, this, [this] {
        const BarDesign bar = Bar();
        const std::vector<int> numbers = Numbers();
        ShowListStates(*m_list, [&](int row) { return IsDone(bar.parts.at(numbers[row])); });
        if (Number()) Show(bar, Number());
    });
}

std::vector<int> BarPartsPanel::Numbers() const {
    return m_kind ? BarParts::Standing(Bar(), *m_kind) : BarParts::Standing(Bar());
}

// Without a current row, -1 turns into the largest size_t, so the one comparison covers both no
// choice and a row past the end.
int BarPartsPanel::Number() const {
    const std::vector<int> numbers = Numbers();
    const auto row = static_cast<std::size_t>(m_list->currentRow());
    return row < numbers.size() ? numbers[row] : 0;
}

// Another tooth of the same jaw keeps the list and the chosen row.
void BarPartsPanel::OnToothChosen() {
    if (m_listed != Jaw()) List();
}

void BarPartsPanel::List() {
    // Has to be read before m_listed is overwritten and the list cleared. Listing the same jaw
    // again keeps row 2 at 2, another jaw starts at 0, and max turns the -1 of no choice into 0.
    const int row = m_listed == Jaw() ? std::max(0, m_list->currentRow()) : 0;
    m_listed = Jaw();
    {
        // Keeps clearing and filling from calling Show on a half-built list. The blocker ends with
        // this block, so setCurrentRow below is heard; as clear left no current row, even row 0
        // counts as a change.
        const QSignalBlocker quiet(m_list);
        m_list->clear();
        const BarDesign bar = Bar();
        for (const int number : Numbers())
            m_list->addItem(QString("%1: %2").arg(BarParts::TitleOf(bar, number), bar.parts.at(number).name));
    }
    m_list->setCurrentRow(row);
}

// Wraps around: of three rows, 2 is followed by 0. An empty list is left alone, which also avoids
// a modulo by zero. With a single row nothing changes and no signal comes.
void BarPartsPanel::Next() const {
    if (m_list->count()) m_list->setCurrentRow((m_list->currentRow() + 1) % m_list->count());
}

bool BarPartsPanel::Apply(const QString& what, const Act<BarDesign>& act) {
    return Succeeded(BarWorkflow::Change(m_workflow, Jaw(), what, act), what);
}

BarSlotsPanel::BarSlotsPanel(CrownReconstruction& workflow, QWidget* parent) : BarPartsPanel(workflow, parent) {
    // The number and the shape are taken when the callback runs, so choosing another row before
    // the dispatched work runs doesn't send the edit to the wrong part. Apply To All passes no
    // number.
    const auto change = [this](std::optional<int> number) {
        dispatch([this, number, shape = Get()] {
            ShowFields();
            Apply(tr("Slot Setup"), BarParts::ShapeSlots(shape, number));
        });
    };
    // The callbacks outlive this constructor, so they hold a copy of change. They ignore their
    // arguments, as Get reads all the fields anyway.
    for (const auto& field : SlotFields)
        (m_params.*field.control).ChangedCallback = [this, change](float, float) { change(Number()); };
    m_params.Rectangled.ChangedCallback = [this, change](bool, bool) { change(Number()); };
    m_params.ApplyToAll.InvokeCallback = [change] { change({}); };
    // One roundness holds for the whole bar, so it comes from the design and not from a part in
    // Show.
    m_params.SetRoundnessEmit(Bar().slotRoundness, false);
    m_params.Roundness.ChangedCallback = [this](float roundness, float) {
        dispatch([this, roundness] {
            // The comma stores the value first and then returns a default Status as the result of
            // the act.
            Apply(tr("Cut Roundness"), [=](BarDesign& bar, Job&) { return bar.slotRoundness = roundness, Status(); });
        });
    };
    List();
    AddControls(m_params);
    m_items->addStretch();
    ShowTeeth();
}

// Reads hidden fields too: a rectangular slot still carries the BaseDiameter that the panel
// doesn't show.
TSlotParams BarSlotsPanel::Get() const {
    TSlotParams shape = Read(m_params, SlotFields);
    shape.Cylinder = !m_params.Rectangled.Value;
    return shape;
}

void BarSlotsPanel::ShowFields() {
    const bool rectangled = m_params.Rectangled.Value;
    m_params.SetBaseDiameterVisible(!rectangled);
    m_params.SetWidthVisible(rectangled);
    m_params.SetDepthVisible(rectangled);
}

void BarSlotsPanel::Show(const BarDesign& design, int number) {
    const TSlotParams& shape = design.parts.at(number).slot;
    Write(m_params, SlotFields, shape);
    // Has to come before ShowFields, which decides by this switch what is visible.
    m_params.SetRectangledEmit(!shape.Cylinder, false);
    ShowFields();
}

BarSeatsPanel::BarSeatsPanel(CrownReconstruction& workflow, QWidget* parent)
    : BarPartsPanel(workflow, parent, BarPart::Kind::Screw) {
    const auto change = [this](std::optional<int> number) {
        dispatch([this, number, shape = Read(m_params, SeatFields)] {
            // After a refused shape the fields hold numbers that the design doesn't have, so they
            // are loaded again. The row is asked for anew because number is empty after Apply To
            // All.
            if (!Apply(tr("Parametric Screw Seats"), BarParts::ShapeSeats(shape, number)) && Number())
                Show(Bar(), Number());
        });
    };
    for (const auto& field : SeatFields)
        (m_params.*field.control).ChangedCallback = [this, change](float, float) { change(Number()); };
    m_params.ApplyToAll.InvokeCallback = [change] { change({}); };
    List();
    AddControls(m_params);
    m_items->addStretch();
    ShowTeeth();
}

void BarSeatsPanel::Show(const BarDesign& design, int number) {
    Write(m_params, SeatFields, design.parts.at(number).seat);
}

BarSpacersPanel::BarSpacersPanel(CrownReconstruction& workflow, QWidget* parent)
    : BarPartsPanel(workflow, parent, BarPart::Kind::Locator) {
    const auto change = [this](std::optional<int> number) {
        dispatch([this, number, shape = Read(m_params, SpacerFields)] {
            Apply(tr("Spacer Setup"), BarParts::ShapeSpacers(shape, number));
        });
    };
    // Unlike change, this reads the fields only when the dispatched work runs; just the number is
    // fixed beforehand.
    const auto open = [this](std::optional<int> number) {
        dispatch([this, number] {
            // Skip is the opposite of Enabled, and the diameter is halved: 3 becomes 1.5 in
            // SlotRadii, which ShowChannel doubles again.
            const TLocatorChannelParams channel{!m_channel.Skip.Value, m_channel.Diameter.Value / 2,
                                                m_channel.Height.Value};
            // Needed for the visibility: the sizes have to go or come back as soon as Skip is
            // switched.
            ShowChannel(channel);
            Apply(tr("Slot Setup"), BarParts::ShapeChannels(channel, number));
        });
    };
    for (const auto& field : SpacerFields)
        (m_params.*field.control).ChangedCallback = [this, change](float, float) { change(Number()); };
    m_params.ApplyToAll.InvokeCallback = [change] { change({}); };
    m_channel.Skip.ChangedCallback = [this, open](bool, bool) { open(Number()); };
    for (auto* const size : {&m_channel.Diameter, &m_channel.Height})
        size->ChangedCallback = [this, open](float, float) { open(Number()); };
    m_channel.ApplyToAll.InvokeCallback = [open] { open({}); };
    List();
    AddControls(m_params);
    page::Section(m_items, "lblSlotSetup", tr("Slot Setup"));
    AddControls(m_channel);
    m_items->addStretch();
    ShowTeeth();
}

void BarSpacersPanel::Show(const BarDesign& design, int number) {
    Write(m_params, SpacerFields, design.parts.at(number).spacer);
    ShowChannel(design.parts.at(number).channel);
}

void BarSpacersPanel::ShowChannel(const TLocatorChannelParams& channel) {
    m_channel.SetSkipEmit(!channel.Enabled, false);
    m_channel.SetDiameterEmit(2 * channel.SlotRadii, false);
    m_channel.SetHeightEmit(channel.SlotHeight, false);
    m_channel.SetDiameterVisible(channel.Enabled);
    m_channel.SetHeightVisible(channel.Enabled);
    m_channel.SetApplyToAllVisible(channel.Enabled);
}

LocatorMarginsPanel::LocatorMarginsPanel(CrownReconstruction& workflow, QWidget* parent)
    : BarPartsPanel(workflow, parent, BarPart::Kind::Locator) {
    auto* const controls = new TActiveToolWidget(this);
    controls->SetEnabledFor({xBarLocatorMarginLinesWidget::Kind});
    m_items->addWidget(controls);
    m_items->addStretch();
    ShowTeeth();
    List();
}

LocatorMarginsPanel::~LocatorMarginsPanel() {
    // Defined in the tool holds a pointer to this panel, so the tool must not go on after it.
    EndStepTool<xBarLocatorMarginLinesWidget>();
}

void LocatorMarginsPanel::Show(const BarDesign& design, int number) {
    // A running tool is kept from one locator to the next and only gets new data below.
    auto* tool = FindStepTool<xBarLocatorMarginLinesWidget>();
    if (!tool) tool = StartStepTool<xBarLocatorMarginLinesWidget>(FindBar(m_workflow, Jaw()));
    const auto place = BarParts::FindPlace(design, number);
    if (!tool || !Succeeded(place, tr("Margin Lines"))) return;
    std::vector<vtkActor*> bodies;
    // A locator needn't have all three bodies; those not found are left out.
    for (const Role& role : {BarParts::Locator, BarParts::Cap, BarParts::Retention})
        if (const xMeshLabel* const body = m_workflow.Find({role, number}, Jaw())) bodies.push_back(body->GetActor());
    std::vector<std::vector<ml::vec3f>> done;
    // Goes through all the locators of the bar, the current one included.
    for (const int one : BarParts::Standing(design, BarPart::Kind::Locator))
        done.push_back(BarParts::MarginOf(design, one));
    tool->SetLocator(*place, std::move(bodies), done);
    tool->Defined = [this, number](const ml::vec3f& on) {
        // Show below assigns Defined again. Doing that from within Defined would destroy the
        // function while it runs, so the work is dispatched.
        dispatch([=, this] {
            if (!Apply(tr("Margin Line"), BarParts::SetMargin(number, on))) return;
            Next();
            // With a single locator Next changes no row and so doesn't lead to Show; this call
            // brings the new margin into the tool in that case too.
            if (Number()) Show(Bar(), Number());
        });
    };
}
