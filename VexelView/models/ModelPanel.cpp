/*
 * Shows the settings of a printable model, stores them when they change and hands them out as a
 * ModelShape. The parameter object loads the stored values first and attaches its callbacks after
 * that, so that loading doesn't count as a change. ModelPanel puts the elements on a widget and
 * passes the buttons and the tolerance on to handlers that its owner may set at any time. Shape
 * reads the values at the moment of the call.
 */
#include "VexelView/models/ModelPanel.h"

#include <QVBoxLayout>
#include <numeric>

#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/tools/params/declare.h"
#include "foundation/settings/xIni.h"

// The elements differ in how they are kept. Those in EachRemembered are stored in the group of
// this panel, AnalogTolerance is stored under a key of its own by ModelPanel, and Surface and Text
// aren't stored here.
class TModelCreateWidgetParams : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(Surface, tr("3D Object"), {}, {}, 0, 0)
    PARAM_NUMBER(float, AnalogTolerance, tr("Analog Tolerance"), "mm", 0, 0, 1, 0.01f, 1)
    PARAM_SWITCH(Shell, tr("Shell"), true, 2)
    PARAM_NUMBER(float, ShellThickness, tr("Shell Thickness"), "mm", 2, 0.5f, 10, 0.1f, 3)
    PARAM_SWITCH(Drain, tr("Drain Cut-Off"), true, 4)
    PARAM_NUMBER(int, NumberOfChannels, tr("No. Of Channels"), "", 8, 2, 20, 1, 5)
    PARAM_NUMBER(float, DrainHeight, tr("Height"), "mm", 2, 0.1f, 10, 0.1f, 6)
    PARAM_SWITCH(AdjustExtrusionHeight, tr("Auto-Adjust Model Height"), true, 7)
    PARAM_NUMBER(float, ExtrusionHeight, tr("Extrusion Height"), "mm", 10, 2, 50, 0.1f, 8)
    PARAM_LINE_EDIT(Text, tr("Text"), 9)
    PARAM_BUTTON(SetExtrudeDirectionFromView, tr("Set Extrude Direction From View"), 10)
    PARAM_BUTTON(ResetExtrudeDirection, tr("Reset Extrude Direction"), 11)
    PARAM_BUTTON(RestoreDefaultSettings, tr("Restore Default Settings"), 12)

public:
    TModelCreateWidgetParams();

private:
    /// Values whose elements are hidden have no effect.
    void ShowWhatCounts() {
        // The drain depends on the shell, and its two values depend on both switches. With Shell
        // off and Drain on, these four elements are hidden.
        SetShellThicknessVisible(Shell.Value);
        SetDrainVisible(Shell.Value);
        SetNumberOfChannelsVisible(Shell.Value && Drain.Value);
        SetDrainHeightVisible(Shell.Value && Drain.Value);
    }
    /// The elements that are remembered, each with its key and with what sets it.
    template <class Apply>
    void EachRemembered(Apply&& apply) {
        // Setters take a double so that one kind of visitor serves switches, whole numbers and
        // floats. For a switch anything but 0 means on, and int(v) cuts off a fraction. The keys
        // are those in the stored settings: a changed key loses the user's value.
        apply("Shell", Shell, [this](double v) { SetShellEmit(v != 0, true); });
        apply("ShellThickness", ShellThickness, [this](double v) { SetShellThicknessEmit(float(v), true); });
        apply("DrainCut-Off", Drain, [this](double v) { SetDrainEmit(v != 0, true); });
        apply("No.OfChannels", NumberOfChannels, [this](double v) { SetNumberOfChannelsEmit(int(v), true); });
        apply("Height", DrainHeight, [this](double v) { SetDrainHeightEmit(float(v), true); });
        apply("Auto-AdjustModelHeight", AdjustExtrusionHeight,
              [this](double v) { SetAdjustExtrusionHeightEmit(v != 0, true); });
        apply("ExtrusionHeight", ExtrusionHeight, [this](double v) { SetExtrusionHeightEmit(float(v), true); });
    }
};

TModelCreateWidgetParams::TModelCreateWidgetParams() {
    // Static, so that the callbacks can use it without a capture long after the constructor has
    // ended.
    static const QString group = "BoundaryEdgesExtrudeWidget";
    SetAnalogToleranceEmit(float(ReadFloatSetting("ModelTools", "Tolerance", 0.12)), false);
    EachRemembered([this](const char* key, auto& element, const auto& set) {
        set(ReadFloatSetting(group, key, element.Default));
        // Attached after the stored value has been set, so loading doesn't write the value back.
        // Keeping only the pointer to the key is enough, because the keys are string literals.
        element.ChangedCallback = [this, key](auto now, auto) {
            WriteFloatSetting(group, key, now);
            ShowWhatCounts();
        };
    });
    // Uses the same list and setters as loading. The tolerance isn't in that list and keeps its
    // value, as do the text and the chosen surface.
    RestoreDefaultSettings.InvokeCallback = [this] {
        EachRemembered([](const char*, auto& element, const auto& set) { set(element.Default); });
    };
    // Needed once by hand, since the first values were set before the callbacks that do this were
    // attached.
    ShowWhatCounts();
}

ModelPanel::ModelPanel(QWidget* parent) : QWidget(parent), m_params(new TModelCreateWidgetParams) {
    // An owner may leave a handler unset, and calling an empty std::function throws. The handlers
    // are looked up when the event comes, so they may be set after construction.
    const auto run = [](const std::function<void()>& handler) {
        if (handler) handler();
    };
    m_params->AnalogTolerance.ChangedCallback = [this, run](float now, float) {
        // Stored before the handler runs, so that a handler that reads the setting finds the new
        // value.
        WriteFloatSetting("ModelTools", "Tolerance", now);
        run(ToleranceChanged);
    };
    m_params->SetExtrudeDirectionFromView.InvokeCallback = [this, run] { run(DirectionFromView); };
    m_params->ResetExtrudeDirection.InvokeCallback = [this, run] { run(ResetDirection); };
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(m_controls = new TActiveToolWidget(m_params.get(), this));
}

// Members are destroyed before the base class deletes its child widgets. Left to that order,
// m_params would be gone while m_controls still lives.
ModelPanel::~ModelPanel() {
    // The elements' widgets read the parameters as long as they live.
    delete m_controls;
}

void ModelPanel::SetSurfaces(const std::vector<QString>& names, int selected) {
    // The list is rebuilt only when the labels differ. Its numbers run from 0, which makes the
    // selected number an index into the names, as Surface() returns it.
    if (names != m_params->Surface.ItemLabels) {
        std::vector<int> numbers(names.size());
        std::iota(numbers.begin(), numbers.end(), 0);
        m_params->SetSurfaceItems(numbers, names);
        emit m_params->NotifySurfaceAllChanged();
    }
    m_params->SetSurfaceSelectedEmit(selected, false, true);
}

void ModelPanel::SetText(const QString& text) {
    m_params->SetTextTextEmit(text, false);
}

QString ModelPanel::Text() const {
    return m_params->Text.Text;
}

int ModelPanel::Surface() const {
    return m_params->Surface.Selected;
}

xModelBuilder::ModelShape ModelPanel::Shape() const {
    xModelBuilder::ModelShape shape;
    shape.Height = m_params->ExtrusionHeight.Value;
    shape.AdjustHeight = m_params->AdjustExtrusionHeight.Value;
    shape.Shell = m_params->Shell.Value;
    shape.ShellThickness = m_params->ShellThickness.Value;
    // The switch keeps its own value while it is hidden, so it has to be combined with Shell here.
    // Shell off and Drain on gives false, and turning Shell on again brings the drain back.
    shape.Drain = shape.Shell && m_params->Drain.Value;
    shape.DrainHeight = m_params->DrainHeight.Value;
    shape.DrainChannels = m_params->NumberOfChannels.Value;
    return shape;
}

#include "ModelPanel.moc"
