#pragma once

#include "VexelView/window/pagehost/TBaseWizard.h"

class QListWidget;
class QListWidgetItem;
class QToolButton;
class QVBoxLayout;
class TMainForm;
class TVolumeOptionsToolbox;
class xVolumeVTK;

/// The page with the look of the volume in 3-D, and the templates that keep looks. Changes go into the template that
/// was chosen last.
class TSettings3D : public TBaseWizard {
    Q_OBJECT

public:
    explicit TSettings3D(TMainForm& form, QWidget* parent = nullptr);

    void onShow() override;

private:
    void loadData();
    void templateSelectionChanged(const QListWidgetItem& item);
    void deleteCurrentTemplate();
    void addNewTemplate();
    xVolumeVTK* Look() const;
    void Render();

    TMainForm& m_form;
    TVolumeOptionsToolbox* m_options = nullptr;
    QVBoxLayout* m_place;
    QToolButton* button_advanced;
    QListWidget* listwidget_templates;
};
