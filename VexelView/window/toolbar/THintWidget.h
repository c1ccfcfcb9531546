#pragma once

#include <QPointer>
#include <QTimer>
#include <QWidget>

class QLabel;
class QVBoxLayout;

/// The small translucent box in the corner of a view. It explains the mouse, or says what the tool in use expects.
class THintWidget : public QWidget {
    Q_OBJECT

public:
    explicit THintWidget(QWidget* parent);

    void restoreDefaultText();  ///< the mouse legend
    void ShowStatusInfo(const QString& text);
    /// What a button does, until the mouse leaves it.
    void ExplainButton(QWidget* button);
    /// An empty text leaves the box as it is.
    void ShowHUInfo(const QString& text);
    /// Keeps this much free at the right and below.
    void setPadding(int right, int below) { rightPadding = right, lowerPadding = below; }
    /// Back into the corner of its parent.
    void updateGeo();
    /// Moves into another window; null hides the box. Without the legend it is there only while it has something to say.
    void MoveTo(QWidget* window, bool legend = true);

protected:
    bool event(QEvent* event) override;
    void showEvent(QShowEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Fill(const QList<std::pair<QString, QString>>& rows);

    QVBoxLayout* lines;
    QString shown, before;  ///< the mouse legend: empty
    QPointer<QWidget> explained;
    QTimer expiry;  ///< of what is shown where there is no legend
    bool hasLegend = true;
    int rightPadding = 0, lowerPadding = 0;
};
