#pragma once

#include <QImage>
#include <QStringList>

/// What is about to go to a production centre.
struct OrderPreview {
    QString title, patient;
    QStringList files;  ///< folders among them count as one
    QImage picture;

    /// False when the user would rather not send it.
    bool Confirm(QWidget* parent) const;
};
