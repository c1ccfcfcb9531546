#pragma once

#include <QToolBar>

class QGridLayout;
class QHBoxLayout;
class QLabel;
class QVBoxLayout;
class TButton;

struct Ui_mainToolbarForm {
    QHBoxLayout *horizontalLayout_2, *horizontalLayout;
    QWidget* widget_2;
    QGridLayout* gridLayout;
    QWidget* titleWiget;
    QGridLayout *gridLayout_3, *gridLayout_2;
    QHBoxLayout* horizontalLayout_3;
    QWidget* leftSpacer;
    QVBoxLayout* verticalLayout;
    QLabel *titleLbl, *patientNameLbl;
    QWidget *rightSpacer, *rightButtons;
    QHBoxLayout* horizontalLayout_6;
    QWidget* leftButtons;
    QHBoxLayout* horizontalLayout_4;

    void setupUi(QWidget* mainToolbarForm);
    void retranslateUi(QWidget* mainToolbarForm);
};

/// The toolbar of a main window: buttons at both sides, the logo and the patient's name between them.
class TMainToolbar : public QToolBar {
    Q_OBJECT
public:
    explicit TMainToolbar(QWidget* parent = nullptr);
    ~TMainToolbar() override;

    /// Shows the picture, or the text when there is none. The last picture is not used.
    void setMainLabel(const QString& text, const QPixmap* pixmap, const QPixmap* secondPixmap);
    void addButton(TButton* button, bool left);
    /// Gives a button the toolbar's look and the width of its text.
    void initButtonAppearance(TButton* button, QString text);
    void resizeAllButtons();

    /// Names that don't fit the middle stand over the whole toolbar.
    virtual void setPatientName(const QString& name);
    QString getPatientName() const;
    void handleSuperLongNames(QString name);

    bool eventFilter(QObject* watched, QEvent* event) override;

protected:
    QWidget* contentWidget;
    QList<TButton*> buttons;
    Ui_mainToolbarForm* ui;

private:
    QLabel* longNameLabel;
    QLabel* ellipsisLabel;
    bool longNameMode = false;
};
