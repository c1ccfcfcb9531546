/*
 * Edits the shape of the free space above each implant, one tooth at a time or for all at once.
 * The fields mirror the shape stored for the selected tooth: an edit goes through Keep into the
 * workflow, and Follow copies the stored values back into the fields and the 3D tool. The tool's
 * own edits, which set the diameter, are stored in the same way.
 */
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/tools/models/xILProvisionalMarginLinesWidget.h"
#include "VexelView/cad/models/BuilderPanels.h"
#include "VexelView/cad/models/ValuesPanel.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"

class xMarginLineExtrusionParams : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(Tooth, tr("Tooth"), {}, {}, 0, 0)
    PARAM_NUMBER(float, VerticalOffset, tr("Vertical Offset"), "mm", 0, 0, 25, 0.01f, 1)
    PARAM_NUMBER(float, CylinderOffset, tr("Cylinder Offset"), "mm", 0.5f, 0.01f, 25, 0.01f, 2)
    PARAM_NUMBER(float, CylinderHeight, tr("Cylinder Height"), "mm", 7, 0.01f, 50, 0.01f, 3)
    PARAM_NUMBER(float, ConeOffset, tr("Cone Offset"), "mm", 0.5f, 0.01f, 25, 0.01f, 4)
    PARAM_NUMBER(float, ConeHeight, tr("Cone Height"), "mm", 2, 0.01f, 50, 0.01f, 5)
    PARAM_BUTTON(ApplyToAll, tr("Apply To All"), 6)
};

namespace {

/// What the models leave free above their implants, one by one.
class ImplantExtrusionsPanel : public ValuesPanel<xMarginLineExtrusionParams> {
public:
    ImplantExtrusionsPanel(ModelBuilder& workflow, QWidget* parent) : ValuesPanel(workflow, parent) {
        std::vector<int> teeth;
        std::vector<QString> names;
        for (const auto& [tooth, circle] : Circles()) {
            teeth.push_back(tooth);
            names.push_back(ToothText(tooth));
        }
        // The list holds the teeth that Circles finds, in ascending order because it is a map.
        // With a single tooth there is nothing to choose or to apply to others, so both controls
        // are hidden.
        m_params.SetToothItems(teeth, names);
        m_params.SetToothVisible(teeth.size() > 1);
        m_params.SetApplyToAllVisible(teeth.size() > 1);
        const int known = m_params.Tooth.Find(workflow.GetActiveTooth());
        // If the workflow's active tooth isn't in the list, Find gives a negative index and the
        // first entry is taken.
        m_params.Tooth.Selected = std::max(known, 0);
        m_params.Tooth.ChangedCallback = [this](int, int) { dispatch([this] { Follow(); }); };
        // Any of the five fields stores the whole shape for the selected tooth; only the name of
        // the step differs, taken from the field's label.
        for (params::Number<float>* const number :
             {&m_params.VerticalOffset, &m_params.CylinderOffset, &m_params.CylinderHeight, &m_params.ConeOffset,
              &m_params.ConeHeight})
            number->ChangedCallback = [this, number](float, float) { Keep(Tooth(), number->Label); };
        // An empty tooth stands for all of them.
        m_params.ApplyToAll.InvokeCallback = [this] { Keep({}, m_params.ApplyToAll.Label); };
        Changed = [this] { Follow(); };
        Show();
        dispatch([this] {
            // Without a tooth there is no jaw to look up, so no tool is started, and Follow
            // returns at once.
            if (auto* const tool = Tooth() ? StartStepTool<xILProvisionalMarginLinesWidget>(
                                                 m_workflow.Find({Roles::Model, 0}, JawOf(*Tooth())))
                                           : nullptr)
                tool->Placed = [this](int tooth, float diameter) {
                    // The tooth is selected without emitting, and the new diameter goes into a
                    // copy of that tooth's stored shape, so its offsets and heights stay as they
                    // were.
                    m_params.SetToothSelectedEmit(m_params.Tooth.Find(tooth), false);
                    TMarginLineExtrusionParams shape = Circles().at(tooth).shape;
                    shape.Diameter = diameter;
                    Do(QObject::tr("Margin line"), ModelBuilderWorkflow::SetExtrusion(tooth, shape));
                };
            Follow();
        });
    }
    // The tool's Placed callback points to this panel, so the tool has to end first.
    ~ImplantExtrusionsPanel() override {
        EndStepTool<xILProvisionalMarginLinesWidget>();
        Close();
    }

private:
    // Empty if the list is; otherwise the index in Selected is turned into a tooth number.
    std::optional<int> Tooth() const {
        const auto& teeth = m_params.Tooth;
        return teeth.Items.empty() ? std::nullopt : std::optional(teeth.Items[teeth.Selected]);
    }
    // Only teeth with both an extrusion and a registered implant count, since the circle's frame
    // comes from the implant's origin and axis. Built anew on each call, so it always shows the
    // current designs.
    std::map<int, xILProvisionalMarginLinesWidget::Circle> Circles() const {
        std::map<int, xILProvisionalMarginLinesWidget::Circle> circles;
        for (const ModelBuilderDesign& design : m_workflow.Take())
            for (const auto& [tooth, shape] : design.extrusions)
                if (const xMarkerRegistration* const found = design.implants.Registered(tooth))
                    circles[tooth] = {ml::frame::upright(found->GetOrigin(), found->GetAxis()), shape};
        return circles;
    }
    // The fields are set without emitting, because their callbacks lead to Keep and would store
    // the values while only some of them are up to date. The selected tooth must still be among
    // the circles, or at throws.
    void Follow() {
        if (!Tooth()) return;
        const auto circles = Circles();
        const TMarginLineExtrusionParams& shape = circles.at(*Tooth()).shape;
        m_params.SetVerticalOffsetEmit(shape.VerticalOffset, false);
        m_params.SetCylinderOffsetEmit(shape.CylinderOffset, false);
        m_params.SetCylinderHeightEmit(shape.CylinderHeight, false);
        m_params.SetConeOffsetEmit(shape.ConeOffset, false);
        m_params.SetConeHeightEmit(shape.ConeHeight, false);
        m_workflow.SetActiveTooth(*Tooth());
        LookAtJaw(JawOf(*Tooth()));
        if (auto* const tool = FindStepTool<xILProvisionalMarginLinesWidget>()) tool->Show(circles);
    }
    void Keep(std::optional<int> tooth, const QString& what) {
        // The panel has no field for the diameter, so it is read from the selected tooth's stored
        // shape, also when the change is meant for all teeth.
        const float diameter = Circles().at(*Tooth()).shape.Diameter;
        Do(what, ModelBuilderWorkflow::SetExtrusion(
                     tooth, {diameter, m_params.VerticalOffset.Value, m_params.CylinderOffset.Value,
                             m_params.CylinderHeight.Value, m_params.ConeOffset.Value, m_params.ConeHeight.Value}));
    }
};

}  // namespace

QWidget* MakeImplantExtrusionsPanel(ModelBuilder& workflow, QWidget* parent) {
    return new ImplantExtrusionsPanel(workflow, parent);
}

#include "ImplantExtrusionsPanel.moc"
