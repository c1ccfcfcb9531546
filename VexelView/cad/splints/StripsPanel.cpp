#include "VexelView/cad/splints/StripsPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/tools/bars/xBarConstructionWidget.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "foundation/widgets/Succeeded.h"

using namespace TryInGuide;

StripsPanel::StripsPanel(xReconstruction& workflow, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_controls(new TActiveToolWidget(&m_params, this)) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(m_controls);
    auto* const tool = new TActiveToolWidget(this);
    tool->SetEnabledFor({xBarConstructionWidget::Kind});
    column->addWidget(tool);
    m_params.SetRoundnessEmit(Upper().stripRoundness, false);
    const auto bind = [this](params::Button& button, std::function<void()> act) {
        button.InvokeCallback = [this, act] { dispatch(act); };
    };
    bind(m_params.AddStrip, [this] {
        const TStrips strips = Upper().strips;
        m_chosen = strips.empty() ? 1 : strips.rbegin()->first + 1;
        Change(m_params.AddStrip.Label, AddStrip(xDocument::Maxilla, m_chosen));
    });
    bind(m_params.RemoveSelectedStrip, [this] { Remove({m_chosen}); });
    bind(m_params.RemoveLastStrip, [this] { Remove({Upper().strips.rbegin()->first}); });
    bind(m_params.RemoveAllStrips, [this] {
        std::vector<int> all;
        for (const auto& [number, path] : Upper().strips) all.push_back(number);
        Remove(all);
    });
    m_params.Strips.ChangedCallback = [this](int now, int) {
        if (now < 0 || now >= std::ssize(m_params.Strips.Items)) return;
        m_chosen = m_params.Strips.Items[now];
        dispatch([this] { Lay(); });
    };
    const auto round = [this] {
        dispatch([this] { Change(m_params.Roundness.Label, RoundStrips(m_params.Roundness.Value)); });
    };
    m_params.Roundness.ChangedCallback = [this, round](float, float) {
        if (!m_params.Roundness.Pressed) round();
    };
    m_params.Roundness.ReleasedCallback = round;
    Follow();
}

StripsPanel::~StripsPanel() {
    EndStepTool<xBarConstructionWidget>();
    delete m_controls;  // they read the parameters as long as they live
}

TryInDesign StripsPanel::Upper() const {
    for (const auto& design : m_workflow.Take())
        if (design->jaw == xDocument::Maxilla) return static_cast<const TryInDesign&>(*design);
    return {};
}

void StripsPanel::Change(const QString& what, const Act<TryInDesign>& act) {
    EndStepTool<xBarConstructionWidget>();
    Succeeded(m_workflow.Change(what, {Workflow<TryInDesign>::Any(act)}), what);
    Follow();
}

void StripsPanel::Remove(const std::vector<int>& numbers) {
    if (!numbers.empty()) Change(QObject::tr("Remove Strip"), RemoveStrips(numbers));
}

void StripsPanel::Follow() {
    const TStrips strips = Upper().strips;
    std::vector<int> numbers;
    std::vector<QString> names;
    for (const auto& [number, path] : strips) {
        numbers.push_back(number);
        names.push_back(QObject::tr("Strip") + ' ' + QString::number(number));
    }
    if (!strips.count(m_chosen)) m_chosen = numbers.empty() ? 0 : numbers.front();
    m_params.SetStripsItems(numbers, names);
    m_params.NotifyStripsAllChanged();
    m_params.SetStripsSelectedItemEmit(m_chosen, false);
    m_params.SetStripsEnable(!numbers.empty());
    m_params.SetRemoveSelectedStripEnable(m_chosen > 0);
    m_params.SetRemoveLastStripEnable(!numbers.empty());
    m_params.SetRemoveAllStripsEnable(!numbers.empty());
    if (m_chosen > 0) Lay();
}

void StripsPanel::Lay() {
    auto* const tool = StartStepTool<xBarConstructionWidget>(m_workflow.Find({Strip, m_chosen}, xDocument::Maxilla));
    if (!tool) return;
    const ml::vec3f up(Upper().up);
    const auto show = [this, up, number = m_chosen] {
        if (auto* const laying = FindStepTool<xBarConstructionWidget>()) {
            const TStrips strips = Upper().strips;
            if (const auto own = strips.find(number); own != strips.end()) laying->SetPath(own->second, up, 2);
        }
    };
    tool->Follow = [up](const BarPath& path) { return BarWorkflow::Sweep(path, up); };
    tool->Keep = [this, show, number = m_chosen](const BarPath& path) {
        const QString what = QObject::tr("Bar Construction");
        Succeeded(m_workflow.Change(what, {Workflow<TryInDesign>::Any(LayStrip(xDocument::Maxilla, number, path))}),
                  what);
        show();
    };
    tool->ShowClearance({}, 0);
    show();
}
