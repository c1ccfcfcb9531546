#pragma once

#include <QColor>
#include <QFrame>
#include <QPushButton>

/// Shows its colour as a framed swatch and follows the colour dialog while the user browses it.
class QColorPushButton : public QPushButton {
    Q_OBJECT
public:
    explicit QColorPushButton(QWidget* parent = nullptr);

    QSize sizeHint() const override { return {20, 20}; }
    int GetMargin() const { return margin; }
    void SetMargin(const int& pixels);
    int GetRadius() const { return radius; }
    void SetRadius(const int& pixels);
    QColor GetColor() const { return color; }
    /// Emits nothing.
    void SetColor(const QColor& newColor, bool blockSignals = false);

signals:
    void currentColorChanged(const QColor& color);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private slots:
    void OnCurrentColorChanged(const QColor& newColor);

private:
    void Choose();

    int margin = 5;
    int radius = 4;
    QColor color = Qt::gray;
};

/// A frame around one swatch button.
class QColorSelector : public QFrame {
    Q_OBJECT
public:
    explicit QColorSelector(QWidget* parent = nullptr);
    QColor GetColor() const { return button->GetColor(); }
    void SetColor(const QColor& color, bool blockSignals = false) { button->SetColor(color, blockSignals); }

signals:
    void currentColorChanged(const QColor& color);

private:
    QColorPushButton* button;
};

/// Shows its colour as a small icon and asks for another one when it is pressed.
class TColorButton : public QPushButton {
    Q_OBJECT
public:
    explicit TColorButton(QWidget* parent = nullptr) : QPushButton(parent) {}
    TColorButton(const QString& text, QWidget* parent) : QPushButton(text, parent) {}

    /// Invalid colours are ignored.
    void setColor(QColor newColor);
    QColor color() const { return current; }

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Choose();
    QColor current;
};
