/*
 * Offers a button that opens the settings for a cut, and runs the cut with them. The first two
 * constructors wrap a change of a setup workflow into a Run, so that Start handles each workflow
 * alike: it resets the tools, runs the cut, and reports a failure or that nothing was cut.
 */
#include "VexelView/cad/smile/OcclusalCut.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Succeeded.h"

OcclusalCut::OcclusalCut(SetupReconstruction& workflow, TMainForm& form, Cut cut, QWidget* parent)
    : OcclusalCut(workflow, form, std::move(cut), parent,
                  {"btnCutOcclusal", tr("Cut Occlusal"), tr("Nothing reaches into the other jaw.")}) {
    setVisible(std::ranges::any_of(workflow.Take(),
                                   [](const SetupDesign& design) { return design.Mesh(SetupWorkflow::OtherJaw); }));
}

OcclusalCut::OcclusalCut(SetupReconstruction& workflow, TMainForm& form, Cut cut, QWidget* parent, Texts texts)
    : OcclusalCut(
          [&workflow, cut = std::move(cut), title = texts.title](float offset, float roundness, const auto& jaws) {
              return workflow.Change(title, {cut(offset, roundness, jaws)});
          },
          form, parent, texts) {}

OcclusalCut::OcclusalCut(Run run, TMainForm& form, QWidget* parent, Texts texts)
    : QWidget(parent),
      m_run(std::move(run)),
      m_texts(std::move(texts)),
      m_form(form),
      m_controls(new TActiveToolWidget(&m_params, this)) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    QToolButton* const button = page::Button(column, m_texts.button, m_texts.title, true);
    column->addWidget(m_controls);
    m_controls->hide();
    connect(button, &QToolButton::toggled, m_controls, &QWidget::setVisible);
    m_params.SetOffsetEmit(m_texts.offset, false);
    m_params.Cut.InvokeCallback = [this] { dispatch([this] { Start(); }); };
}

OcclusalCut::~OcclusalCut() {
    // Left to QWidget, they would go only after m_params, since members are destroyed before the
    // base class.
    delete m_controls;  // they read the parameters as long as they live
}

void OcclusalCut::Start() {
    xDocument::GetInputMode()->ResetTools(false);
    // Shared, so that the act which counts can hold it beyond this call.
    const auto jaws = std::make_shared<int>(0);
    if (!Succeeded(m_run(m_params.Offset.Value, m_params.Roundness.Value, jaws), m_texts.title)) {
        if (Refused) Refused();
        return;
    }
    // Success with a count of 0 means nothing reached into the other body; after any cut the count
    // is higher and no message appears.
    if (*jaws == 0) m_form.ShowInfo(m_texts.nothing);
}
