/*
 * Leads a scan through its matching until it is applied to the plan. Match leaves the scan in
 * m_next and switches the layout; onShow makes m_matching from it, the object that does the work
 * and calls UpdateButtons back. The buttons start fits on m_matching, and ShowPrecision reports
 * what they reached. ProceedWith applies the result and either goes on with the next scan in After
 * or leaves the page. onHide ends the matching and gives the CT back the look it had before the
 * slider changed it.
 */
#include "VexelView/scans/T3DObjectMatchingWizard.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QLabel>
#include <QSignalBlocker>
#include <QSlider>
#include <QToolButton>

#include "VexelView/core/TRawData.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/TDoubleSpinboxSlider.h"
#include "foundation/widgets/xError.h"

T3DObjectMatchingWizard::T3DObjectMatchingWizard(TMainForm& form, QWidget* parent) : TBaseWizard(parent), m_form(form) {
    setObjectName("T3DObjectMatchingWizard");
    QVBoxLayout* const column = page::Column(this, {});
    lblTitle = page::Section(column, "lblTitle", {});
    lblObject = page::Text(column, "lblObject", {});
    column->addWidget(targetCmb = Named(new QComboBox, "targetCmb"));
    lblReferencePoints = page::Text(column, "label", {});
    column->addWidget(sliderReferencePoints = Named(new QSlider(Qt::Horizontal), "sliderReferencePoints"));
    btnAutomaticMatching = page::Button(column, "btnAutomaticMatching", tr("Assisted"));
    page::Section(column, "lblByPoints", tr("By Points"));
    lblHelp = page::Text(column, "lblHelp", {});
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
    btnError = page::Button(column, "btnError", tr("Error as Colors"), true);
    btnError->setChecked(true);
    column->addStretch();

    connect(&form, &TMainForm::closed, this, [this] { m_matching.reset(); });  // while the plan is still whole
    // clicked doesn't come from setChecked, so ShowError can release the button without being
    // called again.
    connect(btnError, &QToolButton::clicked, this, [this] { ShowError(); });
    connect(sliderReferencePoints, &QSlider::valueChanged, this, &T3DObjectMatchingWizard::ReferencePointsSliderChange);
    // Only a choice by the user arrives here. ListTargets sets the row by code and therefore calls
    // ChooseTarget itself.
    connect(targetCmb, QOverload<int>::of(&QComboBox::activated), this, [this] { ChooseTarget(); });
    connect(btnAutomaticMatching, &QToolButton::clicked, this,
            [this] { ShowPrecision(m_matching->RegisterSTLAutomatic()); });
    connect(btnMarkerLeft, &QToolButton::clicked, this,
            [this] { m_matching->DeleteLastMarker(ScanMatching::Side::Ct); });
    connect(btnMarkerRight, &QToolButton::clicked, this,
            [this] { m_matching->DeleteLastMarker(ScanMatching::Side::Scan); });
    connect(btnFitPoints, &QToolButton::clicked, this, [this] { ShowPrecision(m_matching->RegisterSTL()); });
    // The diameter is remembered when a best fit is started, so values that were only tried on the
    // slider are not kept.
    connect(btnBestFit, &QToolButton::clicked, this, [this] {
        WriteFloatSetting("Matching", "spinboxMatchingDiameter", matchingDiameterSlider->getValue());
        ShowPrecision(m_matching->RegisterSTLBestFit());
    });
    // The slider can move while no scan is being matched. Such a change isn't lost, as onShow
    // hands the current value to the next ScanMatching.
    connect(matchingDiameterSlider, &TDoubleSpinboxSlider::valueChanged, this, [this](double mm) {
        if (m_matching) m_matching->SetMatchingDiameter(mm);
    });
}

T3DObjectMatchingWizard::~T3DObjectMatchingWizard() = default;

// The scan must be in m_next before the layout changes: onShow takes it from there, and with
// neither a waiting scan nor a running matching it would go straight back to the import page.
void T3DObjectMatchingWizard::Match(ScanMatching::Scan scan) {
    m_next = std::move(scan);
    m_form.LayoutManager->SetLayoutType(_WIZARD_STL_REGISTRATION);
}

void T3DObjectMatchingWizard::onShow() {
    if (m_next) {
        // Teeth are matched; other looks may hide them.
        xVolumeVTK* const ct = m_form.LayoutManager->GetPresenter3D();
        if (!ct->GetLastTemplateName().endsWith("Teeth.3dv")) (void)ct->SetVolumeTemplate("Bones");
        // When scans follow one another, the previous matching still exists here. It has to end
        // before the next begins; the assignment alone would destroy it only after the new one was
        // built.
        m_matching.reset();
        // The exchange empties m_next, so showing the page again doesn't start the same scan a
        // second time.
        m_matching = std::make_unique<ScanMatching>(m_form, *std::exchange(m_next, {}),
                                                    matchingDiameterSlider->getValue(), [this] { UpdateButtons(); });
        // Scans that are moved along are named too: A with B beside it reads "A + B".
        QStringList names{m_matching->What().Name};
        for (const ScanMatching::Scan& beside : m_matching->What().With) names << beside.Name;
        lblObject->setText(names.join(" + "));
        ListTargets();
        const bool hasMarkers = !m_matching->What().Markers.empty();
        lblReferencePoints->setVisible(hasMarkers);
        sliderReferencePoints->setVisible(hasMarkers);
        if (hasMarkers) {
            m_look = ct->GetVolumeOptions();
            // Without the blocker, setRange could pull the slider to its new minimum, and the slot
            // would write that value over the stored one before it is read below. As the slot
            // stays silent, it is called once by hand afterwards, with the value as the range has
            // limited it: a stored 3500 becomes 3000.
            const QSignalBlocker quiet(sliderReferencePoints);
            sliderReferencePoints->setRange(m_form.Volume()->ScalarRange()[0], 3000);
            sliderReferencePoints->setValue(ReadIntegerSetting("Generate_Surface", "ReferencePoints", 1500));
            ReferencePointsSliderChange(sliderReferencePoints->value());
            // The fit starts once the page has been set up. The matching may have ended by then,
            // hence the test.
            dispatch([this] {
                if (m_matching) ShowPrecision(m_matching->RegisterSTLAutomatic());
            });
        }
    }
    if (!m_matching) {  // a bookmark led here
        // onShow can run in the middle of a change of layout, so the next change waits until this
        // one is over.
        dispatch([this] { m_form.LayoutManager->SetLayoutType(_WIZARD_IMPORT_DATA); });
        return;
    }
    // onHide enables the tabs again; the two calls belong together.
    m_form.MainTabWidget->disableTabButtons();
    m_form.MainTabWidget->updateNextButtonText(tr("Apply"),
                                               qv::ptr_from_ptr<T3DObjectMatchingWizard, ITProceedWithInterface>(this));
    UpdateButtons();
}

void T3DObjectMatchingWizard::ReferencePointsSliderChange(int value) {
    lblReferencePoints->setText(tr("CBCT Reference points") + ": " + QString::number(value));
    constexpr int sharp = 5;
    // The narrow window turns the level into a threshold: what is clearly below the value and what
    // is clearly above it fall on opposite ends of the scale, with hardly anything between.
    m_form.LayoutManager->GetPresenter3D()->SetVolumeWindowLevel(sharp, value);
    m_form.LayoutManager->Get3DWindow()->Widget3D()->Render3DLow();
    WriteIntegerSetting("Generate_Surface", "ReferencePoints", value);
}

void T3DObjectMatchingWizard::onHide() {
    // Filled only if the slider was used for a scan with markers. The exchange empties it, so the
    // look is restored once and the next visit starts afresh.
    if (!m_look.empty()) m_form.LayoutManager->GetPresenter3D()->SetVolumeOptions(std::exchange(m_look, {}));
    // Has to come before ShowUndo, so that UndoName finds no markers and gives an empty name.
    m_matching.reset();
    m_form.ShowUndo();
    m_form.MainTabWidget->enableTabButtons();
}

// Markers of either side count. The name is empty when none is set or no scan is being matched.
QString T3DObjectMatchingWizard::UndoName() const {
    using Side = ScanMatching::Side;
    const bool marked = m_matching && m_matching->MarkerCount(Side::Ct) + m_matching->MarkerCount(Side::Scan) > 0;
    return marked ? tr("Marker") : QString();
}

void T3DObjectMatchingWizard::Undo() {
    if (m_matching) m_matching->DeleteLastMarker();
}

void T3DObjectMatchingWizard::ProceedWith() {
    if (m_matching) {
        // A refusal leaves the page open with nothing applied, and the user can go on matching.
        if (!IsOfThisPatient()) return;
        m_matching->Apply();
        // Copied, as onShow destroys the matching that owns the list. Each scan hands the rest on:
        // with B and C in After, B comes next and carries C, then C comes with an empty list, and
        // after C the page is left.
        std::vector<ScanMatching::Scan> after = m_matching->What().After;
        if (!after.empty()) {
            m_next = std::move(after.front());
            m_next->After.assign(after.begin() + 1, after.end());
            // Called directly because the layout is already the right one. onHide doesn't run in
            // between, so the tabs stay disabled.
            return onShow();
        }
    }
    m_form.LayoutManager->SetLayoutType(_WIZARD_IMPORT_DATA);
}

// An empty doubt passes without a question. Otherwise only the answer 0 counts as consent, and any
// other result keeps the scan from being applied.
bool T3DObjectMatchingWizard::IsOfThisPatient() {
    const QString doubt = m_matching->FindDoubt();
    if (doubt.isEmpty()) return true;
    xError::QtShowErrorConfig question(tr("Matching"), true, &m_form, true, true);
    question.cautious = true;
    return xError::ShowError(doubt + ' ' +
                                 tr("The scan may be of another patient, or lie in the wrong place: implants would be "
                                    "planned wrongly by it.\n\nCompare its outline with the teeth in the slices. Is it "
                                    "this patient's scan, and does it lie on the teeth?"),
                             question) == 0;
}

void T3DObjectMatchingWizard::ShowError() {
    // Colors need both the pressed button and surfaces that can be compared. The callback releases
    // the button and takes the colors away; it tests m_matching because it may come after the
    // matching has ended.
    m_matching->ShowError(btnError->isChecked() && m_matching->CanFitSurfaces(), [this] {
        btnError->setChecked(false);
        if (m_matching) m_matching->ShowError(false);
    });
}

void T3DObjectMatchingWizard::ListTargets() {
    const ScanMatching::Scan& scan = m_matching->What();
    m_targets.clear();
    targetCmb->clear();
    // The CT is always row 0, so row n of the list belongs to m_targets[n - 1]. Both must be
    // filled in step, or ChooseTarget picks the wrong surface.
    targetCmb->addItem(tr("on DICOM"));
    for (TSurface* const object : planmesh::All(m_form)) {
        // A scan can't be matched to itself or to the surface it is going to replace.
        if (object == scan.Known || object == scan.Replaces) continue;
        m_targets.emplace_back(object);
        targetCmb->addItem(tr("on %1").arg(object->GetDisplayText()));
        if (object == scan.Onto) targetCmb->setCurrentIndex(targetCmb->count() - 1);
    }
    targetCmb->setVisible(!m_targets.empty());
    ChooseTarget();
}

void T3DObjectMatchingWizard::ChooseTarget() {
    const int index = targetCmb->currentIndex();
    // Row 2 gives m_targets[1]; row 0 gives null, which stands for the CT. The list holds
    // QPointers, so a surface that was destroyed meanwhile also gives null, and the scan is then
    // matched to the CT.
    TSurface* const target = index > 0 ? m_targets[std::size_t(index) - 1].data() : nullptr;
    // Comes before UpdateButtons, which chooses its wording by What().Onto.
    m_matching->SetOnto(target);
    lblTitle->setText(target ? tr("Matching: STL on STL") : tr("Matching: STL on DICOM"));
    lblHelp->setText(target
                         ? tr("Click at least three points on the scan at the right, and the same points in the same "
                              "order on the one beside it.")
                         : tr("Click at least three points on the scan, and the same points in the same order on the "
                              "CT. In the slices hold the space bar and click."));
    btnMarkerLeft->setText(target ? tr("Remove Left\nMarker") : tr("Remove DICOM\nMarker"));
    btnMarkerRight->setText(target ? tr("Remove Right\nMarker") : tr("Remove STL\nMarker"));
    matchingDiameterSlider->setVisible(!target);
    btnError->setVisible(target);
    // Colors and precision belong to the former target and would mislead beside the new one.
    m_matching->ShowError(false);
    lblPrecision->clear();
    UpdateButtons();
}

// Needs a running matching. It also serves as the callback given to ScanMatching, so the counts
// and buttons follow changes that begin there.
void T3DObjectMatchingWizard::UpdateButtons() {
    const int ct = m_matching->MarkerCount(ScanMatching::Side::Ct);
    const int scan = m_matching->MarkerCount(ScanMatching::Side::Scan);
    lblMarkers->setText((m_matching->What().Onto ? tr("Marked: %1 at the left, %2 at the right")
                                                 : tr("Marked: %1 on the CT, %2 on the scan"))
                            .arg(ct)
                            .arg(scan));
    btnMarkerLeft->setEnabled(ct > 0);
    btnMarkerRight->setEnabled(scan > 0);
    btnFitPoints->setEnabled(ct > 0 && scan > 0);
    btnBestFit->setEnabled(m_matching->CanFitSurfaces());
    btnError->setEnabled(m_matching->CanFitSurfaces());
    // The scan can be applied only once it has a place.
    m_form.MainTabWidget->setEnabledForNextButton(m_matching->IsPlaced());
    m_form.ShowUndo();
}

void T3DObjectMatchingWizard::ShowPrecision(const Result<scanfit::Fit>& reached) {
    // After a cancelled fit the text and colors of the last result stay as they are.
    if (!reached && reached.error().kind == Failure::Kind::Cancelled) return;
    QString text;
    if (reached) {
        text = tr("Delta:") + ' ' + tr("%1 mm").arg(reached->Residual, 0, 'f', 3);
        // The share is rounded to whole percents: 0.876 reads 88 %, and 0.998 reads 100 % although
        // the line is still shown. At a share of 1 it is left out.
        if (m_matching->What().Onto && reached->Share < 1)
            text += '\n' + tr("Both show the same on %1 % of the scan.").arg(qRound(100 * reached->Share));
        // Only a match to the CT is judged by shape, against a limit that depends on the volume.
        // The warning doesn't stop the user here; the question before applying comes from
        // FindDoubt.
        if (!m_matching->What().Onto && reached->Misshape > scanfit::AlikeWithin(*m_form.Volume()))
            text +=
                '\n' + tr("The CT shows these teeth %1 mm different on average. Make sure that both are of the same "
                          "patient.")
                           .arg(reached->Misshape, 0, 'f', 2);
        if (reached->Markers > 0)
            text += '\n' + tr("Markers: %1 of %2").arg(reached->Markers).arg(m_matching->What().Markers.size());
    } else {
        text = QString::fromStdString(reached.error().text);
    }
    lblPrecision->setText(text);
    // The scan has a new place after a fit, so the colors are worked out again. A failure leaves
    // them alone.
    if (reached) ShowError();
    lblPrecision->setProperty("hintText", !reached);
    UpdateButtons();
}
