#pragma once

/// Of the letters beside objects in views, in pixels: as large as the user wants them.
int GetInfoLabelSize();
