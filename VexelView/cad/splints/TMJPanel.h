#pragma once

/// The panel of the jaw joint's diagnosis, and what is asked on the ways out of it.
void RegisterTMJPanel();
