#pragma once

#include <QPageLayout>
#include <functional>

#include "foundation/Result.h"

class QPagedPaintDevice;

/// Prints into a PDF file, which is written whole or not at all.
Status WritePdf(const QString& path, const QString& title, const QPageLayout& paper,
                const std::function<Status(QPagedPaintDevice&)>& print);
