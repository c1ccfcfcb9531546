#pragma once

/// The first panel of the workflow "Model": its scans, and the tools that edit them.
void RegisterModelSource();
