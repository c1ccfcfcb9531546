#pragma once

#include <QStringList>
#include <functional>

#include "foundation/Job.h"
#include "foundation/Result.h"

class QWidget;

/// What a server offers, by name.
struct Downloads {
    QString title;
    QStringList names;
    /// Runs on a worker. What it fetches can be used from then on.
    std::function<Status(const QString& name, Job&)> fetch;
};

/// Lets the user fetch what he wants of it, and gives what came. What isn't complete when he leaves is cancelled.
QStringList ShowDownloads(const Downloads& downloads, QWidget* parent);
