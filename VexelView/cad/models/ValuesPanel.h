#pragma once

#include <QLabel>
#include <QVBoxLayout>

#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/models/ModelBuilderDesign.h"
#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"
#include "VexelView/cad/models/BuilderPanels.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/dispatch/dispatch.h"
#include "foundation/widgets/Succeeded.h"

using ModelBuilder = Reconstruction<ModelBuilderDesign>;
using BuilderActs = std::vector<Act<ModelBuilderDesign>>;

/// Elements that follow the values of the design; each change is a step of undo, with all that hangs on it.
template <class Params>
class ValuesPanel : public QWidget, public qv::enable_dispatch_t {
public:
    /// `then`: what is computed from the values.
    ValuesPanel(ModelBuilder& workflow, QWidget* parent, std::function<BuilderActs()> then = {})
        : QWidget(parent), m_workflow(workflow), m_start(workflow.Take().front()), m_then(std::move(then)) {
        m_column = new QVBoxLayout(this);
        m_column->setContentsMargins(0, 0, 0, 0);
    }
    ~ValuesPanel() override { Close(); }

    /// `value` finds it in a design.
    template <class Element, class Value>
    void Bind(Element& element, Value value) {
        element.Value = value(m_start);
        element.ChangedCallback = [=, this, &element](auto now, auto) { Set(element.Label, value, now); };
    }
    template <class Value>
    void Set(const QString& what, Value value, auto now) {
        Do(what, [=](ModelBuilderDesign& design, Job&) -> Status { return value(design) = now, Status(); });
    }
    /// With all that hangs on it, once the current event is done.
    void Do(const QString& what, const Act<ModelBuilderDesign>& act) {
        dispatch([=, this] {
            BuilderActs acts{act};
            if (m_then)
                for (auto& next : m_then()) acts.push_back(std::move(next));
            Succeeded(m_workflow.Change(what, acts), what);
            ShowProblems();
            if (Changed) Changed();
        });
    }
    /// `preSets`: the parameters of a PreSetLibrary.
    void Show(QObject* preSets = nullptr) {
        // Above the controls, which can be longer than the page.
        m_problems = page::Text(m_column, "lblProblems", {});
        m_problems->setWordWrap(true);
        m_column->addWidget(m_controls[0] = new TActiveToolWidget(&m_params, this));
        if (preSets) {
            page::Section(m_column, "lblPreSets", QObject::tr("Pre-Set Library"));
            m_column->addWidget(m_controls[1] = new TActiveToolWidget(preSets, this));
        }
        m_column->addStretch();
        ShowProblems();
    }
    void ShowProblems() {
        const QString lines = ProblemsOf(m_workflow);
        m_problems->setText(lines);
        m_problems->setVisible(!lines.isEmpty());
    }

    std::function<void()> Changed;  ///< the design, by this panel
    Params m_params;

protected:
    /// The controls look at their parameters as long as they live.
    void Close() {
        for (QWidget*& controls : m_controls) delete std::exchange(controls, nullptr);
    }

    ModelBuilder& m_workflow;
    QVBoxLayout* m_column;

private:
    const ModelBuilderDesign m_start;
    const std::function<BuilderActs()> m_then;
    std::array<QWidget*, 2> m_controls{};
    QLabel* m_problems = nullptr;
};
