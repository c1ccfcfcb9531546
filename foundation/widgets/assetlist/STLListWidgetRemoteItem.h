#pragma once

#include <QWidget>
#include <vector>

class QLabel;
class QProgressBar;
class QToolButton;

/// One entry of the asset list: its name and, by its kind, a button that downloads or deletes it. While it
/// is downloaded a progress bar takes the button's place.
class STLListWidgetRemoteItem : public QWidget {
    Q_OBJECT
public:
    enum TIcon { Download, Delete, NoIcon };

    STLListWidgetRemoteItem(const QString& name, QWidget* parent, TIcon icon);

    QString getName() const { return name; }
    /// The name without ".zip".
    QString getDisplayedText() const { return displayedText; }
    /// 0 to 1.
    void setProgress(float progress);
    void hideButton();
    /// As a click on the button, while it can be clicked.
    void pressButton();

    /// Rising positions in the displayed text; those beyond it are ignored.
    void BoldSearchedSubstrings(std::vector<uint8_t> positions);
    void ClearBoldedSubstrings() { BoldSearchedSubstrings({}); }
    void SetHovered(bool on);
    void SetSelected(bool on);
    /// Takes the colours of the style again.
    void UpdateStyleState();

signals:
    void downloadClicked(QString name);
    void hoverChanged(STLListWidgetRemoteItem* entry, bool hovered);

protected:
    void changeEvent(QEvent* event) override;
    void enterEvent(QEvent* event) override;
    void leaveEvent(QEvent* event) override;

private:
    void UpdateDisplayedText();
    void UpdateIcon();

    QString name;
    QString displayedText;
    std::vector<uint8_t> boldedPositions;
    bool hovered = false;
    bool selected = false;
    TIcon icon;
    QLabel* label;
    QProgressBar* progressBar;
    QToolButton* button;
};
