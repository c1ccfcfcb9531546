#pragma once

/// The steps and the end of bone grafts, and of volumes on surfaces in the sandbox.
void RegisterGraftPanels();
