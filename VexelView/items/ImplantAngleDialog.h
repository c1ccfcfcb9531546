#pragma once

#include <QDialog>
#include <QPointer>

class QComboBox;
class QDoubleSpinBox;
class QLabel;
class TImplant;

/// Types an implant's angles in. Other implants can take over the bucco-lingual one. Each Apply is one undo step for
/// every implant that it turns.
class ImplantAngleDialog : public QDialog {
    Q_OBJECT

public:
    ImplantAngleDialog(TImplant& implant, QWidget* parent);

public slots:
    void setImplAngleAcceptClicked();
    void calculate3DAngleWithChanged();

private:
    TImplant* Find(const QComboBox& names) const;
    void Turn(TImplant& implant, double mesioDistal, double buccoLingual);

    QPointer<TImplant> m_implant;  // may go while the dialog is open
    QDoubleSpinBox *m_mesioDistal, *m_buccoLingual;
    QComboBox *m_alsoTo, *m_compare;
    QLabel* m_angle;
};
