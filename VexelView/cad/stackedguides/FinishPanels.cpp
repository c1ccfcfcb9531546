/*
 * Covers the last steps of the stacked guides: choosing and sculpting the prosthesis, editing the
 * printed pieces and putting text on them, and writing them to files. GuidesToExport settles which
 * pieces there are, and both the editing list and the export go through it and then through the
 * bodies of each piece, so they agree. In the editing panel the selected row decides which body is
 * shown, sculpted and lettered, and m_guides holds the role and body for each row.
 */
#include "VexelView/cad/stackedguides/FinishPanels.h"

#include <QListWidget>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/stackedguides/OsteotomyGuides.h"
#include "VexelCAD/reconstructions/stackedguides/Pieces.h"
#include "VexelCAD/tools/voxels/xVolumeAddTextWidget.h"
#include "VexelView/cad/stackedguides/SplitProstheses.h"
#include "VexelView/cad/workflows/ExportParts.h"
#include "VexelView/cad/workflows/FirstText.h"
#include "VexelView/cad/workflows/ListStates.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/OrderButton.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/items/ProductionOrder.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"

using namespace StackedGuideWorkflow;

std::vector<std::pair<Role, QString>> GuidesToExport(const StackedGuideDesign& design) {
    std::vector<std::pair<Role, QString>> guides;
    // A piece counts if it has a mesh. The reduced model gives way to the bone model when both
    // exist. In a reduction design a piece goes by its reductionName if it has one.
    for (const PieceRow& row : Pieces())
        if (design.Mesh(row.role) && !(row.role == ReducedModel && design.Mesh(BoneModel)))  // that is better
            guides.emplace_back(row.role, design.isReduction && row.reductionName ? row.reductionName : row.role.name);
    return guides;
}

bool MayLeave(const StackedGuideDesign& design, TMainForm& form) {
    const auto faults =
        RunWithProgress(QObject::tr("Export Data"), [&](Job&) -> Result<QStringList> { return FindFaults(design); });
    // No result means that the check itself didn't finish, and then nothing is exported. An empty
    // list of faults passes without a question.
    if (!faults) return false;
    return faults->isEmpty() ||
           form.AskCautiously(QObject::tr("Warning"),
                              faults->join('\n') + "\n\n" + QObject::tr("Do you want to proceed anyway?"));
}

ProsthesisPanel::ProsthesisPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : StackedPanel(workflow, form, parent) {
    m_items->addWidget(ChooseProsthesis(Design(), [this](const MeshPtr& prosthesis) {
        // The tools were made for the label of the old prosthesis, so they go before the change
        // can replace it. Edit makes new ones for whatever prosthesis is there afterwards, even if
        // the change failed.
        delete std::exchange(m_tools, nullptr);
        const bool isTaken = Change(tr("Select Prosthesis"), {SetProsthesis(prosthesis)});
        Edit();
        return isTaken;
    }));
    Edit();
}

void ProsthesisPanel::Edit() {
    // Without a prosthesis m_tools stays null and the panel offers just the choice.
    if (xMeshLabel* const prosthesis = Find(Prosthesis))
        m_items->addWidget(m_tools = MakeEditPanel(*prosthesis, this), 1);
}

EditGuidesPanel::EditGuidesPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : StackedPanel(workflow, form, parent), m_list(Named(new QListWidget, "lstGuides")) {
    m_list->setMaximumHeight(adjustHeight(120));
    m_items->addWidget(m_list);
    const StackedGuideDesign design = Design();
    for (const auto& [role, name] : GuidesToExport(design))
        for (const int body : BodiesOf(design, role)) {
            // Filled in step with the list, because a row number is used directly as an index into
            // m_guides.
            m_guides.emplace_back(role, body);
            m_list->addItem(QObject::tr(role.name) + SitesText(design, m_guides.back()));
        }
    // The text buttons must exist before a row is chosen, since Edit ends in Follow, which enables
    // them.
    AddTexts();
    connect(m_list, &QListWidget::currentRowChanged, this, [this](int row) {
        ShowListStates(*m_list);
        dispatch([this, row] { Edit(row); });
    });
    // Qt reports the change from no row to the first, which opens that guide through the
    // connection above. An empty list reports nothing.
    m_list->setCurrentRow(0);
}

EditGuidesPanel::~EditGuidesPanel() {
    // The lambda captures this panel and would be called after its end if it stayed registered.
    // The input mode itself may be gone already.
    if (const auto& input = xDocument::GetInputMode()) input->UnregisterLambda(this);
    EndStepTool<xVolumeAddTextWidget>();
}

void EditGuidesPanel::Edit(int row) {
    if (row < 0) return;
    // A running text tool still belongs to the guide selected before, so it ends before the tools
    // are exchanged.
    EndStepTool<xVolumeAddTextWidget>();
    delete std::exchange(m_tools, nullptr);
    ShowPiece();
    const auto& [role, body] = m_guides[row];
    if (xMeshLabel* const guide = Find(role, body)) m_items->addWidget(m_tools = MakeEditPanel(*guide, this), 1);
    Follow();
}

/// It is shown alone, so that nothing hides its inner side.
void EditGuidesPanel::ShowPiece() const {
    const Part& shown = m_guides[m_list->currentRow()];
    const StackedGuideDesign design = Design();
    for (const PieceRow& row : Pieces())  // also those that aren't in the list
        for (const int body : BodiesOf(design, row.role))
            if (xMeshLabel* const guide = Find(row.role, body))
                guide->SetVisibility(Part(row.role, body) == shown, false);
    // Letters are shown along with the body they stand on, which takes both the type of the piece
    // and the body: the same type with another body stays hidden.
    for (const StackedText& text : design.texts)
        if (xMeshLabel* const letters = Find(Letters, text.number))
            letters->SetVisibility(text.piece == shown.first.type && text.Body() == shown.second, false);
    // One repaint after all visibilities are set, instead of one for each object.
    xDocument::GetDocumentState()->SceneRepaint();
}

void EditGuidesPanel::AddTexts() {
    auto* const buttons = new QHBoxLayout;
    m_items->addLayout(buttons);
    m_add = page::Button(buttons, "btnAddText", tr("Add Text"), true);
    m_remove = page::Button(buttons, "btnRemoveText", tr("Remove Text"));
    auto* const controls = new TActiveToolWidget(this);
    // The controls answer to the text tool alone, not to the sculpting tools that share the panel.
    controls->SetEnabledFor({xVolumeAddTextWidget::Kind});
    m_items->addWidget(controls);
    connect(m_add, &QToolButton::clicked, this, [this] { dispatch([this] { StartText(); }); });
    connect(m_remove, &QToolButton::clicked, this, [this] {
        dispatch([this] {
            Change(tr("Remove Text"), {RemoveText()});
            Follow();
        });
    });
    // The button follows the tool that is really active, so it also springs back when the text
    // tool ends by other means than a press.
    xDocument::GetInputMode()->RegisterLambda(this, [this](TTool now, TTool, TToolLayer, xInputMode::TToolEndChange) {
        m_add->setChecked(now == xVolumeAddTextWidget::Kind);
    });
}

/// Pressed again it is given up.
void EditGuidesPanel::StartText() {
    if (FindStepTool<xVolumeAddTextWidget>()) return EndStepTool<xVolumeAddTextWidget>();
    // Copied, because the text is finished later, when another row may be selected. It still goes
    // to the piece for which it was begun.
    const Part piece = m_guides[m_list->currentRow()];
    xMeshLabel* const guide = Find(piece.first, piece.second);
    if (!guide) return;
    xSelection only;
    only.Add(guide);
    xDocument::GetInstance()->SetSelection(only, nullptr, false);
    auto* const tool = StartStepTool<xVolumeAddTextWidget>(guide);
    if (!tool) return;
    TypeFirstText(*tool, m_form);
    tool->OfferObject();
    tool->SetCreateTextCallback([this, piece](const QString& text, xPolyData* made, bool engrave, bool keeps, int) {
        // The mesh comes from the tool as a bare pointer, while the act below runs after this
        // callback has returned. Hence the deep copy with shared ownership.
        const MeshPtr letters = MakePolyData();
        letters->DeepCopy(made);
        // The drag that placed it must be over before the progress window opens.
        dispatch([=, this] {
            // The separate copy of the letters is made if the tool asks for it and the text really
            // got into the design.
            if (Change(tr("Add Text"), {AddText(piece.first, letters, engrave, piece.second)}) && keeps)
                KeepLetters(text, *letters);
            // The change may have brought in new objects, so what is visible is settled again for
            // the selected row.
            ShowPiece();
            Follow();
        });
    });
}

// Puts the letters into the document as an object of their own. They aren't added to the design's
// texts, so "Remove Text" doesn't count them.
void EditGuidesPanel::KeepLetters(const QString& text, xPolyData& letters) {
    xDocument& document = *xDocument::GetInstance();
    document.AddVisualObject(std::make_shared<xMeshLabel>(tr("Text") + ' ' + text, Letters.type,
                                                          document.GetFirstAvailableObjectId(), &letters),
                             true);
}

void EditGuidesPanel::Follow() {
    // Text can be added to pieces marked isNamed. Removal looks at the texts of the whole design,
    // not just those of the selected piece. A row must be selected here, as its number is used
    // unchecked.
    m_add->setEnabled(PieceOf(m_guides[m_list->currentRow()].first).isNamed);
    m_remove->setEnabled(!Design().texts.empty());
}

ExportGuidesPanel::ExportGuidesPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : StackedPanel(workflow, form, parent) {
    QToolButton* const write =
        page::Button(m_items, "btnExport", Design().isReduction ? tr("Export BRG Guides") : tr("Export Vadora Guides"));
    connect(write, &QToolButton::clicked, this, [this] { dispatch([this] { Write(); }); });
    // Ordering is offered for designs without reduction; the others can just be exported.
    if (!Design().isReduction)
        AddOrderButton(m_items, tr("Send Project to ZazAdaz"), tr("Vadora Guides Preview"), form,
                       &OrderOfStackedGuides);
    m_items->addStretch();
}

void ExportGuidesPanel::Write() {
    const StackedGuideDesign design = Design();
    // The user is asked about faults first, before the prostheses are split and any file is
    // written.
    if (!MayLeave(design, m_form)) return;
    const auto split = SplitProstheses(m_workflow, design);
    if (!Succeeded(split, tr("Export Data"))) return;
    std::vector<ExportPart> parts;
    for (const auto& [role, name] : GuidesToExport(design))
        for (const int body : BodiesOf(design, role)) {
            // Built from the piece's name and its sites, with blanks replaced: "A B" becomes
            // "A_B".
            const QString file = QString(name + SitesText(design, {role, body})).replace(' ', '_');
            const auto own = split->find(role);
            // A role found in the split gives two files, such as "A_B_teeth" for the teeth and
            // "A_B" for the base. Any other role gives one file with the mesh of the body.
            if (own != split->end()) parts.push_back(ExportPart::Stl(file + "_teeth", own->second.teeth));
            parts.push_back(ExportPart::Stl(file, own == split->end() ? design.Shared(role, body) : own->second.base));
        }
    // The plane is added once, after the loop over the guides, and doesn't depend on which of them
    // exist.
    parts.push_back(ExportPart::Stl(QString(Plane.name).replace(' ', '_'), design.Shared(Plane)));
    ExportParts(m_workflow, parts, m_form);
}
