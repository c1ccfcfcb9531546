#pragma once

#include <QString>

/// A person's name as people write it. Images separate its parts by signs, and may hold it in several scripts.
QString ReadableName(const QString& name);
/// A day as people write it. Studies have it as digits, with or without separators; other texts stay as they are.
QString ReadableDate(const QString& text);
