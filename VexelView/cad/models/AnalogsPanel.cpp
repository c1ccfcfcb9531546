/*
 * Lets the user set up the implant analogs of a model tooth by tooth. ChooseTooth is the centre:
 * it fills the controls from the design and brings the charts, the tool in the view and the
 * channels in line with the chosen tooth. Edits take the other way, from the controls through Keep
 * into a named change of the workflow. The constructor first collects the implants, then starts
 * the tool, asks for analogs that aren't clear, and chooses a tooth last.
 */
#include <QGraphicsView>
#include <QToolButton>
#include <numeric>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/io/implants/xImplantLibraryEntry.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/models/ModelParts.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/tools/base/PreSetLibrary.h"
#include "VexelCAD/tools/models/xImplantAnalogSetupWidget.h"
#include "VexelView/cad/libraries/AnalogCatalogue.h"
#include "VexelView/cad/models/BuilderPanels.h"
#include "VexelView/cad/models/ValuesPanel.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/pages/TTeethView.h"

// Either the free X/Y offset or the list of fixed offsets is shown, and which one it is carries
// meaning: Get reports a hidden list as -1, and Show hides the list for negative values.
class xImplantAnalogSetupParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, XYOffset, tr("X/Y Offset"), "mm", 0.05f, -2, 10, 0.01f, 0)
    PARAM_COMBOBOX(Offset, tr("Offset"), {}, {}, 0, 1)
    PARAM_NUMBER(float, ProtectionThickness, tr("Analog Protection"), "mm", 1.3f, 0.5f, 2, 0.01f, 3)
    PARAM_SWITCH(BottomAccess, tr("Create Bottom Access"), false, 4)
    PARAM_NUMBER(float, BottomAccessDiameter, tr("Bottom Access Diameter"), "mm", 1, 0.5f, 2, 0.01f, 5)
    PARAM_BUTTON(ApplyToAll, tr("Apply To All"), 6)
    PARAM_SWITCH(DetachableGingiva, tr("Detachable Gingiva"), false, 7)
    PARAM_NUMBER(float, DetachableGingivaOffset, tr("Detachable Gingiva Offset"), "mm", 0.05f, 0, 1, 0.01f, 8)

public:
    xImplantAnalogSetupParams() {
        std::vector<QString> names{"Off R", "Off 00"};
        // Gives "Off 15" to "Off 95" in nine steps, eleven names with the two above.
        for (int step = 15; step <= 95; step += 10) names.push_back("Off " + QString::number(step));
        std::vector<int> numbers(names.size());
        // Each item's number is its place in the list, so "Off R" is 0, "Off 00" is 1 and "Off 15"
        // is 2. Another order would change the meaning of stored offsets.
        std::iota(numbers.begin(), numbers.end(), 0);
        SetOffsetItems(std::move(numbers), std::move(names));
    }
    TAnalogLibraryEntryParams Get() const {
        return {XYOffset.Value, ProtectionThickness.Value, BottomAccess.Value, BottomAccessDiameter.Value,
                Offset.Visible ? Offset.Selected : -1};
    }
    void Show(const TAnalogLibraryEntryParams& values) {
        SetXYOffsetEmit(values.XYOffset, false);
        SetXYOffsetVisible(values.Offset < 0);
        SetOffsetVisible(values.Offset >= 0);
        // -1 is no item of the list, so 0 is selected instead. The list is hidden then, and Get
        // still returns -1.
        SetOffsetSelectedEmit(std::max(values.Offset, 0), false);
        SetProtectionThicknessEmit(values.ProtectionThickness, false);
        SetBottomAccessEmit(values.BottomAccess, false);
        SetBottomAccessDiameterEmit(values.BottomAccessDiameter, false);
        SetBottomAccessDiameterVisible(values.BottomAccess);
    }
};

// Lets the user pick another analog for the implant registered at this tooth, and stores it as one
// change. Nothing happens if no design has such an implant or the choice is cancelled.
void ChooseAnalogFor(ModelBuilder& workflow, int tooth, QWidget* parent) {
    const QString what = QObject::tr("Implant Analog") + ' ' + ToothText(tooth);
    for (const ModelBuilderDesign& design : workflow.Take()) {
        const xMarkerRegistration* const found = design.implants.Registered(tooth);
        if (!found) continue;
        // ChooseAnalog works on a copy, so the registered implant stays as it is unless the choice
        // is accepted.
        const auto with = std::make_shared<xImplantLibraryEntry>(*found->implant);
        if (ChooseAnalog(*with, tooth, parent))
            Succeeded(workflow.Change(what, {ModelBuilderWorkflow::SetAnalog(tooth, with)}), what);
        return;
    }
}

namespace {

struct TImplantAnalogPreSetParams {
    QString Name;
    float XYOffset = 0, ZOffset = 0, ProtectionThickness = 0;

    const QString& GetName() const { return Name; }
    static void Fields(auto&& field) {
        field("Name", &TImplantAnalogPreSetParams::Name);
        field("XYOffset", &TImplantAnalogPreSetParams::XYOffset);
        field("ZOffset", &TImplantAnalogPreSetParams::ZOffset);
        field("ProtectionThickness", &TImplantAnalogPreSetParams::ProtectionThickness);
    }
};

/// The analogs one by one, as they are to sit in the model.
class AnalogsPanel : public ValuesPanel<xImplantAnalogSetupParams> {
public:
    AnalogsPanel(ModelBuilder& workflow, QWidget* parent)
        : ValuesPanel(workflow, parent),
          m_preSets(
              "ImplantAnalogPreSetDatabase",
              [this] {
                  // The name is left empty here; only the two values that the user can see are
                  // taken from the controls.
                  return TImplantAnalogPreSetParams{{}, m_params.XYOffset.Value, 0, m_params.ProtectionThickness.Value};
              },
              [this](const TImplantAnalogPreSetParams& chosen) {
                  // Starts from the current values, so a pre-set leaves the fixed offset and the
                  // bottom access alone.
                  TAnalogLibraryEntryParams values = m_params.Get();
                  values.XYOffset = chosen.XYOffset;
                  values.ProtectionThickness = chosen.ProtectionThickness;
                  // Has to come before Keep, which reads the values back from the controls.
                  m_params.Show(values);
                  Keep(m_tooth, QObject::tr("Pre-Set Library"));
              }) {
        for (const ModelBuilderDesign& design : workflow.Take()) {
            TTeethView* chart = nullptr;
            for (const auto& [tooth, found] : design.implants) {
                // Only registered implants whose tooth belongs to the same design get a place, and
                // only these can be chosen later.
                if (!found.IsRegistered() || !design.teeth.count(tooth)) continue;
                // The name sits 4 units from the implant's origin along its axis.
                m_places[tooth] = found.GetOrigin() + found.GetAxis() * 4.;
                // A jaw gets its chart with its first implant, so a jaw without any shows none.
                if (!chart) m_charts.push_back(chart = AddChart(design.jaw == xDocument::Maxilla));
            }
        }
        // The map is sorted, so this is the lowest number. Without implants m_tooth stays 0, which
        // ChooseTooth ignores.
        if (!m_places.empty()) m_tooth = m_places.begin()->first;
        auto* const choose = page::Button(m_column, "btnAnalog", QObject::tr("Select Analog Library"));
        connect(choose, &QToolButton::clicked, this, [this] {
            dispatch([this] {
                ChooseAnalogFor(m_workflow, m_tooth, window());
                ChooseTooth(m_tooth);  // its gap may be set in another way
                ShowProblems();
            });
        });
        choose->setVisible(!m_places.empty());

        // The callbacks keep a reference to the element, so it has to be a member of m_params and
        // not a temporary.
        const auto follow = [this](auto& element) {
            element.ChangedCallback = [this, &element](auto, auto) {
                m_params.SetBottomAccessDiameterVisible(m_params.BottomAccess.Value);
                Keep(m_tooth, element.Label);
            };
        };
        follow(m_params.XYOffset);
        follow(m_params.Offset);
        follow(m_params.ProtectionThickness);
        follow(m_params.BottomAccess);
        follow(m_params.BottomAccessDiameter);
        // No tooth means all of them. The button is hidden when there is just one.
        m_params.ApplyToAll.InvokeCallback = [this] { Keep({}, m_params.ApplyToAll.Label); };
        m_params.SetApplyToAllVisible(m_places.size() > 1);
        // The gingiva belongs to the whole design, so these two are bound to it directly instead
        // of going through Keep, which writes the values of analogs.
        Bind(
            m_params.DetachableGingiva, [](auto& design) -> auto& { return design.gingiva; });
        Bind(
            m_params.DetachableGingivaOffset, [](auto& design) -> auto& { return design.gingivaOffset; });
        Changed = [this] { ShowChannels(); };
        Show(&m_preSets.Params);
        // The order matters: the tool has to exist before ChooseTooth hands it the teeth, and the
        // questions come first so that the controls show the values of the analogs just chosen.
        dispatch([this] {
            for (const int jaw : {xDocument::Mandible, xDocument::Maxilla})
                if (!m_places.empty() &&
                    StartStepTool<xImplantAnalogSetupWidget>(m_workflow.Find({Roles::Model, 0}, jaw)))
                    break;
            AskForAnalogs();
            ShowProblems();
            ChooseTooth(m_tooth);
        });
    }
    ~AnalogsPanel() override {
        EndStepTool<xImplantAnalogSetupWidget>();
        Close();
    }

private:
    TTeethView* AddChart(bool isUpper) {
        auto* const chart = new TTeethView(isUpper ? JawboneType::Maxilla : JawboneType::Mandible);
        page::Chart(m_column, isUpper ? "gwMaxilla" : "gwMandible", chart);
        chart->SetAllTeethMode(ToothEditMode::SelectOnly);
        // Queued, because ChooseTooth changes the items of the chart that is still handling the
        // click.
        connect(
            chart, &JawChart::objectIdLeftClick, this,
            [this](const QString& tooth) { ChooseTooth(TTeethUtil::ToFdi(tooth)); }, Qt::QueuedConnection);
        return chart;
    }
    void ChooseTooth(int chosen) {
        // Clicks on teeth without a registered implant change nothing.
        if (!m_places.count(chosen)) return;
        m_tooth = chosen;
        for (const ModelBuilderDesign& design : m_workflow.Take())
            if (design.teeth.count(m_tooth)) m_params.Show(design.AnalogOf(m_tooth));
        // All teeth are marked anew, which also takes the selection off the former one.
        for (TTeethView* const chart : m_charts) {
            for (const auto& [tooth, place] : m_places)
                chart->setObjectInfo(ToothText(tooth), tooth == m_tooth ? ItemStatus::UsedSelected : ItemStatus::Used,
                                     nullptr);
            chart->updateItems();
        }
        m_preSets.Show();
        // There is no tool if neither jaw had a model to start it on.
        if (auto* const tool = FindStepTool<xImplantAnalogSetupWidget>()) tool->SetTeeth(m_places, m_tooth);
        ShowChannels();
        LookAtJaw(JawOf(m_tooth));
    }
    void ShowChannels() {
        using namespace ModelBuilderWorkflow;
        // An implant is hidden while its analog is in the view, and shown again when there is
        // none.
        for (const auto& [tooth, place] : m_places)
            if (xMeshLabel* const implant = m_workflow.Find({Roles::Implant, tooth}))
                implant->SetVisibility(!m_workflow.Find({Analog, tooth}), false);
        std::vector<xPolyDataPtr> channels;
        for (const ModelBuilderDesign& design : m_workflow.Take())
            for (const auto& [tooth, place] : m_places)
                if (xPolyDataPtr channel =
                        design.teeth.count(tooth) ? modelparts::MakeBottomAccess(design, tooth) : nullptr)
                    channels.push_back(std::move(channel));
        // The list is handed over even when no tooth gave a channel.
        if (auto* const tool = FindStepTool<xImplantAnalogSetupWidget>()) tool->ShowChannels(channels);
    }
    /// Where several fit, or the implant's library has none, the user tells which one he has: once for all implants of
    /// a kind.
    void AskForAnalogs() {
        // Static, so it outlives the panel: opening the panel again doesn't repeat the question
        // for the same plan and tooth.
        static OfStudy<std::set<std::pair<int, int>>> asked;
        // Holds the answer for each kind during this run, with null for a question that the user
        // declined.
        std::map<QString, std::shared_ptr<const xImplantLibraryEntry>> known;
        for (const auto& [tooth, place] : m_places) {
            // Searches the designs afresh at each call, because a change made in between may have
            // replaced the implant.
            const auto find = [this, tooth = tooth](auto&& use) {
                for (const ModelBuilderDesign& design : m_workflow.Take())
                    if (const auto* const found = design.implants.Registered(tooth))
                        use(found->implant, std::ranges::count(design.analogsChosen, tooth) > 0);
            };
            find([&, tooth = tooth](const auto& implant, bool isChosen) {
                const QString kind = implant->dir + '/' + implant->keywords.join('/');
                // Clear means that the library has an analog and fewer than two fit.
                const bool isClear = implant->Mesh(ImplantPart::Analog) && CountAnalogs(*implant) < 2;
                // The emplace comes last on purpose: teeth that are chosen or clear aren't marked
                // as asked, so they can still be asked about if that changes.
                if (isChosen || isClear || !asked->emplace(PlanNumber(m_workflow), tooth).second) return;
                // If 35 and 36 have implants of one kind, the question comes for 35 and its answer
                // is used for 36. If it was declined, 36 is passed over as well.
                if (const auto same = known.find(kind); same != known.end()) {
                    if (same->second)
                        (void)m_workflow.Change(QObject::tr("Implant Analog") + ' ' + ToothText(tooth),
                                                {ModelBuilderWorkflow::SetAnalog(tooth, same->second)});  // can't fail
                    return;
                }
                ChooseAnalogFor(m_workflow, tooth, window());
                // ChooseAnalogFor returns nothing, so the answer is read from the design: only a
                // tooth now listed in analogsChosen counts as answered.
                find([&](const auto& now, bool isNow) { known[kind] = isNow ? now : nullptr; });
            });
        }
    }
    void Keep(std::optional<int> tooth, const QString& what) {
        // Sends all values of the controls, not just the edited one. With no tooth given, every
        // analog therefore takes over the full set of the chosen one.
        Do(what, ModelBuilderWorkflow::SetAnalogParams(tooth, m_params.Get()));
    }

    std::vector<TTeethView*> m_charts;
    // Either 0 or a key of m_places.
    int m_tooth = 0;
    std::map<int, ml::vec3d> m_places;  ///< of the names in the view
    PreSetLibrary<TImplantAnalogPreSetParams> m_preSets;
};

}  // namespace

QWidget* MakeAnalogsPanel(ModelBuilder& workflow, QWidget* parent) {
    return new AnalogsPanel(workflow, parent);
}

#include "AnalogsPanel.moc"
