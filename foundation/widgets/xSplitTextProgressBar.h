#pragma once

#include <QProgressBar>

/// Progress bar whose text changes its colour exactly at the edge of the filled part.
class xSplitTextProgressBar : public QProgressBar {
public:
    explicit xSplitTextProgressBar(QWidget* parent = nullptr);
    xSplitTextProgressBar(const QColor& filled, const QColor& empty, QWidget* parent);

    void SetTextColors(const QColor& filled, const QColor& empty);
    /// Shown in place of the percentage; empty brings that back.
    void SetCustomText(const QString& text);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QColor filledTextColor;
    QColor emptyTextColor;
};
