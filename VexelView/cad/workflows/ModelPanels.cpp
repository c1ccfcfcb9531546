#include "VexelView/cad/workflows/ModelPanels.h"

#include <QLineEdit>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/models/xModelBuilder.h"
#include "VexelCAD/reconstructions/models/ModelWorkflow.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/models/ModelText.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/dispatch/dispatch.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

namespace {

/// Of the first jaw. Several workflows have such values.
const ModelDesign First(const xReconstruction& workflow) {
    return static_cast<const ModelDesign&>(*workflow.Take().front());
}

}  // namespace

/// The elements follow the design, and each change is a step of undo.
class ModelShapeParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(Shell, tr("Shell"), true, 1)
    PARAM_NUMBER(float, ShellThickness, tr("Shell Thickness"), "mm", 2, 0.5f, 10, 0.1f, 2)
    PARAM_SWITCH(Drain, tr("Drain Cut-Off"), true, 3)
    PARAM_NUMBER(float, NumberOfChannels, tr("No. Of Channels"), "", 8, 2, 20, 1, 4)
    PARAM_NUMBER(float, DrainHeight, tr("Height"), "mm", 2, 0.1f, 10, 0.1f, 5)
    PARAM_SWITCH(BottomGridPattern, tr("Bottom Grid Pattern"), false, 6)
    PARAM_NUMBER(float, BottomGridSquareSize, tr("Square Size"), "mm", 4, 1, 20, 0.1f, 7)
    PARAM_NUMBER(float, BottomGridRotation, tr("Rotation"), "°", 45, 0, 90, 1, 8)
    PARAM_NUMBER(float, BottomGridThickness, tr("Thickness"), "mm", 0.45f, 0.2f, 5, 0.05f, 9)
    PARAM_NUMBER(float, BottomGridHeight, tr("Grid Height"), "mm", 0.8f, 0.2f, 5, 0.1f, 10)
    PARAM_SWITCH(AdjustExtrusionHeight, tr("Auto-Adjust Model Height"), true, 11)
    PARAM_NUMBER(float, ExtrusionHeight, tr("Extrusion Height"), "mm", 5, 2, 50, 0.1f, 12)

public:
    explicit ModelShapeParams(xReconstruction& workflow) : m_workflow(workflow) {
        const ModelDesign design = First(workflow);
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
        ShowWhatCounts();
    }

private:
    template <class Element, class T>
    void Bind(Element& element, const ModelDesign& design, T ModelDesign::*value, const QString& what) {
        element.Value = design.*value;
        element.ChangedCallback = [=, this](auto now, auto) {
            const Act<ModelDesign> set = [=](ModelDesign& d, Job&) -> Status { return d.*value = now, Status(); };
            (void)m_workflow.Change(what, {Workflow<ModelDesign>::Any(set)});  // can't fail
            ShowWhatCounts();
        };
    }
    void ShowWhatCounts() {
        SetShellThicknessVisible(Shell.Value);
        SetDrainVisible(Shell.Value);
        SetNumberOfChannelsVisible(Shell.Value && Drain.Value);
        SetDrainHeightVisible(Shell.Value && Drain.Value);
        const bool offersGrid = ReadIntegerSetting("Custom", "MODEL_BUILDER_BOTTOM_GRID_PATTERN_ON", 0) == 1,
                   grid = Shell.Value && offersGrid && BottomGridPattern.Value;
        SetBottomGridPatternVisible(Shell.Value && offersGrid);
        SetBottomGridSquareSizeVisible(grid);
        SetBottomGridRotationVisible(grid);
        SetBottomGridThicknessVisible(grid);
        SetBottomGridHeightVisible(grid);
    }

    xReconstruction& m_workflow;
};

namespace {

class ModelShapePanel : public QWidget {
public:
    ModelShapePanel(xReconstruction& workflow, QWidget* parent) : QWidget(parent), m_params(workflow) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        column->addWidget(m_controls = new TActiveToolWidget(&m_params, this));
        column->addStretch();
    }
    // The elements' widgets read the parameters as long as they live.
    ~ModelShapePanel() override { delete m_controls; }

private:
    ModelShapeParams m_params;
    QWidget* m_controls;
};

class ModelTextPanel : public QWidget, public qv::enable_dispatch_t {
public:
    ModelTextPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent)
        : QWidget(parent), m_workflow(workflow), m_text(Named(new QLineEdit, "edtText")) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        page::Text(column, "lblText", QObject::tr("Text"));
        column->addWidget(m_text);
        QToolButton* const engrave = page::Button(column, "btnEngrave", QObject::tr("Engrave Text"));
        column->addStretch();
        const QString text = First(workflow).text;
        m_text->setText(text);
        if (text.isEmpty()) m_text->setPlaceholderText(QString(form.DicomPatientName).replace('^', ' '));
        connect(engrave, &QToolButton::clicked, this, [this] { dispatch([this] { Engrave(); }); });
        if (!text.isEmpty() && IsBlank()) dispatch([this] { Engrave(); });
    }

private:
    /// The model was made anew since the text was written.
    bool IsBlank() const {
        for (const auto& design : m_workflow.Take()) {
            xPolyData* const blank = design->Mesh(ModelWorkflow::Blank);
            if (!blank || blank->GetNumberOfPolys() != design->Mesh(Roles::Model)->GetNumberOfPolys()) return false;
        }
        return true;
    }
    void Engrave() {
        const QString text = m_text->text().trimmed();
        std::map<int, MeshPtr> letters;
        for (const auto& design : m_workflow.Take()) {
            xPolyData* const blank = design->Mesh(ModelWorkflow::Blank);
            if (text.isEmpty() || !blank) continue;
            // The jaw's own way up, which the flat bottom lies across.
            const ml::vec3d up{0, 0, design->jaw == xDocument::Maxilla ? -1. : 1.};
            if (xPolyDataPtr made = MakeModelText(blank, text, up, {0, -1, 0}))
                letters[design->jaw] = std::move(made);
            else
                return (void)xError::ShowError(QObject::tr("The text has no room on the model."),
                                               QObject::tr("Engrave Text"));
        }
        const QString what = QObject::tr("Engrave Text");
        Succeeded(m_workflow.Change(what, {Workflow<ModelDesign>::Any(ModelWorkflow::Engrave(text, letters))}), what);
    }

    xReconstruction& m_workflow;
    QLineEdit* m_text;
};

}  // namespace

void RegisterModelPanels() {
    WorkflowPanels::Register("ModelShape", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new ModelShapePanel(workflow, parent);
    });
    WorkflowPanels::Register("ModelText", [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
        return new ModelTextPanel(workflow, form, parent);
    });
    WorkflowPanels::RegisterEnd(ModelWorkflow::Table.element, [](xReconstruction& workflow, TMainForm& form) {
        ToPlan(workflow, form, {{Roles::Model, "Model"}},
               QObject::tr("The model is in the plan. Its file is written on the export page."));
    });
}

#include "ModelPanels.moc"
