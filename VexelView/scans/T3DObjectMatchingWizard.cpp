#include "VexelView/scans/T3DObjectMatchingWizard.h"

#include <QBoxLayout>
#include <QLabel>
#include <QToolButton>

#include "VexelView/pages/PageForm.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/TDoubleSpinboxSlider.h"

T3DObjectMatchingWizard::T3DObjectMatchingWizard(TMainForm& form, QWidget* parent) : TBaseWizard(parent), m_form(form) {
    setObjectName("T3DObjectMatchingWizard");
    QVBoxLayout* const column = page::Column(this, tr("Matching: STL on DICOM"));
    lblObject = page::Section(column, "lblObject", {});
    btnAutomaticMatching = page::Button(column, "btnAutomaticMatching", tr("Assisted"));
    page::Section(column, "lblByPoints", tr("By Points"));
    page::Text(column, "lblHelp",
               tr("Click at least three points on the scan, and the same points in the same order on the CT. In the "
                  "slices hold the space bar and click."));
    lblMarkers = page::Text(column, "lblMarkers", {});
    auto* const remove = new QHBoxLayout;
    column->addLayout(remove);
    btnMarkerLeft = page::Button(remove, "btnMarkerLeft", tr("Remove DICOM\nMarker"));
    btnMarkerRight = page::Button(remove, "btnMarkerRight", tr("Remove STL\nMarker"));
    btnFitPoints = page::Button(column, "btnFitPoints", tr("Fit Points"));
    matchingDiameterSlider = Named(new TDoubleSpinboxSlider, "matchingDiameterSlider");
    matchingDiameterSlider->setLabel(tr("Matching Diameter"));
    matchingDiameterSlider->setDoubleRowLayout(true);
    matchingDiameterSlider->setUnit(tr("mm"));
    matchingDiameterSlider->setDecimals(1);
    matchingDiameterSlider->setSingleStep(0.1);
    matchingDiameterSlider->setRange(0.1, 10);
    matchingDiameterSlider->setValue(ReadFloatSetting("Matching", "spinboxMatchingDiameter", 5));
    column->addWidget(matchingDiameterSlider);
    btnBestFit = page::Button(column, "btnBestFit", tr("Best Fit"));
    lblPrecision = page::Text(column, "lblPrecision", {});
    column->addStretch();

    connect(btnAutomaticMatching, &QToolButton::clicked, this,
            [this] { ShowPrecision(m_matching->RegisterSTLAutomatic()); });
    connect(btnMarkerLeft, &QToolButton::clicked, this,
            [this] { m_matching->DeleteLastMarker(ScanMatching::Side::Ct); });
    connect(btnMarkerRight, &QToolButton::clicked, this,
            [this] { m_matching->DeleteLastMarker(ScanMatching::Side::Scan); });
    connect(btnFitPoints, &QToolButton::clicked, this, [this] { ShowPrecision(m_matching->RegisterSTL()); });
    connect(btnBestFit, &QToolButton::clicked, this, [this] {
        WriteFloatSetting("Matching", "spinboxMatchingDiameter", matchingDiameterSlider->getValue());
        ShowPrecision(m_matching->RegisterSTLBestFit());
    });
    connect(matchingDiameterSlider, &TDoubleSpinboxSlider::valueChanged, this, [this](double mm) {
        if (m_matching) m_matching->SetMatchingDiameter(mm);
    });
}

T3DObjectMatchingWizard::~T3DObjectMatchingWizard() = default;

void T3DObjectMatchingWizard::Match(ScanMatching::Scan scan) {
    m_next = std::move(scan);
    m_form.LayoutManager->SetLayoutType(_WIZARD_STL_REGISTRATION);
}

void T3DObjectMatchingWizard::onShow() {
    if (m_next) {
        // Teeth are matched; other looks may hide them.
        xVolumeVTK* const ct = m_form.LayoutManager->GetPresenter3D();
        if (!ct->GetLastTemplateName().endsWith("Teeth.3dv")) (void)ct->SetVolumeTemplate("Bones");
        m_matching.reset();
        m_matching = std::make_unique<ScanMatching>(m_form, *std::exchange(m_next, {}),
                                                    matchingDiameterSlider->getValue(), [this] { UpdateButtons(); });
        lblObject->setText(m_matching->What().Name);
        lblPrecision->clear();
    }
    if (!m_matching) {  // a bookmark led here
        dispatch([this] { m_form.LayoutManager->SetLayoutType(_WIZARD_IMPORT_DATA); });
        return;
    }
    m_form.MainTabWidget->disableTabButtons();
    m_form.MainTabWidget->updateNextButtonText(tr("Apply"),
                                               qv::ptr_from_ptr<T3DObjectMatchingWizard, ITProceedWithInterface>(this));
    UpdateButtons();
}

void T3DObjectMatchingWizard::onHide() {
    m_matching.reset();
    m_form.MainTabWidget->enableTabButtons();
}

void T3DObjectMatchingWizard::ProceedWith() {
    if (m_matching) m_matching->Apply();
    m_form.LayoutManager->SetLayoutType(_WIZARD_IMPORT_DATA);
}

void T3DObjectMatchingWizard::UpdateButtons() {
    const int ct = m_matching->MarkerCount(ScanMatching::Side::Ct);
    const int scan = m_matching->MarkerCount(ScanMatching::Side::Scan);
    lblMarkers->setText(tr("Marked: %1 on the CT, %2 on the scan").arg(ct).arg(scan));
    btnMarkerLeft->setEnabled(ct > 0);
    btnMarkerRight->setEnabled(scan > 0);
    btnFitPoints->setEnabled(ct > 0 && scan > 0);
    btnBestFit->setEnabled(m_matching->CanFitSurfaces());
    m_form.MainTabWidget->setEnabledForNextButton(m_matching->IsPlaced());
}

void T3DObjectMatchingWizard::ShowPrecision(const Result<double>& reached) {
    if (!reached && reached.error().kind == Failure::Kind::Cancelled) return;
    lblPrecision->setText(reached ? tr("Delta:") + ' ' + tr("%1 mm").arg(*reached, 0, 'f', 3)
                                  : QString::fromStdString(reached.error().text));
    lblPrecision->setProperty("hintText", !reached);
    UpdateButtons();
}
