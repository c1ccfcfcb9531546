/*
 * Offers a panel beside the waxup's screw step, in which the user marks the rim of each screw
 * opening and the screw is detected from the points. Choosing a tooth starts the margin tool with
 * that tooth's line; the tool reports changes to Take, which stores the line and runs the
 * detection once there are enough points. The lines live in this panel only and are gone with it.
 */
#include "VexelView/cad/hybrids/DetectScrewsPanel.h"

#include <QLabel>
#include <QVBoxLayout>

#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/hybrids/ScrewSources.h"
#include "VexelCAD/reconstructions/restorations/HybridTeeth.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/margins/xMarginLinesWidget.h"
#include "VexelView/cad/crowns/CrownPanel.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"

namespace {

/// A line around each opening tells where the screw is.
class DetectScrewsPanel : public CrownPanel {
public:
    DetectScrewsPanel(CrownReconstruction& workflow, QWidget* parent) : CrownPanel(workflow, parent) {
        page::Text(m_items, "lblDetectScrews",
                   tr("Click points on the rim of the opening through which the tooth is screwed down."))
            ->setWordWrap(true);
        m_items->addWidget(new TActiveToolWidget(this));
        m_items->addStretch();
        OnToothChosen();
        ShowTeeth();
    }
    // The tool's Keep callback captures this panel, so the tool has to end first.
    ~DetectScrewsPanel() override { EndStepTool<xMarginLinesWidget>(); }

private:
    // A tooth counts as done once its line is defined, even if there were too few points for a
    // detection.
    bool IsDone(const CrownDesign&, int tooth) const override {
        const auto line = m_lines.find(tooth);
        return line != m_lines.end() && line->second.IsDefined();
    }
    void OnToothChosen() override {
        auto* const tool = StartStepTool<xMarginLinesWidget>(m_workflow.Find({Roles::Model, 0}, Jaw()));
        if (!tool) return;
        ShowScanAlone();
        // An existing line is kept by try_emplace, so coming back to a tooth shows its points
        // again; a new tooth starts with an empty manual line.
        tool->SetLines({m_lines.try_emplace(Tooth(), xMarginLine{.tooth = Tooth(), .manual = true}).first->second});
        tool->SetTooth(Tooth());
        tool->Keep = [this](const xMarginLine& line, const QString&) { Take(line); };
    }
    /// The waxup lies over the structure.
    void ShowScanAlone() {
        // The previous looks are destroyed before the same objects are borrowed again.
        m_hidden.clear();
        for (const CrownDesign& design : m_workflow.Take())
            for (const int tooth : design.Restored())
                for (const Role& role : {CrownWorkflow::Merged, CrownWorkflow::ScrewAccess, CrownWorkflow::Bottom})
                    if (xMeshLabel* const object = m_workflow.Find({role, tooth}))
                        m_hidden.push_back(std::make_unique<BorrowedLook>(object, HideObject));
    }
    /// The first points don't tell a circle yet.
    void Take(const xMarginLine& line) {
        constexpr std::size_t Enough = 4;
        m_lines[line.tooth] = line;
        // Three points are stored but detect nothing. The fourth starts the detection, and each
        // later change repeats it with the whole line.
        if (line.IsDefined() && line.seeds.size() >= Enough)
            Change(tr("Detect Screw Accesses"), {ScrewSources::Detect(line)});
        ShowTeeth();
    }

    std::map<int, xMarginLine> m_lines;
    std::vector<std::unique_ptr<BorrowedLook>> m_hidden;
};

}  // namespace

void OfferDetectionOfScrews() {
    // Must admit crown reconstructions only, since the reference cast below throws on others.
    const auto isFor = [](const xReconstruction& workflow) {
        return workflow.GetTable().type == HybridTeeth::OnStructure && workflow.Panel() == "WaxupScrews";
    };
    WorkflowPanels::OfferAside({"btnDetectScrewAccesses", QObject::tr("Detect Screw Accesses"), isFor,
                                [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
                                    return new DetectScrewsPanel(dynamic_cast<CrownReconstruction&>(workflow), parent);
                                }});
}
