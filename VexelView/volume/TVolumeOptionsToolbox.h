#pragma once

#include <QTimer>
#include <QWidget>

class QComboBox;
class QLabel;
class QSlider;
class QSpinBox;
class TMainForm;
class TSwitcher;
class xShadeWidget;
class xVolumeVTK;

/// How the volume looks in 3-D: the window of values that are seen, colours and opacities, shading, maximum intensity
/// and transparency. Every change is shown at once.
class TVolumeOptionsToolbox : public QWidget {
    Q_OBJECT

public:
    explicit TVolumeOptionsToolbox(TMainForm& form, QWidget* parent = nullptr);

    void ReadVolumeSettingsFromPresenter();
    void toggleAdvanced(bool shown);

signals:
    /// The user has changed the look, and rests.
    void volumeOptionsChanged();

private:
    xVolumeVTK* Look() const;
    /// `going`: the user's hand isn't done yet.
    void Changed(bool going);
    void optionsChanged();
    void optionsChangedSmall();
    void editBoxChange();

    TMainForm& m_form;
    QWidget* frame;
    QComboBox* cmbShading;
    TSwitcher* m_mip;
    xShadeWidget *m_editor, *m_strip;
    QSpinBox *edtWidth, *edtLevel;
    QSlider* m_opacity;
    QLabel* m_percent;
    QTimer m_rest;
};
