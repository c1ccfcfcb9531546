#pragma once

#include <QString>
#include <span>

#include "foundation/Result.h"

/// The whole file, or what was there before. The failure names the file and the reason, such as a full disk. Any
/// thread.
Status WriteFile(const QString& path, std::span<const char> bytes);
Status WriteFile(const QString& path, std::span<const std::span<const char>> pieces);
