/*
 * Fills the side panels for shaping a dental model and for writing texts on it, and hands both to
 * the workflow by name. The controls, the handles in the 3D view and the buttons wrap what they
 * want as acts on ModelDesign and pass them to the workflow's Change; the panels then read the
 * designs back from Take and draw from those, so the designs are the one shared state. Work that
 * redraws, swaps tools or may open a window goes through dispatch, so that the callback that asked
 * for it has returned first. Tools whose callbacks hold a panel are ended in its destructor, and
 * controls that read a panel's parameters are deleted there too, before the parameters go. The
 * registration at the end also supplies the function that turns planned implants into holes for
 * the model.
 */
#include "VexelView/cad/workflows/ModelPanels.h"

#include <vtkBoundingBox.h>

#include <QLabel>
#include <QPointer>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/io/StudyFrame.h"
#include "VexelCAD/library/models/ModelWall.h"
#include "VexelCAD/library/models/xBoundaryExtrude.h"
#include "VexelCAD/library/models/xModelBuilder.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/models/ModelWorkflow.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/models/xBoundaryEdgesExtrudeWidget.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/voxels/PlaceOnFront.h"
#include "VexelCAD/tools/voxels/xVolumeAddTextWidget.h"
#include "VexelView/cad/workflows/FirstText.h"
#include "VexelView/cad/workflows/JawButtons.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/ModelSource.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/models/PlanModel.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/dispatch/dispatch.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

namespace {

/// Of the first jaw. Several workflows have such values.
const ModelDesign First(const xReconstruction& workflow) {
    // Returns a copy, which stays valid after the list from Take is gone. The workflow must have
    // at least one design, since front() of an empty list is undefined.
    return static_cast<const ModelDesign&>(*workflow.Take().front());
}

}  // namespace

/// The elements follow the design, and each change is a step of undo.
class ModelShapeParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(AnalogHoles, tr("Analog Holes"), true, 0)
    PARAM_NUMBER(float, AnalogTolerance, tr("Analog Tolerance"), "mm", 0.12f, 0, 1, 0.01f, 1)
    PARAM_SWITCH(Shell, tr("Shell"), true, 2)
    PARAM_NUMBER(float, ShellThickness, tr("Shell Thickness"), "mm", 2, 0.5f, 10, 0.1f, 3)
    PARAM_SWITCH(Drain, tr("Drain Cut-Off"), true, 4)
    PARAM_NUMBER(float, NumberOfChannels, tr("No. Of Channels"), "", 8, 2, 20, 1, 5)
    PARAM_NUMBER(float, DrainHeight, tr("Height"), "mm", 2, 0.1f, 10, 0.1f, 6)
    PARAM_SWITCH(BottomGridPattern, tr("Bottom Grid Pattern"), false, 7)
    PARAM_NUMBER(float, BottomGridSquareSize, tr("Square Size"), "mm", 4, 1, 20, 0.1f, 8)
    PARAM_NUMBER(float, BottomGridRotation, tr("Rotation"), "°", 45, -180, 180, 1, 9)
    PARAM_NUMBER(float, BottomGridThickness, tr("Thickness"), "mm", 0.45f, 0.05f, 3, 0.05f, 10)
    PARAM_NUMBER(float, BottomGridHeight, tr("Grid Height"), "mm", 0.8f, 0.1f, 5, 0.1f, 11)
    PARAM_SWITCH(AdjustExtrusionHeight, tr("Auto-Adjust Model Height"), true, 12)
    PARAM_NUMBER(float, ExtrusionHeight, tr("Extrusion Height"), "mm", 10, 2, 50, 0.1f, 13)
    PARAM_NUMBER(float, ExtrusionMandibleHeight, tr("Extrusion Mandible Height"), "mm", 5, 2, 50, 0.1f, 14)
    PARAM_NUMBER(float, ExtrusionMaxillaHeight, tr("Extrusion Maxilla Height"), "mm", 5, 2, 50, 0.1f, 15)
    PARAM_BUTTON(SetExtrudeDirectionFromView, tr("Set Extrude Direction From View"), 16)
    PARAM_BUTTON(ResetExtrudeDirection, tr("Reset Extrude Direction"), 17)
    PARAM_BUTTON(RestoreDefaultSettings, tr("Restore Default Settings"), 18)

public:
    // The first jaw gives the values to show, while a change through Bind goes to the designs of
    // both jaws.
    explicit ModelShapeParams(xReconstruction& workflow) : m_workflow(workflow) {
        const ModelDesign design = First(workflow);
        Bind(AnalogHoles, design, &ModelDesign::analogHoles, tr("Analog Holes"));
        // One jaw with planned ways is enough to offer the switch, so the designs of both are
        // looked through and not just the first.
        bool isPlanned = false;
        for (const auto& each : workflow.Take())
            isPlanned = isPlanned || !static_cast<const ModelDesign&>(*each).ways.empty();
        SetAnalogHolesVisible(isPlanned);
        // The tolerance lives in the settings and not in the design, so it isn't bound here.
        // ModelShapePanel gives this element its callback.
        SetAnalogToleranceEmit(static_cast<float>(ReadFloatSetting("ModelTools", "Tolerance", 0.12)), false);
        Bind(Shell, design, &ModelDesign::shell, tr("Shell"));
        Bind(ShellThickness, design, &ModelDesign::shellThickness, tr("Shell Thickness"));
        Bind(Drain, design, &ModelDesign::drain, tr("Drain Cut-Off"));
        Bind(NumberOfChannels, design, &ModelDesign::drainChannels, tr("No. Of Channels"));
        Bind(DrainHeight, design, &ModelDesign::drainHeight, tr("Height"));
        Bind(BottomGridPattern, design, &ModelDesign::grid, tr("Bottom Grid Pattern"));
        Bind(BottomGridSquareSize, design, &ModelDesign::gridSquareSize, tr("Square Size"));
        Bind(BottomGridRotation, design, &ModelDesign::gridRotation, tr("Rotation"));
        Bind(BottomGridThickness, design, &ModelDesign::gridThickness, tr("Thickness"));
        Bind(BottomGridHeight, design, &ModelDesign::gridHeight, tr("Grid Height"));
        Bind(AdjustExtrusionHeight, design, &ModelDesign::adjustHeight, tr("Auto-Adjust Model Height"));
        Bind(ExtrusionHeight, design, &ModelDesign::height, tr("Extrusion Height"));
        // With two jaws the common height gives way to one height per jaw. With one jaw it is the
        // other way round.
        const bool hasBoth = workflow.Take().size() > 1;
        // Both are bound even if hidden. For a jaw that the workflow lacks, BindHeight finds no
        // design and the element keeps its default.
        for (const auto& [height, jaw] :
             {std::pair(&ExtrusionMandibleHeight, xDocument::Mandible), {&ExtrusionMaxillaHeight, xDocument::Maxilla}})
            BindHeight(*height, jaw);
        SetExtrusionHeightVisible(!hasBoth);
        SetExtrusionMandibleHeightVisible(hasBoth);
        SetExtrusionMaxillaHeightVisible(hasBoth);
        // The values are emitted and not just assigned, so that the callbacks set by Bind carry
        // them into the design and the remembered settings.
        RestoreDefaultSettings.InvokeCallback = [this] {
            SetShellEmit(Shell.Default, true);
            SetShellThicknessEmit(ShellThickness.Default, true);
            // It sets both jaws, whose own heights stay.
            if (ExtrusionHeight.Visible) SetExtrusionHeightEmit(ExtrusionHeight.Default, true);
            SetAdjustExtrusionHeightEmit(AdjustExtrusionHeight.Default, true);
            SetNumberOfChannelsEmit(NumberOfChannels.Default, true);
            SetDrainHeightEmit(DrainHeight.Default, true);
            SetBottomGridPatternEmit(BottomGridPattern.Default, true);
            SetBottomGridSquareSizeEmit(BottomGridSquareSize.Default, true);
            SetBottomGridRotationEmit(BottomGridRotation.Default, true);
            SetBottomGridThicknessEmit(BottomGridThickness.Default, true);
            SetBottomGridHeightEmit(BottomGridHeight.Default, true);
        };
        // Bind has set the values without running callbacks, so what is shown must be worked out
        // once here.
        ShowWhatCounts();
    }

    /// A closed scan gets no base.
    void EnableBase(bool on) {
        // AnalogHoles and AnalogTolerance are left out on purpose of the list: they concern the
        // implants and not the base, and stay usable on a closed scan.
        SetShellEnable(on);
        SetShellThicknessEnable(on);
        SetDrainEnable(on);
        SetNumberOfChannelsEnable(on);
        SetDrainHeightEnable(on);
        SetBottomGridPatternEnable(on);
        SetBottomGridSquareSizeEnable(on);
        SetBottomGridRotationEnable(on);
        SetBottomGridThicknessEnable(on);
        SetBottomGridHeightEnable(on);
        SetAdjustExtrusionHeightEnable(on);
        SetExtrusionHeightEnable(on);
        SetExtrusionMandibleHeightEnable(on);
        SetExtrusionMaxillaHeightEnable(on);
        SetSetExtrudeDirectionFromViewEnable(on);
        SetResetExtrudeDirectionEnable(on);
        SetRestoreDefaultSettingsEnable(on);
    }

    // Called after the workflow has taken the change, so the listener can read the new design. It
    // may be empty and is tested before each call.
    std::function<void()> Changed;  ///< a value of the design

private:
    // Like Bind, but for the height of one jaw. The start value comes from that jaw's own design
    // and not from the first one, and the new value isn't written to the settings. The element is
    // held by reference, which is fine for a member of this object.
    void BindHeight(params::Number<float>& element, int jaw) {
        for (const auto& design : m_workflow.Take())
            if (design->jaw == jaw) element.Value = static_cast<const ModelDesign&>(*design).height;
        element.ChangedCallback = [=, this, &element](float now, float) {
            // The act meets the designs of both jaws, so it must test the jaw itself; without the
            // test both would get this height.
            const Act<ModelDesign> set = [=](ModelDesign& d, Job&) -> Status {
                if (d.jaw == jaw) d.height = now;
                return {};
            };
            (void)m_workflow.Change(element.Label, {Workflow<ModelDesign>::Any(set)});  // can't fail
            if (Changed) Changed();
        };
    }
    // Ties an element to a field of the design through a pointer to member. A change goes into the
    // designs first, then into the settings if the field is a remembered one, then to the
    // visibility of the other elements, and last to Changed.
    template <class Element, class T>
    void Bind(Element& element, const ModelDesign& design, T ModelDesign::*value, const QString& what) {
        element.Value = design.*value;
        element.ChangedCallback = [=, this](auto now, auto) {
            const Act<ModelDesign> set = [=](ModelDesign& d, Job&) -> Status { return d.*value = now, Status(); };
            (void)m_workflow.Change(what, {Workflow<ModelDesign>::Any(set)});  // can't fail
            // The remembered fields have different types, and pointers to members of unlike types
            // can't be compared. The constexpr test drops those before the comparison is compiled.
            // A field that isn't in the list writes nothing.
            ModelWorkflow::EachRemembered([&]<class Other>(const char* key, Other ModelDesign::*known, double, double) {
                if constexpr (std::is_same_v<T, Other>)
                    if (known == value) WriteFloatSetting(ModelWorkflow::ShapeSettings, key, now);
            });
            ShowWhatCounts();
            if (Changed) Changed();
        };
    }
    // Hides what has no effect at present; the hidden values stay in the design. With Shell on and
    // Drain off, for instance, the thickness and the Drain switch show, but not the channels and
    // their height. With Shell off, the thickness, drain and grid elements are hidden.
    void ShowWhatCounts() {
        SetAnalogToleranceVisible(AnalogHoles.Visible && AnalogHoles.Value);
        SetShellThicknessVisible(Shell.Value);
        SetDrainVisible(Shell.Value);
        SetNumberOfChannelsVisible(Shell.Value && Drain.Value);
        SetDrainHeightVisible(Shell.Value && Drain.Value);
        // The grid has to be allowed by a setting, which counts as off where it is absent.
        // BottomGridPattern itself shows if the grid is offered, its four values only if it is
        // also switched on.
        const bool offersGrid = ReadIntegerSetting("Custom", "MODEL_BUILDER_BOTTOM_GRID_PATTERN_ON", 0) == 1,
                   grid = Shell.Value && offersGrid && BottomGridPattern.Value;
        SetBottomGridPatternVisible(Shell.Value && offersGrid);
        SetBottomGridSquareSizeVisible(grid);
        SetBottomGridRotationVisible(grid);
        SetBottomGridThicknessVisible(grid);
        SetBottomGridHeightVisible(grid);
    }

    // Held by reference and used in the callbacks, so the workflow must outlive this object.
    xReconstruction& m_workflow;
};

namespace {

/// As cutters the drains are long. Shown are the pieces that reach through the wall.
xPolyDataPtr ShownDrains(const xBoundaryExtrude& wall) {
    // Beside is how far a wall point may lie from a channel's line and still count as in its way.
    // Beyond is the length left standing outside the wall, and Inside the least distance from the
    // origin at which a shortened piece ends.
    constexpr double Beside = 3, Beyond = 4, Inside = 12;
    xPolyDataPtr channels = MakePolyData();
    // A deep copy, since the points are moved below and the wall's own drain mesh must keep its
    // length.
    channels->DeepCopy(wall.GetDrainPatternMesh());
    const ml::vec3d origin(wall.GetDrainOrigin()), axis(wall.GetAxis());
    // The part of the way from the drain origin that lies across the axis. Subtracting the
    // projection like this is right only for an axis of length 1.
    const auto flat = [&](const ml::vec3f& p) {
        const ml::vec3d from = ml::vec3d(p) - origin;
        return from - axis * dot(from, axis);
    };
    // Just the second half of the wall's points is searched below, so the result depends on the
    // order in which the extrude mesh stores them.
    const auto both = wall.GetExtrudeMesh()->Points();
    for (ml::vec3f& p : channels->Points()) {
        const ml::vec3d way = flat(p), along = normalized(way);
        // The least reach is 12 - 4 = 8. If no wall point is near the line, a channel point 60
        // away is moved by 60 - 8 - 4 = 48 and ends at 12.
        double reach = Inside - Beyond;
        for (const ml::vec3f& q : both.last(both.size() / 2)) {
            const ml::vec3d at = flat(q);
            // The first length is the distance from the channel's line, the second value how far
            // out the wall point lies along it. Points on the opposite side give negative values
            // and can't raise the reach.
            if (length(at - along * dot(at, along)) < Beside) reach = std::max(reach, dot(at, along));
        }
        // Moves the point back towards the origin, across the axis, so its height stays. With the
        // wall at 25, a point at 60 moves by 60 - 25 - 4 = 31 and ends at 29; a point at 20 gives
        // a negative number and stays where it is.
        p -= ml::vec3f(along * std::max(0., length(way) - reach - Beyond));
    }
    return channels;
}

/// The walls to come are shown around the scans.
class ModelShapePanel : public QWidget, public qv::enable_dispatch_t {
public:
    ModelShapePanel(xReconstruction& workflow, TMainForm& form, QWidget* parent)
        : QWidget(parent), m_workflow(workflow), m_params(workflow) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        // The controls read m_params directly, which is why the destructor deletes them by hand.
        column->addWidget(m_controls = new TActiveToolWidget(&m_params, this));
        // Made hidden; ShowWalls shows it if no jaw yields a wall.
        m_closed = page::Text(column, "lblClosed", QObject::tr("Model doesn't have boundary edges."));
        m_closed->setWordWrap(true);
        m_closed->hide();
        QStringList missing;
        for (const auto& design : workflow.Take())
            for (const int tooth : static_cast<const ModelDesign&>(*design).withoutHole) missing << ToothText(tooth);
        if (!missing.isEmpty())
            page::Text(column, "lblWithoutHole",
                       QObject::tr("Planned implants without a hole, since their jaw has no scan here: %1")
                           .arg(missing.join(", ")))
                ->setWordWrap(true);
        column->addStretch();
        // The direction is asked for at the click and not when the panel is built, so the viewer's
        // present position counts. The button is a member of m_params and may be held by
        // reference.
        const auto turn = [this](params::Button& button, auto&& way) {
            button.InvokeCallback = [this, way, &button] { Change(button.Label, ModelWorkflow::SetUp(way())); };
        };
        turn(m_params.SetExtrudeDirectionFromView, TowardsViewer);
        // A zero vector has no direction, and SetUp gets it as the reset.
        turn(m_params.ResetExtrudeDirection, [] { return ml::vec3f(); });
        // The setting is written at once, ahead of the dispatched part that renews the pins' tools
        // and the holes.
        m_params.AnalogTolerance.ChangedCallback = [this, &form](float now, float) {
            WriteFloatSetting("ModelTools", "Tolerance", now);
            dispatch([this, &form] {
                // Pins that have no model tool yet are passed over, so a new tolerance doesn't
                // make tools nobody asked for.
                for (TPin* const pin : planmodel::Analogs(form))
                    if (pin->GetModelToolPolyObject()) pin->ShowModelTool(true);
                // The planned holes are fetched again only after the pins' tools have been
                // renewed.
                const auto renew = ModelWorkflow::RenewHoles(ModelWorkflow::FindPlannedHoles());
                (void)m_workflow.Change(m_params.AnalogTolerance.Label,
                                        {Workflow<ModelDesign>::Any(renew)});  // can't fail
            });
        };
        // Put off until the element's callback is over, since ShowWalls changes the state of the
        // very controls that called it.
        m_params.Changed = [this] { dispatch([this] { ShowWalls(); }); };
        // Runs after the constructor. The tool must be started before ShowWalls, which hands it
        // the walls, drains and arrows.
        dispatch([this] {
            if (m_workflow.Take().size() > 1) LookFromFront();  // from above, one jaw hides the other
            // One tool serves both jaws, so the loop ends at the first model on which it starts.
            for (const auto& design : m_workflow.Take())
                if (StartStepTool<xBoundaryEdgesExtrudeWidget>(m_workflow.Find({Roles::Model, 0}, design->jaw))) break;
            if (auto* const tool = FindStepTool<xBoundaryEdgesExtrudeWidget>()) {
                // ShowWalls gives the tool at most one arrow, which stands for both jaws; hence
                // the first is the one that was turned.
                tool->GetArrows().Turned = [this](const std::vector<ArrowHandles::Arrow>& turned) {
                    Change(QObject::tr("Extrude Direction"), ModelWorkflow::SetUp(ml::vec3f(turned.front().out)));
                };
                // Drains are moved by jaw, unlike the direction, which is set for the whole
                // workflow.
                tool->GetDrains().Moved = [this](int jaw, const ml::vec3d& way, double turned) {
                    Change(QObject::tr("Drain Cut-Out Transform"),
                           ModelWorkflow::MoveDrains(jaw, ml::vec3f(way), static_cast<float>(turned)));
                };
                tool->GetTeeth().Clicked = [this](const QString& name) {
                    Change(QObject::tr("Analog Holes") + ' ' + name, ModelWorkflow::SwitchHole(name));
                };
            }
            ShowWalls();
            // isVisibleTo asks whether the label would show once the panel does. isVisible would
            // be false as long as the panel itself isn't on the screen.
            if (m_closed->isVisibleTo(this)) xError::ShowError(m_closed->text(), QObject::tr("Model error"));
        });
    }
    // The elements' widgets read the parameters as long as they live.
    ~ModelShapePanel() override {
        // The tool goes first because its callbacks hold this panel. Qt deletes child widgets only
        // in the base destructor, after m_params is gone, so the controls can't be left to it.
        EndStepTool<xBoundaryEdgesExtrudeWidget>();
        delete m_controls;
    }

private:
    // What and act are copied into the dispatched call, as the caller's own are gone by then. The
    // walls are drawn again even if the change failed, so that handles moved by the user go back
    // to what the design says.
    void Change(const QString& what, const Act<ModelDesign>& act) {
        dispatch([=, this] {
            Succeeded(m_workflow.Change(what, {Workflow<ModelDesign>::Any(act)}), what);
            ShowWalls();
        });
    }
    /// By their names. Those that get no hole are named only.
    void ShowAnalogs(xBoundaryEdgesExtrudeWidget& tool) {
        // The gap between the top of a body and its name.
        constexpr double Above = 2;
        std::vector<xTeethSelectionWidget::Tooth> teeth;
        for (const auto& any : m_workflow.Take()) {
            const auto& design = static_cast<const ModelDesign&>(*any);
            for (const PlannedWay& way : design.ways) {
                const Part part{ModelWorkflow::Extrusion, way.number};
                xMeshLabel* const shown = m_workflow.Find(part, design.jaw);
                xPolyData* const body = design.Mesh(part.first, part.second);
                // Without a label in the scene or a mesh in the design there is nothing to show or
                // to measure.
                if (!shown || !body) continue;
                const ml::vec3d out(way.out), middle(body->GetCenter());
                double top = 0;
                // The farthest point of the body along its way, measured from its centre. A body
                // that reaches 5 beyond the centre gets its name at 5 + 2 = 7.
                for (const ml::vec3f& p : body->Points()) top = std::max(top, dot(ml::vec3d(p) - middle, out));
                const bool isChosen = design.GetsHole(way.number);
                // A name is given to chosen and unchosen ones alike, so that a click can choose
                // them again. The body is shown only for the chosen.
                if (design.analogHoles) teeth.push_back({design.PlaceOf(part), middle + out * (top + Above), isChosen});
                shown->SetVisibility(design.analogHoles && isChosen, false);
            }
        }
        // Replaces the whole list. With the holes switched off it is empty, and the names vanish.
        tool.GetTeeth().SetTeeth(std::move(teeth));
    }
    // Computes the walls, drains and arrow afresh from the designs and gives them to the tool.
    // Called after each change of the shape, it changes no design itself. A jaw without a usable
    // scan or rim is skipped and the other is still drawn.
    void ShowWalls() {
        // The least distance kept between the scan's farthest point and the flat bottom when the
        // height is adjusted.
        constexpr float Least = 1;
        const ml::vec3f zero;
        std::vector<xPolyDataPtr> walls;
        std::vector<DrainHandles::Drain> drains;
        std::vector<ArrowHandles::Arrow> arrows;
        double apart = 0;
        // Starts far behind, so that the first wall point takes its place. The smallest y is the
        // front.
        ml::vec3d front(0, 1e9, 0);
        for (const auto& any : m_workflow.Take()) {
            const auto& design = static_cast<const ModelDesign&>(*any);
            xPolyData* const scan = design.Mesh(Roles::Model);
            if (!scan || !scan->HasPointsPolys()) continue;
            // Made once for each jaw and kept, so a new value only updates it and doesn't build it
            // from the scan again.
            auto& wall = m_walls[design.jaw];
            if (!wall) wall = std::make_unique<xBoundaryExtrude>(scan, design.height, nullptr, nullptr, 0.f);
            vtkPoints* const rim = wall->GetBoundaryPoints();
            // Fewer than three points enclose no area, so such a rim can't carry a wall.
            if (!rim || rim->GetNumberOfPoints() < 3) continue;
            const auto shape = ModelWorkflow::ShapeOf(design, scan);
            // Points from the teeth to the base, against the design's way up.
            const ml::vec3f axis(-normalized(shape.Up));
            // This first update has no offset and serves to learn the height correction. The
            // second one below places the bottom with the depth found from it.
            wall->Update(design.height, axis.data(), zero.data(), nullptr, nullptr);
            float depth = wall->GetHeightCorrection();
            // Deepens the base until the whole scan lies above the bottom. If the correction is 12
            // and the farthest point lies at 14.2 along the axis, the depth becomes 14.2 + 1 =
            // 15.2. A correction of 16 would stay as it is.
            if (design.adjustHeight)
                for (const ml::vec3f& p : scan->Points()) depth = std::max(depth, dot(p, axis) + Least);
            // The bottom plane is given by its normal and by a point on it, which is the axis
            // times the depth from the coordinate origin.
            wall->Update(design.height, nullptr, nullptr, axis.data(), (axis * depth).data());
            walls.push_back(DrawWall(*wall, depth));
            // A jaw whose drain is switched off or can't be made gets no entry, and so no handle.
            if (shape.Drain && wall->UpdateDrain(shape.DrainHeight, shape.DrainChannels, ml::vec3f(shape.Front).data(),
                                                 shape.DrainMoved)) {
                drains.push_back({design.jaw, ShownDrains(*wall), ml::vec3d(wall->GetDrainOrigin()), ml::vec3d(-axis)});
            }
            // The first jaw that gets a wall carries the arrow. Index 2 of the bounds is the
            // smallest y, so it stands in front of the scan, at the middle of its width and
            // height.
            if (arrows.empty()) {
                constexpr double Before = 8;  // the front teeth
                const ml::vec3d middle(scan->GetCenter());
                arrows.push_back({0, {middle.x, scan->GetBounds()[2] - Before, middle.z}, ml::vec3d(-axis), {}});
            }
            // Depths are measured from the same origin. For jaws whose axes are opposed, the sum
            // is the distance between the two bottoms: 15.2 and 14.3 show as "29.50 mm".
            apart += depth;
            for (const ml::vec3f& p : walls.back()->Points())
                if (p.y < front.y) front = ml::vec3d(p);
        }
        m_closed->setVisible(walls.empty());
        m_params.EnableBase(!walls.empty());
        // No tool runs if it could start on no model. The label and the controls above are set
        // even then.
        if (auto* const tool = FindStepTool<xBoundaryEdgesExtrudeWidget>()) {
            // With a single wall there is no distance to tell, so the text stays empty.
            tool->ShowWalls(walls, walls.size() > 1 ? QString::number(apart, 'f', 2) + " mm" : QString(), front);
            tool->GetDrains().Show(std::move(drains));
            tool->GetArrows().Show(std::move(arrows));
            ShowAnalogs(*tool);
        }
    }

    xReconstruction& m_workflow;
    ModelShapeParams m_params;
    // By jaw. Emptied only with the panel.
    std::map<int, std::unique_ptr<xBoundaryExtrude>> m_walls;
    QLabel* m_closed;
    QWidget* m_controls;
};

}  // namespace

/// Diameters, of holes that are cut after the model is made.
class ModelHolesParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(AnalogHolesLabel, tr("Analog Holes"), 0)
    PARAM_NUMBER(float, BottomExtrusion, tr("Bottom Extrusion"), "mm", 0.1f, 0.1f, 10, 0.1f, 1)
    PARAM_NUMBER(float, TopExtrusion, tr("Top Extrusion"), "mm", 0.1f, 0.1f, 10, 0.1f, 2)
    PARAM_BUTTON(ApplyButton, tr("Apply"), 3)
    PARAM_BUTTON(ClearButton, tr("Clear"), 3)

public:
    ModelHolesParams() { AnalogHolesLabel.Title = AnalogHolesLabel.BottomBorder = true; }
};

namespace {

/// Texts on the models of both jaws, one of which is shown. The tool has the controls; it begins anew after each text.
class ModelTextPanel : public QWidget, public qv::enable_dispatch_t {
public:
    // m_text begins with a text taken from the plan and then follows what the user types.
    ModelTextPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent)
        : QWidget(parent), m_workflow(workflow), m_text(FirstText(form)) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        for (const auto& design : workflow.Take()) m_jaws.push_back(design->jaw);
        column->addWidget(m_buttons = new JawButtons(
                              m_jaws, [this](int jaw) { Open(jaw); }, this));
        // A click is dispatched, so the button's own handler is over before a tool is ended or
        // started.
        const auto button = [&](const char* name, const QString& text, const std::function<void()>& act) {
            QToolButton* const made = page::Button(column, name, text);
            connect(made, &QToolButton::clicked, this, [this, act] { dispatch(act); });
            return made;
        };
        AddHoles(*column);
        page::Section(column, "lblTitle", QObject::tr("Text Options"));
        m_add = button("btnAddText", QObject::tr("Add Text"), [this] { Tool() ? EndTool() : StartTool(); });
        m_add->setCheckable(true);
        m_remove = button("btnRemoveText", QObject::tr("Remove Text"), [this] { RemoveLast(); });
        auto* const controls = new TActiveToolWidget(this);
        // The controls belong to the text tool and show for no other kind.
        controls->SetEnabledFor({xVolumeAddTextWidget::Kind});
        column->addWidget(controls);
        button("btnOnFront", QObject::tr("Write on the Front"), [this] { WriteOnFront(); });
        column->addStretch();
        // The tool can also end without this button, so the button's checked state follows the
        // input mode and not the click. Registered under this panel, which has to unregister
        // itself.
        xDocument::GetInputMode()->RegisterLambda(this,
                                                  [this](TTool now, TTool, TToolLayer, xInputMode::TToolEndChange) {
                                                      m_add->setChecked(now == xVolumeAddTextWidget::Kind);
                                                  });
        dispatch([this] {
            // The model was made anew since the texts were written.
            for (const auto& design : m_workflow.Take())
                if (const auto texts = Texts(design->jaw); !texts.empty() && IsBlank(*design))
                    Write(QObject::tr("Add Text"), {{design->jaw, texts}});
            // The first jaw is opened after the texts are restored. There must be at least one.
            Open(m_jaws.front());
        });
    }
    ~ModelTextPanel() override {
        // Unregistered before EndTool, so that ending the tool no longer calls back into this
        // panel.
        if (const auto& input = xDocument::GetInputMode()) input->UnregisterLambda(this);
        EndTool();
        delete m_holeControls;  // they look at their parameters as long as they live
    }

private:
    using JawTexts = std::map<int, PlacedText>;

    /// Only where the plan has implants that the models leave room for.
    void AddHoles(QVBoxLayout& column) {
        // Points into designs, which is held in a variable of its own so that the pointer stays
        // valid to the end of the method.
        const ModelDesign* first = nullptr;
        const auto designs = m_workflow.Take();
        for (const auto& design : designs)
            if (const auto& one = static_cast<const ModelDesign&>(*design); !one.cylinders.empty() && !first)
                first = &one;
        if (!first) return;
        // The design keeps radii and the controls show diameters: a radius of 1.5 shows as 3. The
        // way back halves them.
        m_holes.SetBottomExtrusionEmit(2 * first->bottomRadii, false);
        m_holes.SetTopExtrusionEmit(2 * first->topRadii, false);
        for (auto* const diameter : {&m_holes.BottomExtrusion, &m_holes.TopExtrusion})
            diameter->ChangedCallback = [this, diameter](float, float) {
                // Both radii are set together, whichever diameter was changed, so the act needs
                // the present value of the other one too.
                const auto set = Workflow<ModelDesign>::Any(ModelWorkflow::SetExtrusionRadii(
                    m_holes.BottomExtrusion.Value / 2, m_holes.TopExtrusion.Value / 2));
                (void)m_workflow.Change(diameter->Label, {set});  // can't fail
            };
        m_holes.ApplyButton.InvokeCallback = [this] { dispatch([this] { CutHoles(true); }); };
        m_holes.ClearButton.InvokeCallback = [this] { dispatch([this] { CutHoles(false); }); };
        column.addWidget(m_holeControls = new TActiveToolWidget(&m_holes, this));
        ShowHoles();
    }
    // Apply is offered if neither jaw is cut yet and at least one cylinder belongs to a chosen
    // hole, Clear as soon as one jaw is cut.
    void ShowHoles() {
        bool cut = false, chosen = false;
        for (const auto& any : m_workflow.Take()) {
            const auto& design = static_cast<const ModelDesign&>(*any);
            cut = cut || design.extrusionsSubtracted;
            for (const PlannedCylinders& one : design.cylinders) chosen = chosen || design.GetsHole(one.number);
        }
        m_holes.SetApplyButtonEnable(!cut && chosen);
        m_holes.SetClearButtonEnable(cut);
    }
    // Cutting changes the body that the letters sit on. So the present texts of both jaws are
    // written again in the same change, after the cut.
    void CutHoles(bool cut) {
        std::map<int, JawTexts> all;
        for (const int jaw : m_jaws) all[jaw] = Texts(jaw);
        Write(QObject::tr("Extrusions"), all, {Workflow<ModelDesign>::Any(ModelWorkflow::SubtractExtrusions(cut))});
        ShowHoles();
    }

    // Null while another tool or none is active, so callers test it first.
    static xVolumeAddTextWidget* Tool() { return FindStepTool<xVolumeAddTextWidget>(); }
    // The cast isn't checked: it relies on the tool's first parameters being those of the text.
    static xVolumeAddTextParams& Controls(xVolumeAddTextWidget& tool) {
        return *static_cast<xVolumeAddTextParams*>(tool.GetParams().front().mParams);
    }
    // The stored texts by their number; empty for a jaw that the workflow doesn't have.
    JawTexts Texts(int jaw) const {
        for (const auto& design : m_workflow.Take())
            if (design->jaw == jaw) return placedtexts::Read(static_cast<const ModelDesign&>(*design).texts);
        return {};
    }
    // Letters change the number of polygons, so an equal number means that none are in the model
    // yet. A design without a blank counts as not blank.
    static bool IsBlank(const Design& design) {
        xPolyData* const blank = design.Mesh(ModelWorkflow::Blank);
        return blank && blank->GetNumberOfPolys() == design.Mesh(Roles::Model)->GetNumberOfPolys();
    }

    void Open(int jaw) {
        // Set first, since StartTool reads it to find the model and its texts.
        m_jaw = jaw;
        m_buttons->Check(jaw);
        if (m_jaws.size() > 1) ShowOneJaw(m_workflow, jaw);
        LookAtJaw(jaw);
        StartTool();
    }
    // Ending the old tool first also saves the typed text, which the new one is then given. The
    // remove button is set before the model is looked for, so it is right even where no tool can
    // start.
    void StartTool() {
        EndTool();
        m_remove->setEnabled(!Texts(m_jaw).empty());
        xMeshLabel* const model = m_workflow.Find({Roles::Model, 0}, m_jaw);
        if (!model) return;
        // The model is the sole selection before the tool is set, so that it starts on this jaw.
        xSelection only;
        only.Add(model);
        xDocument::GetInstance()->SetSelection(only, nullptr, false);
        xDocument::GetInputMode()->SetTool(xVolumeAddTextWidget::Kind, nullptr, TToolLayer::Default, true, nullptr,
                                           true);
        xVolumeAddTextWidget* const tool = Tool();
        // Setting the tool may not have succeeded, and then there is nothing to fill in.
        if (!tool) return;
        Controls(*tool).SetTextTextEmit(m_text, true);
        // The placed text is read from the tool here and copied into the dispatched call, because
        // by the time Add has run the tool is ended and started anew.
        tool->SetCreateTextCallback([this, tool](const QString& text, xPolyData*, bool, bool, int) {
            m_text = text;
            // The drag that placed it must be over before the progress window opens.
            dispatch([this, placed = tool->GetPlaced()] { Add(placed); });
        });
    }
    void EndTool() {
        if (!Tool()) return;
        // Must be read before the reset, as the controls belong to the tool.
        m_text = Controls(*Tool()).Text.Text;
        xDocument::GetInputMode()->ResetTool(TToolLayer::Default);
    }

    static void Append(JawTexts& texts, const PlacedText& text) {
        // One more than the highest number, and 1 for the first text. After texts 1 and 3 comes 4,
        // so a gap isn't filled and the newest text is the last in the map.
        texts[texts.empty() ? 1 : texts.rbegin()->first + 1] = text;
    }
    // Works on a copy. The design changes only in Write, so a text that finds no room leaves the
    // old ones as they were.
    void Add(const PlacedText& text) {
        JawTexts texts = Texts(m_jaw);
        Append(texts, text);
        Write(QObject::tr("Add Text"), {{m_jaw, texts}});
    }
    void RemoveLast() {
        JawTexts texts = Texts(m_jaw);
        if (texts.empty()) return;
        // The highest number is the text added last.
        texts.erase(std::prev(texts.end()));
        Write(QObject::tr("Remove Text"), {{m_jaw, texts}});
    }
    void WriteOnFront() {
        // The text may have been typed but not placed yet, so it is fetched from the controls.
        if (Tool()) m_text = Controls(*Tool()).Text.Text;
        // Without a running tool the text is engraved.
        const bool engraved = !Tool() || Controls(*Tool()).Engrave.Value;
        std::map<int, JawTexts> all;
        for (const auto& design : m_workflow.Take()) {
            // The jaw's own way up, which the flat bottom lies across.
            const ml::vec3d up{0, 0, design->jaw == xDocument::Maxilla ? -1. : 1.};
            // Measured on the model before letters were put on it, so older texts don't get in the
            // way.
            const xMeshLabel blank({}, TCADObjectType::Model, 0, design->Mesh(ModelWorkflow::Blank));
            auto text = PlaceOnFront(blank, m_text, up, {0, -1, 0});
            // Leaves before Write, so if one jaw has no room, neither is changed.
            if (!text) return NoRoom(QObject::tr("Add Text"));
            text->engraved = engraved;
            JawTexts& texts = all[design->jaw] = Texts(design->jaw);
            // Two names across each other can't be read.
            const vtkBoundingBox room = RoomOf(*text, blank);
            std::erase_if(texts, [&](const auto& old) { return room.Intersects(RoomOf(old.second, blank)); });
            Append(texts, *text);
        }
        Write(QObject::tr("Add Text"), all);
        LookFromFront(30);
    }
    // The box lies along the coordinate axes. Two slanted texts can thus count as overlapping
    // though their letters don't touch.
    static vtkBoundingBox RoomOf(const PlacedText& text, const xMeshLabel& blank) {
        return vtkBoundingBox(xVolumeAddTextWidget::MakeLetters(text, blank)->GetBounds());
    }
    static void NoRoom(const QString& what) {
        xError::ShowError(QObject::tr("The text has no room on the model."), what);
    }

    /// Replaces the texts of those jaws.
    void Write(const QString& what, const std::map<int, JawTexts>& all,
               std::vector<xReconstruction::AnyAct> acts = {}) {
        // The acts passed in come first and one act for each jaw's texts follows, in a single
        // change. Letters are made before that, so a text without room ends the method with the
        // designs untouched.
        for (const auto& [jaw, texts] : all) {
            std::vector<ModelWorkflow::Letters> letters;
            for (const auto& design : m_workflow.Take()) {
                if (design->jaw != jaw) continue;
                const xMeshLabel blank({}, TCADObjectType::Model, 0, design->Mesh(ModelWorkflow::Blank));
                for (const auto& [number, text] : texts) {
                    xPolyDataPtr body = xVolumeAddTextWidget::MakeLetters(text, blank);
                    // Letters without polygons mean that the text found no surface to lie on.
                    if (!body->HasPointsPolys()) return NoRoom(what);
                    letters.push_back({std::move(body), text.engraved});
                }
            }
            // With no texts left the letters are empty too, which is how RemoveLast clears a jaw.
            acts.push_back(Workflow<ModelDesign>::Any(ModelWorkflow::SetTexts(jaw, texts, letters)));
        }
        Succeeded(m_workflow.Change(what, acts), what);
        dispatch([this] { StartTool(); });  // it ends once it has made a text
    }

    xReconstruction& m_workflow;
    // Outlives the single tool: EndTool saves it and StartTool fills it in again.
    QString m_text;
    std::vector<int> m_jaws;
    JawButtons* m_buttons;
    // No jaw until the first Open, which runs after the constructor.
    int m_jaw = -1;
    QToolButton *m_add, *m_remove;
    ModelHolesParams m_holes;
    // Stays null if no design has cylinders; deleting it is then without effect.
    QWidget* m_holeControls = nullptr;
};

}  // namespace

void RegisterModelPanels() {
    RegisterPlannerPart("planned holes", 64, [](TMainForm& form) {
        // The form is held by a QPointer, which turns null when the form is destroyed. The
        // function then finds no holes instead of reading a dead form.
        ModelWorkflow::FindPlannedHoles = [form = QPointer(&form)] {
            std::vector<ModelWorkflow::PlannedHole> holes;
            for (TPin* const pin : form ? planmodel::Analogs(*form) : std::vector<TPin*>()) {
                // Pins without an analog, or whose analog can't be made, give no hole.
                const auto analog = planmodel::HasAnalog(*pin) ? planmodel::AnalogOf(*pin, *form->Volume()) : nullptr;
                if (!analog) continue;
                // Plan and study have different frames. The body and platform are moved as places,
                // the direction without the shift.
                const studyframe::Matrix shown = studyframe::FromPlan();
                const xModelBuilder::Extrusion& way = analog->Extrusion;
                studyframe::Move(*analog->Body, shown);
                // A pin stands for no tooth and gets 0; an implant gets the FDI number from its
                // name. The body is handed over here and must not be read afterwards, while the
                // rest of the analog still can be.
                holes.push_back(
                    {way.IsPin ? 0 : TTeethUtil::ToFdi(pin->GetName()), way.IsPin, MeshPtr(std::move(analog->Body)),
                     ml::vec3f(studyframe::MoveDirection(way.Direction, shown)), static_cast<float>(way.Access)});
                const TModelInfo& model = pin->GetModelInfo();
                // What is left out here keeps the default platform and cylinder sizes.
                if (way.IsPin || model.mesh) continue;  // the library's own mesh leaves all free that is needed
                // A reference to the last element, valid until the next hole is pushed.
                ModelWorkflow::PlannedHole& hole = holes.back();
                hole.platform = ml::vec3f(studyframe::MovePlace(analog->Platform, shown));
                hole.topDiameter = static_cast<float>(model.supportR);
                hole.topLength = static_cast<float>(model.supportLength);
                hole.bottomDiameter = static_cast<float>(model.bottomExtrusionR);
                hole.bottomLength = static_cast<float>(model.baseLength);
            }
            return holes;
        };
    });
    RegisterMeshTool<xBoundaryEdgesExtrudeWidget>();
    RegisterModelSource();
    // The panel is owned by the parent widget, as usual in Qt. The name is the key under which the
    // workflow asks for it.
    WorkflowPanels::Register("ModelShape", [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
        return new ModelShapePanel(workflow, form, parent);
    });
    WorkflowPanels::Register("ModelText", [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
        return new ModelTextPanel(workflow, form, parent);
    });
    // Runs when the model workflow ends and takes the finished model into the plan.
    WorkflowPanels::RegisterEnd(ModelWorkflow::Table.element, [](xReconstruction& workflow, TMainForm& form) {
        ToPlan(workflow, form, {{Roles::Model, "Model"}},
               QObject::tr("The model is in the plan. Its file is written on the export page."));
    });
}

#include "ModelPanels.moc"
