/*
 * Fills a style sheet with two theme colours. The "#%1" selector holds it to the widget whose
 * object name is frame, so its children get no border.
 */
#include "foundation/widgets/ViewPanel.h"

#include "foundation/widgets/xColorScheme.h"

QString ViewPanelStyle(const QString& frame) {
    const auto colour = [](QString TColorScheme::*member, int alpha) {
        const QColor c = SchemeColor(member);
        return QString("rgba(%1, %2, %3, %4)").arg(c.red()).arg(c.green()).arg(c.blue()).arg(alpha);
    };
    return QString("#%1 { background: %2; border: 1px solid %3; border-radius: 4px; }")
        .arg(frame, colour(&TColorScheme::BlackColor, 225), colour(&TColorScheme::TextColor, 40));
}
