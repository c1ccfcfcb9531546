#pragma once

#include <QDialog>
#include <QList>
#include <QString>

#include "foundation/Result.h"

class QMenu;
class QTreeWidget;
class TMainForm;

/// A named window and level for grey values.
struct ContrastPreset {
    QString Shortcut, Description;
    int Width = 0, Level = 0;
};

/// The user's presets, from the data folder. A missing file is an empty list.
QList<ContrastPreset> LoadContrastPresets();
Status SaveContrastPresets(const QList<ContrastPreset>& presets);

/// The window's keys for the first ten presets, and for the volume's own window.
void AddContrastKeys(TMainForm& form);

/// The presets, the volume's own window, an automatic one, and the editor.
void FillContrastMenu(QMenu& menu, TMainForm& form);

/// Lets the user add and delete presets. Each change is saved at once.
class ContrastDialog : public QDialog {
    Q_OBJECT

public:
    explicit ContrastDialog(TMainForm& form);

private:
    void Fill();
    void addContrastSlot();
    void deleteContrastSlot();

    TMainForm& form;
    QTreeWidget* contrastsTree;
    QList<ContrastPreset> presets;
};
