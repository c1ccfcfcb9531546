#pragma once

#include <QPixmap>

class QToolButton;

/// What is there, and in another colour what the design adds: "design_NAME" and "design_NAME_made" of the icon table.
QPixmap DesignPicture(const QString& name, QSize size);
/// A large button with such a picture.
QToolButton* MakeDesignButton(const QString& name, const QString& text, const QString& picture, QSize size,
                              Qt::ToolButtonStyle style);
