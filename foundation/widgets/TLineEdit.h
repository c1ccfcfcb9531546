#pragma once

#include <QColor>
#include <QLineEdit>

/// A line edit that tells of presses and can draw its text with an outline, to stand over a view.
class TLineEdit : public QLineEdit {
    Q_OBJECT
public:
    explicit TLineEdit(QWidget* parent = nullptr) : QLineEdit(parent) {}
    TLineEdit(const QString& text, QWidget* parent) : QLineEdit(text, parent) {}

    /// The outlined text is drawn over the plain one; a transparent text colour leaves only the former.
    void SetTextOutlineEnabled(bool on);
    void SetTextOutlineColor(const QColor& color);
    void SetTextOutlineFillColor(const QColor& color);
    void SetTextOutlineWidth(double pixels);

signals:
    void lineEditPressed();
    void lineEditLeftSignal();
    void lineEditDoubleClicked();

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    template <class T>
    void Change(T& member, const T& value) {
        member = value;
        update();
    }

    bool outlined = false;
    QColor outlineColor{0, 0, 0, 220};
    double outlineWidth = 1.5;
    QColor fillColor = Qt::white;
};
