/*
 * Builds the style sheets for progress windows from two colours, background and text. Borders,
 * gradient, hover and disabled shades are derived from these, so a caller has no others to supply.
 */
#include "foundation/widgets/ProgressLook.h"

#include "foundation/widgets/Icons.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TPButton.h"

QString progresslook::Style(const char* windowClass, const QColor& background, const QColor& text) {
    const QColor top = background.lighter(110);
    // Written as rgba because name() gives a colour without its alpha.
    QString frame = QString("rgba(%1, %2, %3, 96)").arg(text.red()).arg(text.green()).arg(text.blue());
    return QString(
               "QProgressBar{ color: %1; border: 1px solid %1; border-radius: 0px; text-align: center; "
               "background-color: %2; }QProgressBar::chunk { background: %1; border-radius: 0px; }"
               "%3{background: qlineargradient(x1:0, y1:0, x2:0, y2:1, stop:0 %4, stop:1 %2); color: %1; "
               "border: 1px solid %5; }QLabel{color: %1; }")
        .arg(text.name(), background.name(), windowClass, top.name(), frame);
}

void progresslook::StyleCancelButton(TPButton* button, const QColor& background, const QColor& text) {
    button->setProperty("okCancelButton", true);
    // The icon, the font and the height scale with the screen, while the border and the padding
    // stay as they are.
    const QSize size = adjustSz({14, 14});
    button->setIconSize(size, false);
    // The qualified call goes straight to Qt's setIcon.
    button->QPushButton::setIcon(IconPixmap("/../Resources/32x32/IKD_32_01_a.png", size, text));
    const QString css =
        "TPButton{ color: %1; background: transparent; border: 1px solid %1; border-radius: 3px; padding: 0px 8px; "
        "min-width: 0px; min-height: %5px; max-height: %5px; font-size: %3px; }"
        "TPButton:hover, TPButton:focus{ background: %2; border: 1px solid %1; padding: 0px 8px; }"
        "TPButton:disabled{ color: %4; border-color: %4; }";
    QColor faint = text;
    faint.setAlpha(140);
    // The order matters: the first call fills %1 and %2 together, then each further arg takes the
    // lowest number left, so the font size becomes %3, the faint colour %4 and the height %5.
    // HexArgb keeps the alpha of the faint colour.
    button->setStyleSheet(css.arg(text.name(), background.darker(130).name())
                              .arg(adjustHeight(12))
                              .arg(faint.name(QColor::HexArgb))
                              .arg(adjustHeight(20)));
}
