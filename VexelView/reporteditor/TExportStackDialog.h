#pragma once

#include <QDialog>
#include <functional>
#include <memory>
#include <vector>

#include "VexelView/reporteditor/StackIndicator.h"
#include "VexelView/reporteditor/pages/TImageList.h"

class QDoubleSpinBox;
class QLabel;
class QProgressBar;
class QSlider;
class QCheckBox;
class TMainForm;
class xViewWidgetBase;

/// Asks for a row of slices around the one that a view shows. While it is open the user works on: the other views show
/// where the slices lie.
class TExportStackDialog : public QDialog {
    Q_OBJECT

public:
    TExportStackDialog(TMainForm& form, const xViewWidgetBase& view, std::function<void(std::vector<TListItem>)> take);
    ~TExportStackDialog() override;

private:
    double Range() const;
    void ShowCount();
    void exportStackToXML();

    TMainForm& m_form;
    const xViewWidgetBase& m_view;
    const std::function<void(std::vector<TListItem>)> m_take;
    QDoubleSpinBox* thicknessDoubleSpinBox;
    QSlider* rangeSlider;
    QCheckBox* fullRangeCB;
    QLabel* m_count;
    QProgressBar* progressBar;
    PlannedStack m_stack;
    std::vector<std::unique_ptr<StackIndicator>> m_indicators;
};
