#pragma once

/// The panel "ObjectEdit": all tools that mend, cut and sculpt, for the scan of a jaw.
void RegisterObjectPanel();
