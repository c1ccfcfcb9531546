#pragma once

#include <QString>

class QBoxLayout;
class TMainForm;

/// Saves the project and orders it from a production centre. There is no button while nobody is signed in to the cloud.
void AddOrderButton(QBoxLayout* column, const QString& text, TMainForm& form);
