#pragma once

#include <QDialog>
#include <QVector>

#include "VexelView/scene/ViewTypes.h"
#include "foundation/widgets/xBackgroundOverlay.h"

class QHBoxLayout;
class TChangeLayoutBaseWidget;
class TMainForm;
class TSwitcher;

/// Lets the user pick the arrangement of the views. Every choice shows at once behind the dialog; Cancel puts back what
/// was there, OK keeps the choice as the standard one for this step of the work.
class TChangeLayoutWidget : public QDialog {
    Q_OBJECT

public:
    explicit TChangeLayoutWidget(TMainForm& form);

    void selectCurrentLayoutType(TDesktopView view);

private:
    void BuildForm();
    void constructUI();
    void AddTile(QHBoxLayout* row, TChangeLayoutBaseWidget* tile);
    void layoutSelected(TDesktopView view);
    void accept() override;
    void reject() override;

    TMainForm& form;
    const TDesktopView viewAtOpening;
    const bool pagesAtOpening;
    TSwitcher* switcher;
    QHBoxLayout *topRow = nullptr, *bottomRow = nullptr;
    QVector<TChangeLayoutBaseWidget*> tiles;
    xBackgroundOverlay::TScopedShow dimming;
};
