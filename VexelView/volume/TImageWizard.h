#pragma once

#include <functional>

#include "VexelView/window/pagehost/TBaseWizard.h"

class QLabel;
class QToolButton;
class TCollapsibleWidget;
class TMainForm;
class TPolygon;
class TSwitcher;
class xViewWidget3D;

/// The page that changes the study's images: trims them, cuts parts away, filters them, and corrects how they lie.
class TImageWizard : public TBaseWizard {
    Q_OBJECT

public:
    explicit TImageWizard(TMainForm& form, QWidget* parent = nullptr);

    void onShow() override;
    void onHide() override;
    void onUpdate() override;

private:
    void AddTurns(const char* name, const QString& text, int axis, bool plusIsPositive, class QBoxLayout* column);
    /// False when the user keeps the images as they are, for the sake of what was designed on them.
    bool MayMove(const QString& warning = {});
    void Turn(int axis, bool positive);
    void Flip();

    void trimmingChanged(bool on);
    void TrimData();

    void InitSculpting(bool on);
    void InvertRegion();
    void FinishSculpting();
    void CancelSculpting();
    TPolygon* Outline() const;

    void ToggleDataModify(bool on);
    void ApplyDataModify();

    xViewWidget3D* Space() const;
    void Report(const struct Failure& failure);

    TMainForm& m_form;
    QWidget* m_content;
    QLabel* m_locked;
    TSwitcher* switchTrim;
    QToolButton* btnPermanentlyTrim;
    QToolButton *btnStartSculpting, *btnInvertSculpting, *btnSculpt, *btnSculptingCancel;
    TCollapsibleWidget* m_orientation;
};
