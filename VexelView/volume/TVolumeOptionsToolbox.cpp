/*
 * Ties the controls to the look of the volume in both directions. A user's change goes through a
 * setter of the presenter and then to Changed, which redraws the visible 3-D views and restarts
 * the timer m_rest; when that runs out, volumeOptionsChanged is emitted. In the other direction
 * the presenter's AfterVolumeOptionsChangeEvent calls ReadVolumeSettingsFromPresenter, which fills
 * the controls. It blocks the signals of the plain controls, or each refresh would count as a new
 * change and go round in a circle.
 */
#include "VexelView/volume/TVolumeOptionsToolbox.h"

#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QSignalBlocker>
#include <QSlider>

#include "VexelView/core/T3DEngine.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/volume/xShadeWidget.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/NumberBoxes.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TSwitcher.h"

TVolumeOptionsToolbox::TVolumeOptionsToolbox(TMainForm& form, QWidget* parent)
    : QWidget(parent),
      m_form(form),
      frame(Named(new QWidget, "frame")),
      cmbShading(Named(new QComboBox, "cmbShading")),
      m_mip(Named(new TSwitcher(TSwitcher::PlainSwitch, this), "switchMip")),
      m_editor(Named(new xShadeWidget, "volumeOptionsWidget")),
      m_strip(Named(new xShadeWidget, "volumeOptionsWidgetSmall")),
      edtWidth(Named(new WholeNumberBox, "edtWidth")),
      edtLevel(Named(new WholeNumberBox, "edtLevel")),
      m_opacity(Named(new QSlider(Qt::Horizontal), "volumeOpacitySlider")),
      m_percent(new QLabel) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(8);

    column->addWidget(frame);
    auto* const advanced = new QVBoxLayout(frame);
    advanced->setContentsMargins(0, 0, 0, 0);
    // The position in this list is cast to TShadingModeX and back, so the order must match that
    // enum.
    cmbShading->addItems({tr("No Shading"), tr("Bright"), tr("Dark"), tr("Shining")});
    advanced->addWidget(cmbShading);
    auto* const mip = new QHBoxLayout;
    advanced->addLayout(mip);
    m_mip->setFixedSize(adjustSz({50, 30}));
    mip->addWidget(m_mip);
    mip->addWidget(new QLabel(tr("MIP")), 1);
    advanced->addWidget(m_editor);

    T3DEngine& engine = *form.Engine();
    for (xShadeWidget* const editor : {m_editor, m_strip}) editor->SetIntensityRange(engine.ScalarRange3D);
    m_editor->SetHistogram(engine.GetHistogram(), engine.GetMaxHistogramValue());
    m_strip->SetSmallFormat();
    column->addWidget(m_strip);

    auto* const grid = new QGridLayout;
    column->addLayout(grid);
    grid->addWidget(new QLabel(tr("W. Width")), 0, 0);
    grid->addWidget(edtWidth, 0, 1);
    grid->addWidget(new QLabel(tr("W. Level")), 1, 0);
    grid->addWidget(edtLevel, 1, 1);
    grid->setColumnStretch(1, 1);
    edtWidth->setRange(1, 1000000);
    edtLevel->setRange(-1000000, 1000000);
    // Typing 1500 then gives one change at the end instead of one each for 1, 15, 150 and 1500,
    // which would all be rendered.
    for (QSpinBox* const box : {edtWidth, edtLevel}) box->setKeyboardTracking(false);

    page::Text(column, "label_4", tr("DICOM Transparency"));
    auto* const slider = new QHBoxLayout;
    column->addLayout(slider);
    m_opacity->setRange(0, 100);
    m_opacity->setPageStep(1);
    slider->addWidget(m_opacity, 1);
    m_percent->setFixedWidth(adjustWidth(44));
    m_percent->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    slider->addWidget(m_percent);

    toggleAdvanced(false);
    // Filled before the connections below, so that the first values don't count as changes by the
    // user.
    ReadVolumeSettingsFromPresenter();
    connect(m_editor, &xShadeWidget::colorsChanged, this, &TVolumeOptionsToolbox::optionsChanged);
    connect(m_strip, &xShadeWidget::colorsChanged, this, &TVolumeOptionsToolbox::optionsChangedSmall);
    for (QSpinBox* const box : {edtWidth, edtLevel})
        connect(box, QOverload<int>::of(&QSpinBox::valueChanged), this, &TVolumeOptionsToolbox::editBoxChange);
    connect(cmbShading, QOverload<int>::of(&QComboBox::currentIndexChanged), this, [this](int mode) {
        Look()->SetShade(TShadingModeX(mode));
        Changed(false);
    });
    connect(m_mip, &QCheckBox::toggled, this, [this](bool on) {
        Look()->SetMIP(on);
        Changed(false);
    });
    // The slider shows transparency and the volume takes opacity: 30 becomes 0.7.
    // ReadVolumeSettingsFromPresenter turns it back.
    connect(m_opacity, &QSlider::valueChanged, this, [this](int transparency) {
        m_percent->setText(QString::number(transparency) + " %");
        Look()->SetVolumeOpacity(1 - transparency / 100.0);
        Changed(true);
    });
    connect(Look(), &xVolumeVTK::AfterVolumeOptionsChangeEvent, this,
            &TVolumeOptionsToolbox::ReadVolumeSettingsFromPresenter);
    // Each change starts the 400 ms again: changes at 0, 200 and 300 ms lead to one signal at
    // about 700 ms. Whoever saves on it writes once for a whole drag.
    m_rest.setSingleShot(true);
    m_rest.setInterval(400);
    connect(&m_rest, &QTimer::timeout, this, &TVolumeOptionsToolbox::volumeOptionsChanged);
}

xVolumeVTK* TVolumeOptionsToolbox::Look() const {
    return m_form.LayoutManager->GetPresenter3D();
}

// Hides shading, MIP and the large editor. The strip, the window boxes and the transparency stay.
void TVolumeOptionsToolbox::toggleAdvanced(bool shown) {
    frame->setVisible(shown);
}

void TVolumeOptionsToolbox::ReadVolumeSettingsFromPresenter() {
    const xVolumeVTK& look = *Look();
    m_editor->SetVolumeOptionsPoints(look.GetVolumeOptions());
    m_strip->SetVolumeOptionsPoints(look.GetVolumeOptions());
    int width = 0, level = 0;
    look.GetVolumeWindowLevel(width, level);
    // These last to the end of the method. With the slider blocked its handler doesn't run, so the
    // percentage has to be written here as well.
    const QSignalBlocker quiet[] = {QSignalBlocker(edtWidth), QSignalBlocker(edtLevel), QSignalBlocker(cmbShading),
                                    QSignalBlocker(m_mip), QSignalBlocker(m_opacity)};
    edtWidth->setValue(width);
    edtLevel->setValue(level);
    cmbShading->setCurrentIndex(int(look.GetShade()));
    m_mip->setChecked(look.IsMIP());
    // Rounded, because 100 * 0.55 comes out a hair above 55 and cutting off the rest would turn 45
    // into 44, moving the slider by itself.
    const int transparency = int(std::lround(100 - 100 * look.GetVolumeOpacity()));
    m_opacity->setValue(transparency);
    m_percent->setText(QString::number(transparency) + " %");
}

void TVolumeOptionsToolbox::Changed(bool going) {
    // The second joint has a view of its own.
    for (TPresenterWindow* const window : {m_form.LayoutManager->FindTMJWindow(TImageType::View3D),
                                           static_cast<TPresenterWindow*>(m_form.LayoutManager->Get3DWindow())}) {
        // The joint window may not exist, and rendering a hidden one would be wasted work.
        if (!window || !window->isVisible()) continue;
        xViewWidget3D& view = *static_cast<TPresenterWindow3D*>(window)->Widget3D();
        // The quick picture keeps up with the hand; the good one follows when the change is
        // complete.
        going ? view.Render3DLow() : view.Render3DHigh();
    }
    // Starting a running timer sets it back to the full interval, so the signal waits for the last
    // change.
    m_rest.start();
}

// Replaces all points of the volume with those of the large editor. The strip edits the same
// points, so whichever was touched last decides.
void TVolumeOptionsToolbox::optionsChanged() {
    Look()->SetVolumeOptions(m_editor->GetVolumeOptionsPoints());
    Changed(m_editor->IsDragging());
}

void TVolumeOptionsToolbox::optionsChangedSmall() {
    Look()->SetVolumeOptions(m_strip->GetVolumeOptionsPoints());
    Changed(m_strip->IsDragging());
}

// Width and level are set as a pair, so a change in one box sends the other's present value along.
void TVolumeOptionsToolbox::editBoxChange() {
    Look()->SetVolumeWindowLevel(edtWidth->value(), edtLevel->value());
    Changed(false);
}
