#pragma once

#include <QCheckBox>

/// A check box drawn as a sliding switch. A press flips it at once.
class TSwitcher : public QCheckBox {
public:
    enum SwitcherType {
        PlainSwitch,
        OnOffSwitch,  ///< between the words "OFF" and "ON"
        TextSwitch,   ///< followed by the check box's text
    };

    explicit TSwitcher(QWidget* parent = nullptr) : QCheckBox(parent) {}
    TSwitcher(SwitcherType type, QWidget* parent);
    void setType(SwitcherType type);

    QSize calculateRequiredSize() const;
    QSize sizeHint() const override { return calculateRequiredSize(); }
    /// A long text may take two lines.
    QSize minimumSizeHint() const override;

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    SwitcherType type = TextSwitch;
};
