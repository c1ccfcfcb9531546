#pragma once

#include <QString>

/// A person's name as people write it. Images separate its parts by signs, and may hold it in several scripts.
QString ReadableName(const QString& name);
