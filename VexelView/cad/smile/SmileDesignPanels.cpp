/*
 * Builds three step panels of a smile design: lip lines are drawn on the pictures, the pictures
 * are matched to a scan, and guides are moved over the face. The panels share no state of their
 * own; each reads the design anew with GetSmile(), and guides go back through SetGuides. FrameOf
 * links the steps, as it turns a lip line into a place, directions and distances from which guides
 * are laid. Leaving the matching step lays them, and the last panel shows nothing but a text until
 * a picture carries some. Two hooks set at registration let other views ask for the same lips and
 * guides.
 */
#include "VexelView/cad/smile/SmileDesignPanels.h"

#include <QListWidget>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/smile/LipCut.h"
#include "VexelCAD/reconstructions/smile/SmileDesign.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/tools/registration/PicturePlane.h"
#include "VexelCAD/tools/registration/TMatchingWidgetParams.h"
#include "VexelCAD/tools/registration/xMeshToImageRegistrationByPointsWidget.h"
#include "VexelCAD/tools/smile/xSmileDesignHelperTemplateWidget.h"
#include "VexelView/cad/PatientPicture.h"
#include "VexelView/cad/SmileView.h"
#include "VexelView/cad/smile/TSmileDesignLipLineWidgetParams.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/dispatch/dispatch.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using ml::vec3d;
using ml::vec3f;

namespace {

// Both tests are needed: a companion may be a mesh without being a picture. The order of the
// companions is kept, and callers that stop at the first fit depend on it.
std::vector<xMeshLabel*> FindPictures(const xReconstruction& workflow) {
    std::vector<xMeshLabel*> pictures;
    for (xVisualObject* const object : workflow.GetCompanions())
        if (auto* const picture = dynamic_cast<xMeshLabel*>(object); picture && IsPicture(object->GetType()))
            pictures.push_back(picture);
    return pictures;
}

/// Nothing for lips that can't be cut out.
std::optional<smile::PictureFrame> FrameOf(const xMeshLabel& picture, const std::vector<vec3f>& lips) {
    // The cut is reckoned in the picture's own coordinates. Its middle has to go through the
    // picture's transform before it can be compared with the plane below.
    const auto cut = smile::CutAlongLips(*picture.GetMesh(), smile::LipLine(lips));
    if (!cut) return {};
    const vec3d own(cut->middle);
    vec3d middle;
    picture.GetTransform()->TransformPoint(own.data(), middle.data());
    const PicturePlane plane(picture);
    // The four distances run from the mouth to the edges of the picture: right, left, up, down.
    // With a width of 100 and the mouth 10 to the right of the centre, aside is -10, which gives
    // 50 - 10 = 40 to the right and 50 + 10 = 60 to the left. With a height of 80 and the mouth 10
    // below the centre, above is 10, which gives 50 up and 30 down.
    const vec3d off = plane.middle - middle;
    const double aside = dot(off, plane.right), above = dot(off, plane.up);
    return smile::PictureFrame{vec3f(middle),
                               vec3f(plane.right),
                               vec3f(plane.up),
                               {float(plane.width / 2 + aside), float(plane.width / 2 - aside),
                                float(plane.height / 2 + above), float(plane.height / 2 - above)}};
}

/// Guides that lie on one picture stand straight on another one.
PatientPicture::Smile FindSmile(const xMeshLabel& picture) {
    const xSmileDesignReconstruction* const design = xSmileDesignReconstruction::FindFor(picture.GetId());
    if (!design) return {};
    // A copy: turning the guides below changes what is shown, not what the design keeps.
    SmileDesign known = design->GetSmile();
    // at() throws for a picture without lips, so FindFor must only give a design that has a line
    // for this very picture.
    const std::vector<vec3f>& lips = known.lips.at(picture.GetId());
    // On their own picture the guides keep the directions the user gave them. On another one they
    // are turned to its frame, and if its lips give no frame they stay as they were.
    if (known.picture != picture.GetId())
        if (const auto frame = FrameOf(picture, lips))
            for (xSmileDesignHelperPrimitive& guide : known.guides) guide.SetDirections(*frame);
    return {lips, known.guides};
}

// A cast to a reference throws std::bad_cast for other workflows, so the panels registered here
// can be opened for smile designs only.
xSmileDesignReconstruction& DesignOf(xReconstruction& workflow) {
    return dynamic_cast<xSmileDesignReconstruction&>(workflow);
}

/// The lips are drawn on the pictures.
class LipLinePanel : public QWidget, public AsksBeforeNext {
public:
    LipLinePanel(xSmileDesignReconstruction& design, QWidget* parent) : QWidget(parent), m_design(design) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        // The parameters are made first because the controls are built from them, and then become
        // a child of those controls. So they go together, and the destructor of the parameters
        // ends the lip tool when the panel is closed.
        auto* const params = new TSmileDesignLipLineWidgetParams(design);
        auto* const controls = new TActiveToolWidget(params, this);
        params->setParent(controls);
        column->addWidget(controls);
        column->addStretch();
        // Called by hand once the controls stand, as it may start the lip tool at once.
        params->OnShow();
    }

private:
    // One usable line on one front picture is enough. Lines on other pictures are neither asked
    // for nor judged.
    bool MayGoOn() override {
        const SmileDesign smile = m_design.GetSmile();
        // Starts as the message for no line at all. As soon as a front picture has a line that
        // doesn't work, the message changes to asking for a new one.
        QString problem = QObject::tr("At least one lip line on a front image has to be defined!");
        for (const xMeshLabel* const picture : FindPictures(m_design)) {
            const auto lips = smile.lips.find(picture->GetId());
            if (picture->GetType() != TCADObjectType::FrontPicture || lips == smile.lips.end()) continue;
            // Fewer than three points enclose nothing, so the count is looked at before a cut is
            // tried.
            if (lips->second.size() > 2 && FrameOf(*picture, lips->second)) return true;
            problem = QObject::tr("The lip line has to lead around the mouth. Draw it again.");
        }
        xError::ShowError(problem, QObject::tr("Error"));
        return false;
    }

    xSmileDesignReconstruction& m_design;
};

/// The pictures are matched to the scans, one after the other. In the end the face shows how well they fit.
class CalibrationPanel : public QWidget, public AsksBeforeNext, public qv::enable_dispatch_t {
public:
    CalibrationPanel(xSmileDesignReconstruction& design, QWidget* parent) : QWidget(parent), m_design(design) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        // Who smiles shows his upper teeth.
        m_jaw = design.Find({Roles::Model, 0}, xDocument::Maxilla);
        // Any jaw will do when the upper one wasn't scanned. Without a scan m_jaw stays null, no
        // pairs are made, and neither the tools nor GoOn come into play; that is why GoOn uses
        // m_jaw and m_params unchecked.
        if (!m_jaw) m_jaw = design.Find({Roles::Model, 0});
        std::vector<std::array<const xMeshLabel*, 2>> pairs;
        for (const xMeshLabel* const picture : FindPictures(design))
            if (m_jaw) pairs.push_back({picture, m_jaw});
        if (!pairs.empty()) {
            m_params = new TMatchingWidgetParams;
            m_params->FillPairs(pairs);
            auto* const tools = new TActiveToolWidget(m_params, this);
            m_params->setParent(tools);
            column->addWidget(tools);
            // Hears of each tool that ends, whether the picture was matched or the user gave up.
            // GoOn may start the next tool, so it is dispatched and not run in the middle of the
            // change. The entry is kept under this panel and has to be removed with it.
            xDocument::GetInputMode()->RegisterLambda(this,
                                                      [this](TTool now, TTool, TToolLayer, xInputMode::TToolEndChange) {
                                                          if (now == TTool::None) dispatch([this] { GoOn(); });
                                                      });
            // No tool has ended yet, so the first picture has to be offered from here.
            GoOn();
        }
        column->addStretch();
    }
    ~CalibrationPanel() override {
        // The input mode is tested, as it may be gone before the panel is.
        if (const auto& input = xDocument::GetInputMode()) input->UnregisterLambda(this);
    }

private:
    bool MayGoOn() override {
        QStringList names;
        // Unmatched pictures only lead to a question. An answer other than 0 keeps the user in
        // this step.
        for (const xMeshLabel* const picture : FindPictures(m_design))
            if (!picture->GetMatched()) names << picture->GetDisplayText();
        const bool one = names.size() == 1;
        if (!names.isEmpty() &&
            xError::ShowError(QObject::tr("%1 %2 %3 not matched which may result in unacceptable behaviour.\nDo you "
                                          "want to proceed anyway?")
                                  .arg(names.join(", "), one ? QObject::tr("picture") : QObject::tr("pictures"),
                                       one ? QObject::tr("is") : QObject::tr("are")),
                              QObject::tr("Matching Error"), true, true) != 0)
            return false;
        // The matching tool ends before the guides are laid. If no picture can take guides the
        // step is left all the same, and the next panel says what is needed.
        xDocument::GetInputMode()->ResetTools(false);
        LayGuides();
        return true;
    }

    /// To the next picture, once the one that was worked on is matched.
    void GoOn() {
        // By the time the dispatched call arrives another tool may have started, and that one must
        // not be replaced.
        if (xDocument::GetInputMode()->GetTool() != TTool::None) return;
        const std::vector<xMeshLabel*> pictures = FindPictures(m_design);
        const auto next = std::ranges::find_if(pictures, [](const xMeshLabel* one) { return !one->GetMatched(); });
        if (next != pictures.end()) {
            // Keeps a picture from being forced on the user twice in a row. If he ends the tool of
            // picture A unmatched, the search finds A again, m_offered is already A, and nothing
            // starts. Had he matched A, the search would give B, which differs from A, and B would
            // be offered.
            if (std::exchange(m_offered, *next) == *next) return;  // the user has ended its tool
            m_params->SetFromComboboxSelectedItemEmit((*next)->GetId(), true);
            return m_params->OnShow();
        }
        // Reached only when no picture is left unmatched. The scan is made visible so that it can
        // be compared with the face.
        m_jaw->SetVisibility(true, false);
        const SmileDesign smile = m_design.GetSmile();
        // The first picture with a lip line is shown, and the return ends the search.
        for (const xMeshLabel* const picture : pictures)
            if (smile.lips.count(picture->GetId()))
                if (PatientPicture* const shown = PatientPicture::Get()) return shown->Show(picture->GetId(), m_jaw);
    }

    /// Over the first picture on which they can lie.
    void LayGuides() {
        const SmileDesign smile = m_design.GetSmile();
        // Keeps the scans alive while scans holds bare pointers to the same meshes; both lists are
        // filled together, and jaws without a scan are left out.
        std::vector<MeshPtr> jaws;
        std::vector<xPolyData*> scans;
        for (const SmileDesign& design : m_design.Take())
            if (const MeshPtr scan = design.Shared(Roles::Model)) jaws.push_back(scan), scans.push_back(scan.get());
        for (const xMeshLabel* const picture : FindPictures(m_design)) {
            const auto lips = smile.lips.find(picture->GetId());
            // The lips of an unmatched picture have no known place beside the scans, so guides
            // can't be laid from them.
            if (picture->GetType() != TCADObjectType::FrontPicture || !picture->GetMatched() ||
                lips == smile.lips.end())
                continue;
            const auto frame = FrameOf(*picture, lips->second);
            // A line that can't be cut doesn't end the search: the next front picture may do.
            if (!frame) continue;
            const QString what = QObject::tr("Helper Template");
            Succeeded(
                m_design.SetGuides(what, picture->GetId(), smile::CreateSmileDesignHelperPrimitives(*frame, scans)),
                what);
            return;
        }
    }

    xSmileDesignReconstruction& m_design;
    xMeshLabel* m_jaw;
    TMatchingWidgetParams* m_params = nullptr;
    // Only compared with other pointers, never followed, so it does no harm if that picture is
    // deleted.
    const xMeshLabel* m_offered = nullptr;
};

/// The guides are moved over the face.
class TemplatePanel : public QWidget {
public:
    TemplatePanel(xSmileDesignReconstruction& design, QWidget* parent) : QWidget(parent), m_design(design) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        const SmileDesign smile = design.GetSmile();
        xMeshLabel* const picture = xDocument::GetInstance()->GetMeshLabelById(smile.picture);
        PatientPicture* const shown = PatientPicture::Get();
        // Leaves m_list null and starts no tool. The destructor still runs then, and both of its
        // calls have to cope with that.
        if (!picture || !shown) {
            page::Text(column, "lblNothing",
                       QObject::tr("Guides need a front picture that is matched to the scan and has a lip line."))
                ->setWordWrap(true);
            column->addStretch();
            return;
        }
        page::Text(column, "lblGuides", QObject::tr("Helper Primitives"));
        column->addWidget(m_list = Named(new QListWidget, "lstGuides"));
        m_list->setMaximumHeight(adjustHeight(200));
        connect(m_list, &QListWidget::itemChanged, this,
                [this](const QListWidgetItem* item) { ShowGuide(*item, item->checkState() == Qt::Checked); });
        auto* const controls = new TActiveToolWidget(this);
        controls->SetEnabledFor({xSmileDesignHelperTemplateWidget::Kind});
        column->addWidget(controls);
        column->addStretch();
        // The picture is shown before the guides are set to be edited, since SetEdited reaches
        // them through the view of that picture.
        shown->Show(smile.picture, design.Find({Roles::Model, 0}));
        SetEdited(true);
        auto* const tool = StartStepTool<xSmileDesignHelperTemplateWidget>(picture);
        if (!tool) return;
        tool->SetGuides(smile.guides);
        ListGuides();
        // Called while guides are moved: it draws them but writes nothing to the design. Keep,
        // below, is what writes, and it lists the guides anew because their number may have
        // changed.
        tool->Changed = [](const auto& guides, int hovered) {
            if (SmileView* const view = PatientPicture::Get()->GetSmileView()) view->GetGuides().Show(guides, hovered);
            xDocument::GetDocumentState()->SceneRefresh();
        };
        tool->Keep = [this](const QString& what, const auto& guides) {
            Succeeded(m_design.SetGuides(what, m_design.GetSmile().picture, guides), what);
            ListGuides();
        };
    }
    ~TemplatePanel() override {
        // The tool's callbacks use this panel, so the tool has to end before the panel is gone.
        EndStepTool<xSmileDesignHelperTemplateWidget>();
        SetEdited(false);
    }

private:
    /// Each can be hidden alone.
    void ListGuides() {
        // Without this, filling the list would send itemChanged for each row, and ShowGuide would
        // write the design again and again.
        const QSignalBlocker quiet(m_list);
        m_list->clear();
        for (const xSmileDesignHelperPrimitive& guide : m_design.GetSmile().guides) {
            QPixmap color(adjustSz({12, 12}));
            color.fill(QColor::fromRgbF(guide.color[0], guide.color[1], guide.color[2]));
            // The count is taken before the item joins the list, so the first one is called 1.
            auto* const item =
                new QListWidgetItem(color, QObject::tr("Primitive") + QString(" %1").arg(m_list->count() + 1), m_list);
            item->setCheckState(guide.visible ? Qt::Checked : Qt::Unchecked);
        }
    }
    void ShowGuide(const QListWidgetItem& item, bool visible) {
        const SmileDesign smile = m_design.GetSmile();
        std::vector<xSmileDesignHelperPrimitive> guides = smile.guides;
        // Row and index agree because ListGuides adds one row for each guide, in order. A row that
        // isn't in the list gives -1, which at() refuses by throwing.
        guides.at(static_cast<std::size_t>(m_list->row(&item))).visible = visible;
        const QString what = visible ? QObject::tr("Show") : QObject::tr("Hide");
        Succeeded(m_design.SetGuides(what, smile.picture, guides), what);
        auto* const tool = FindStepTool<xSmileDesignHelperTemplateWidget>();
        if (!tool) return;
        // The running tool is given the new set too, as it was handed its guides earlier and would
        // go on with the old ones. Changed is then called by hand to redraw, with -1 for no guide
        // under the mouse.
        tool->SetGuides(guides);
        tool->Changed(guides, -1);
    }
    static void SetEdited(bool edited) {
        const PatientPicture* const picture = PatientPicture::Get();
        // Without a picture or its view there is nothing to mark, which happens when the panel
        // shows only its text.
        if (SmileView* const view = picture ? picture->GetSmileView() : nullptr) view->GetGuides().SetEdited(edited);
    }

    xSmileDesignReconstruction& m_design;
    QListWidget* m_list = nullptr;
};

// One function for panels that are made from a design and a parent. The main window is passed
// over, as none of them uses it.
template <class Panel>
void Register(const char* name) {
    WorkflowPanels::Register(name, [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new Panel(DesignOf(workflow), parent);
    });
}

}  // namespace

void RegisterSmileDesignPanels() {
    RegisterSmileTools();
    PatientPicture::FindSmile = FindSmile;
    // A picture that belongs to no design gives an empty list of points here, so the matching tool
    // has to expect a line without any.
    xMeshToImageRegistrationByPointsWidget::FindLips = [](const xMeshLabel& picture) {
        return smile::LipLine(FindSmile(picture).lips);
    };
    Register<LipLinePanel>("SmileLipLine");
    Register<CalibrationPanel>("SmileCalibration");
    Register<TemplatePanel>("SmileTemplate");
}
