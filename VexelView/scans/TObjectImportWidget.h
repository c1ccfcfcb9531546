#pragma once

#include <QDialog>

class QComboBox;
class QPushButton;
class TSurface;
class TMainForm;

/// Asks what an imported surface is and how it gets to its place.
class TObjectImportWidget : public QDialog {
    Q_OBJECT

public:
    enum Position { Matching = 0, KeepOriginal = 1, SameAs = 2 };

    explicit TObjectImportWidget(TMainForm& form);

    /// What it is, as far as known.
    void Propose(const QString& type);

    /// `name` is empty for a new object; otherwise `reference` is the one of that name that gets another place. False
    /// when cancelled. Afterwards the reference is the object of `SameAs`, or null.
    bool showDialog(QString& name, int& mode, TSurface*& reference);

private:
    void ChooseType(int index);
    void ChoosePosition(QPushButton* chosen);

    TMainForm& m_form;
    QComboBox *modelOpticalScanCmb, *useRegistrationCmb;
    QPushButton *registrationBtn, *keepOriginalBtn;
};
