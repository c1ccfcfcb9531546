#pragma once

#include <QString>

/// What the plan's items are compared with, and what not. It stands beside every result, so that nobody takes it for
/// more. `nerves`: they were traced where it matters.
QString WhatIsChecked(bool nerves = true);
