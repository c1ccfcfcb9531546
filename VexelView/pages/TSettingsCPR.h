/*
 * Wizard page through which one panoramic curve is drawn and edited: it overrides the base's show
 * and update hooks and has private handlers for the jaw, the drawing tools, the last point and the
 * curve's height.
 */
#pragma once

#include "VexelView/window/pagehost/TBaseWizard.h"

class CtFinder;
class QToolButton;
class TCPRCurve;
class TMainForm;

/// Draws the dental panoramic curve on the axial view, for one jaw.
class TSettingsCPR : public TBaseWizard {
    Q_OBJECT

public:
    explicit TSettingsCPR(TMainForm& form, QWidget* parent = nullptr);

    void onShow() override;
    void onUpdate() override;

private:
    TCPRCurve* Curve() const;
    bool IsByPointsToolActive() const;
    void MaxillaMandiblaClick(bool maxilla);
    void AssistedClick();
    void ByPointsClick(bool on);
    void ResetCPR();
    void ShowJaw();
    void DeleteLastPoint();
    void ChangeCPRHeight(double mm);
    void AskForJaw();

    // Held by reference, so the form has to outlive this page.
    TMainForm& m_form;
    CtFinder* m_assisted;
    QToolButton *btnMaxilla, *btnMandible, *btnByPoints;
    QToolButton *btnDeleteLastPoint, *btnReset, *btnIncrease, *btnDecrease, *btnExport;
};
