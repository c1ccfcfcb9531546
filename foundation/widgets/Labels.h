#pragma once

#include <QLabel>

/// Tells of the mouse, and keeps its events from the parent. A pixmap that is too large is shrunk for good.
class TClickLabel : public QLabel {
    Q_OBJECT
public:
    explicit TClickLabel(QWidget* parent = nullptr, Qt::WindowFlags flags = {}) : QLabel(parent, flags) {}
    explicit TClickLabel(const QString& text, QWidget* parent = nullptr, Qt::WindowFlags flags = {})
        : QLabel(text, parent, flags) {}

signals:
    void doubleClicked();
    void clicked();
    void labelEnterSignal();
    void labelLeaveSignal();
    void movedLabel(QMouseEvent* event);
    void clickedMP(QMouseEvent* event);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent*) override { emit doubleClicked(); }
    void mouseMoveEvent(QMouseEvent* event) override { emit movedLabel(event); }
    void enterEvent(QEvent*) override { emit labelEnterSignal(); }
    void leaveEvent(QEvent*) override { emit labelLeaveSignal(); }
    void resizeEvent(QResizeEvent*) override { FitPixmap(); }
    void showEvent(QShowEvent*) override { FitPixmap(); }

private:
    void FitPixmap();
};

/// Shows its pixmap in full colour while disabled.
class TNoGrayLabel : public QLabel {
public:
    explicit TNoGrayLabel(QWidget* parent = nullptr, Qt::WindowFlags flags = {}) : QLabel(parent, flags) {}

protected:
    void paintEvent(QPaintEvent* event) override;
};

/// Shows a text of any length on at most three lines. Its tool tip has what doesn't fit.
class TMultilineLabel : public QLabel {
    Q_OBJECT
public:
    explicit TMultilineLabel(QWidget* parent = nullptr);
    void UpdateText(const QString& text);
    const QString& GetFullText() const { return m_text; }

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void Arrange();
    QString m_text;
};
