#pragma once

/// The steps in which scans of old prostheses, their scan bodies and jaws come together.
void RegisterCopyPanels();
