#pragma once

#include <QLabel>
#include <QLineEdit>

#include "VexelCAD/gui/params/ElementBinding.h"

/// A text of a parameter object, in as many lines as it needs.
class TToolMultiLineLabel : public QLabel, public ToolElement {
public:
    TToolMultiLineLabel(QObject* params, const TToolMethods& methods, QWidget* parent);

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    /// Sections don't ask how high a text gets in their width.
    void FitHeight();
};

/// A text that the user types, beside its caption. A pattern limits what can be typed.
class TToolLineEdit : public QWidget, public ToolElement {
public:
    TToolLineEdit(QObject* params, const TToolMethods& methods, QWidget* parent);

private:
    QLineEdit* m_text;
};

/// A strip that can draw a line under itself.
class TToolLine : public QFrame, public ToolElement {
public:
    TToolLine(QObject* params, const TToolMethods& methods, QWidget* parent);
};

class TToolSpacer : public QWidget, public ToolElement {
public:
    TToolSpacer(QObject* params, const TToolMethods& methods, QWidget* parent);
    QSize sizeHint() const override { return m_size; }
    QSize minimumSizeHint() const override { return m_size; }

private:
    QSize m_size;
};

/// A picture across the panel: a file, a colour, or what the parameter object draws for the size at hand.
class TToolImage : public QLabel, public ToolElement {
public:
    TToolImage(QObject* params, const TToolMethods& methods, QWidget* parent);

protected:
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    /// False when the parameter object doesn't care.
    bool Touch(params::ImageTouch::Kind kind, const QPointF& at, int steps = 0) const;
    void ReadPath();
    void ReadFunction();
    void ShowPicture();

    QPixmap m_picture;
    std::function<QImage(int, int)> m_draw;
    bool m_swatch = false;
};
