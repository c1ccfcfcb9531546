#pragma once

/// Dentures that other programs have written into folders can be chosen among the ways to one.
void RegisterDentureImport();
