#pragma once

#include "VexelView/window/pagehost/TBaseWizard.h"

class QToolButton;
class TCPRCurve;
class TMainForm;
class TSwitcher;

/// The page with what shows the volume in special ways: a thin slab of it, a flight through it, a panorama along the
/// airways, and both jaw joints.
class TAdvancedToolsWizard : public TBaseWizard {
    Q_OBJECT

public:
    explicit TAdvancedToolsWizard(TMainForm& form, QWidget* parent = nullptr);

    void onShow() override;
    void onHide() override;
    void onUpdate() override;

private:
    void switchThinslab(bool on);
    void switchEndoscopy(bool on);
    void switchAirways(bool on);
    void switchTmj(bool on);
    void restAirway();
    void deleteLastPoint();
    void finishDrawing();
    TCPRCurve* Airways() const;
    void DrawAirways();
    void KeepUpright();
    void EndAirways();

    TMainForm& m_form;
    TSwitcher *m_slab, *m_endoscopy, *m_airways, *m_tmj;
    QToolButton *btnAirwaysReset, *btnAirwaysDeleteLastPoint, *btnAirwaysFinish;
};
