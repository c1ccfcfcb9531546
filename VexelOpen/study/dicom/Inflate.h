#pragma once

#include <QByteArray>

#include "foundation/Result.h"

class QIODevice;

/// What follows `offset`, unpacked.
Result<QByteArray> Inflate(QIODevice& device, qint64 offset);
