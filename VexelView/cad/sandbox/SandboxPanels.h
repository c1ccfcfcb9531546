#pragma once

/// The panels of the sandbox and of the small workflows that only it opens.
void RegisterSandboxPanels();
