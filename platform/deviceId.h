#pragma once

#include <QString>

namespace platform {

/// Tells this computer from others without giving away the identifier that the system keeps to itself.
QString DeviceId();

}  // namespace platform
