/*
 * Puts the editing tools for one body from the CT under a switch for its borders in the slices.
 * For bones there is also a button that starts and ends the resampling of the CT. The switch is
 * kept in the settings and acts on all bodies of the same type, not just on the one being edited.
 * Hidden borders are held as borrowed looks, so they last no longer than the panel.
 */
#include "VexelView/cad/grafts/CtBodyPanel.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/voxels/xDatasetResampleWidget.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/TSwitcher.h"

namespace {

constexpr const char *Group = "CAD_VOLUME_FREEFORM", *Key = "Show_Segmentation_Border";

class CtBodyPanel : public QWidget {
public:
    CtBodyPanel(xVisualObject& object, bool resamples, QWidget* parent) : QWidget(parent), m_type(object.GetType()) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        auto* const border = Named(new TSwitcher(TSwitcher::TextSwitch, this), "swShowBorder");
        border->setText(tr("Show Segmentation Border"));
        border->setChecked(ReadIntegerSetting(Group, Key, 1) != 0);
        column->addWidget(border);
        connect(border, &QCheckBox::toggled, this, [this](bool on) {
            WriteIntegerSetting(Group, Key, on);
            ShowBorders(on);
        });
        if (resamples && xDatasetResampleWidget::GetCt()) AddResampling(*column);
        column->addWidget(MakeEditPanel(object, this), 1);
        // setChecked above ran before the signal was connected, so the stored choice is applied
        // here.
        ShowBorders(border->isChecked());
    }
    ~CtBodyPanel() override {
        // The lambda holds the button of this panel and mustn't outlive it. The input mode may be
        // gone already when the document closes.
        if (const auto& input = xDocument::GetInputMode()) input->UnregisterLambda(this);
    }

private:
    void AddResampling(QVBoxLayout& column) {
        QToolButton* const resample =
            page::Button(&column, "btnResampleAxialDimension", tr("Resample Axial Dimension"), true);
        auto* const controls = new TActiveToolWidget(this);
        controls->SetEnabledFor({xDatasetResampleWidget::Kind});
        column.addWidget(controls);
        connect(resample, &QToolButton::clicked, this, [](bool on) {
            if (on)
                xDocument::GetInputMode()->SetTool(xDatasetResampleWidget::Kind);
            else
                EndStepTool<xDatasetResampleWidget>();
        });
        // Keeps the button in step when the tool is started or ended elsewhere. setChecked doesn't
        // emit clicked, so this can't start the tool again. Tools on other layers leave the button
        // alone.
        xDocument::GetInputMode()->RegisterLambda(
            this, [resample](TTool now, TTool, TToolLayer layer, xInputMode::TToolEndChange) {
                if (layer == TToolLayer::Default) resample->setChecked(now == xDatasetResampleWidget::Kind);
            });
    }
    void ShowBorders(bool on) {
        // Dropping the borrowed looks gives the bodies their own back, which is all that switching
        // on needs. It also has to come before hiding again, or a body that is already hidden
        // would be borrowed in that state.
        m_hidden.clear();
        for (const auto& body : xDocument::GetInstance()->GetVisualObjects())
            if (!on && body->GetType() == m_type)
                m_hidden.push_back(std::make_unique<BorrowedLook>(
                    body.get(), [](xVisualObject& own) { own.SetRender(own.GetRender() & ~RenderInSlices); }));
        // Taking out one bit leaves the other views of the body as they are. Bodies that are added
        // later keep their borders until this runs again.
        xDocument::GetDocumentState()->SceneRepaint();
    }

    const TCADObjectType m_type;
    std::vector<std::unique_ptr<BorrowedLook>> m_hidden;
};

}  // namespace

QWidget* MakeCtBodyPanel(xVisualObject& object, QWidget* parent) {
    return new CtBodyPanel(object, false, parent);
}

QWidget* MakeBonePanel(xVisualObject& object, QWidget* parent) {
    return new CtBodyPanel(object, true, parent);
}
