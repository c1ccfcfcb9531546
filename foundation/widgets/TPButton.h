#pragma once

#include <QIcon>
#include <QPushButton>

/// Push button whose icon takes the colours of its role, which the owner states by the boolean
/// properties "mainToolbarButton", "wizardButton" and "viewerIconButton" before setting the icon.
/// "okCancelButton" marks an answer button of a dialog.
class TPButton : public QPushButton {
    Q_OBJECT
public:
    explicit TPButton(QWidget* parent = nullptr);

    /// While on, the icon changes under the pointer. The hover icon is made by the next setIcon.
    void SetChangeIconOnHover(bool on) { changeIconOnHover = on; }
    void setIcon(const QIcon& icon);
    void setIconSize(const QSize& size, bool enhanceAlpha);

protected:
    void mouseMoveEvent(QMouseEvent* event) override;
    void enterEvent(QEvent* event) override;
    void leaveEvent(QEvent* event) override;

private:
    bool IsInActiveArea(QPoint point) const;
    void ShowIconAt(QPoint point);
    void ShowIcon(const QIcon& icon);

    QIcon sourceIcon;  ///< white; the others are drawn anew from it for each size
    QIcon normalIcon;
    QIcon hoverIcon;
    bool changeIconOnHover;
};
