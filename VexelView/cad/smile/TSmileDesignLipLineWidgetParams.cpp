/*
 * Lets the user choose a photograph and draw the lips on it. Choosing one leads to Start, which
 * gives the lip tool the known line or has one sought in a front picture, and each line drawn is
 * kept in the design. The last picture and those already searched are remembered for the study,
 * not in this object, so they outlast a rebuilt panel.
 */
#include "VexelView/cad/smile/TSmileDesignLipLineWidgetParams.h"

#include <QApplication>
#include <QPalette>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/reconstructions/smile/SmileDesign.h"
#include "VexelCAD/tools/base/OtherObjects.h"
#include "VexelCAD/tools/registration/MatchBySmile.h"
#include "VexelCAD/tools/smile/xSmileDesignLipLineWidget.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "foundation/jobs/RunWithProgress.h"

// Undo makes the panel anew.
static OfStudy<int> lastPicture(-1);
static OfStudy<std::set<int>> looked;  ///< the pictures on which the lips weren't left to the user

TSmileDesignLipLineWidgetParams::TSmileDesignLipLineWidgetParams(xSmileDesignReconstruction& design)
    : m_design(design) {
    std::vector<int> ids;
    std::vector<QString> names;
    for (const xVisualObject* const object : design.GetCompanions())
        if (IsPicture(object->GetType())) {
            // Front pictures go to the head of the list, others to its end. Side A, front B and
            // side C become B, A, C. Both lists are filled at the same place, since an entry is
            // found by its index.
            const auto place = object->GetType() == TCADObjectType::FrontPicture ? 0 : ids.size();
            ids.insert(ids.begin() + static_cast<long>(place), object->GetId());
            names.insert(names.begin() + static_cast<long>(place), object->GetDisplayText());
        }
    // A picture that isn't in the list gives an index equal to its size, which the next line turns
    // into 0.
    LipLineCombobox.Selected = std::max(0, static_cast<int>(std::ranges::find(ids, *lastPicture) - ids.begin()));
    if (LipLineCombobox.Selected >= static_cast<int>(ids.size())) LipLineCombobox.Selected = 0;
    SetLipLineComboboxItems(std::move(ids), std::move(names));
    LipLineCombobox.ChangedCallback = [this](int, int) { dispatch([this] { Start(); }); };
    LipLineImage.ImageFunction = [this](int width, int height) {
        const QColor ground = qApp->palette().color(QPalette::Window);
        if (xMeshLabel* const picture = FindChosen(LipLineCombobox))
            return picture->GetScreenshot(width, height, ground);
        QImage blank(width, height, QImage::Format_RGB32);
        blank.fill(ground);
        return blank;
    };
    ActiveTool.EnabledFor = {xSmileDesignLipLineWidget::Kind};
}

TSmileDesignLipLineWidgetParams::~TSmileDesignLipLineWidgetParams() {
    EndStepTool<xSmileDesignLipLineWidget>();
}

void TSmileDesignLipLineWidgetParams::OnShow() {
    // A tool that already runs is left alone, so showing the panel twice doesn't throw away a line
    // being drawn.
    if (!FindStepTool<xSmileDesignLipLineWidget>()) Start();
}

void TSmileDesignLipLineWidgetParams::Start() {
    const xMeshLabel* const picture = FindChosen(LipLineCombobox);
    auto* const tool = StartStepTool<xSmileDesignLipLineWidget>(picture);
    if (!tool) return;
    const int id = picture->GetId();
    const SmileDesign smile = m_design.GetSmile();
    // insert() tells whether the picture is new here, so the search runs once for each front
    // picture. Lips that the user removed later don't come back by themselves.
    if (const auto known = smile.lips.find(id); known != smile.lips.end())
        tool->SetLipLine(known->second);
    else if (picture->GetType() == TCADObjectType::FrontPicture && looked->insert(id).second)
        dispatch([this] { FindLips(); });
    tool->Keep = [this, id](const xSmileDesignLipLineWidget::Line& line) { m_design.SetLipLine(id, line); };
    tool->FacePicture();
    *lastPicture = id;
    NotifyLipLineImageImageModified();
}

/// Whoever sees none drawn draws them himself.
void TSmileDesignLipLineWidgetParams::FindLips() {
    const xMeshLabel* const picture = FindChosen(LipLineCombobox);
    // The call was dispatched, so meanwhile another picture may have been chosen or a line drawn,
    // which must not be overwritten.
    if (!picture || m_design.GetSmile().lips.count(picture->GetId())) return;
    const auto lips = RunWithProgress(tr("Lip Line"), [&](Job&) { return FindSmilingLips(*picture); });
    // Start runs again because only there the tool gets its line; this time it finds the one just
    // kept.
    if (lips && m_design.SetLipLine(picture->GetId(), *lips)) Start();
}
