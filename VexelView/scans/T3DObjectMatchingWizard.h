#pragma once

#include "VexelView/scans/ScanMatching.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/window/pagehost/OwnSteps.h"
#include "VexelView/window/pagehost/TBaseWizard.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"

class QComboBox;
class QLabel;
class QSlider;
class QToolButton;
class TDoubleSpinboxSlider;

/// The page on which a scan is matched to the CT or to another scan: marked points, their fit, the best fit of the
/// surfaces, and the precision that was reached. The scan comes into the plan when the user applies it.
class T3DObjectMatchingWizard : public TBaseWizard, public ITProceedWithInterface, public OwnSteps {
    Q_OBJECT

public:
    explicit T3DObjectMatchingWizard(TMainForm& form, QWidget* parent = nullptr);
    ~T3DObjectMatchingWizard() override;

    /// Opens the page for a scan.
    void Match(ScanMatching::Scan scan);

    void onShow() override;
    void onHide() override;
    void ProceedWith() override;
    QString UndoName() const override;
    void Undo() override;

private:
    void UpdateButtons();
    /// Asks when the CT doesn't agree.
    bool IsOfThisPatient();
    void ShowError();
    /// Markers stand out of a CT in which only what is as dense is shown.
    void ReferencePointsSliderChange(int value);
    void ListTargets();
    void ChooseTarget();
    void ShowPrecision(const Result<scanfit::Fit>& reached);

    TMainForm& m_form;
    std::optional<ScanMatching::Scan> m_next;
    std::unique_ptr<ScanMatching> m_matching;
    QLabel *lblTitle, *lblObject, *lblHelp, *lblMarkers, *lblPrecision;
    QComboBox* targetCmb;
    std::vector<QPointer<TSurface>> m_targets;  ///< as the list has them, after the CT
    TDoubleSpinboxSlider* matchingDiameterSlider;
    QLabel* lblReferencePoints;
    QSlider* sliderReferencePoints;
    std::vector<TVolumeOptionsPoint> m_look;  ///< of the CT before; empty while it is as the user has it
    QToolButton *btnMarkerLeft, *btnMarkerRight, *btnFitPoints, *btnBestFit, *btnAutomaticMatching, *btnError;
};
