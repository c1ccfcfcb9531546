#pragma once

#include <QColor>
#include <QString>

class TPButton;

/// What the progress windows have in common.
namespace progresslook {

/// The style sheet for a window of this class.
QString Style(const char* windowClass, const QColor& background, const QColor& text);
/// A low button under the bar, in the colours of the window.
void StyleCancelButton(TPButton* button, const QColor& background, const QColor& text);

}  // namespace progresslook
