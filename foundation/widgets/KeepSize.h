#pragma once

#include <QSize>
#include <QString>

class QDialog;

/// Gives a dialog the size in which the user left the last one of this name, or the usual one.
void KeepSize(QDialog& dialog, const QString& name, QSize usual);
