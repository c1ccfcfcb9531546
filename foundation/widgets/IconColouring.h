#pragma once

#include <QColor>
#include <QIcon>
#include <QPixmap>
#include <QSize>
#include <QString>

/// Pure white pixels take the colour and pure red ones the second colour, each with its own alpha.
/// An invalid second colour leaves red alone.
QPixmap colorify(QPixmap pixmap, QColor colour, QColor redColor = QColor());

/// The pixmap on a square filled with the colour.
QPixmap colorifyBack(QPixmap pixmap, QColor colour);

QIcon resizeIcon(const QIcon& icon, const QSize& size);

/// Strengthens faint pictures until their strongest pixel is opaque.
void EnhanceAlphaChannel(QIcon& icon, QSize size);

/// All looks of a button (normal, hover, toggled, toggled hover, disabled) from one white icon, in the
/// colours of the active scheme for its role. Invalid colours aren't given.
QIcon colorifyIcn(const QIcon& icon, const QSize& size, QColor mainColor, QColor toggledColor, QColor backColor,
                  bool hoverUsesMainColor, bool mainToolbarButton, bool wizardButton, bool noBackground,
                  bool viewerIconButton);

/// The named icon, or one without pixmaps when there is none.
QIcon GetIcon(const QString& name);

/// Colours of the active scheme section, for the buttons of the kit.
QColor SchemeColor(const char* key, const char* fallback);
QColor ReadIconMainColor(bool mainToolbarButton);
QColor ReadIconHoverColor(bool mainToolbarButton);
QColor ReadWizardSelectedIconColor(const QString& fallback);
