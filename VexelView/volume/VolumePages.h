#pragma once

/// Adds the pages for the study's images and for their look in 3-D to planning windows.
void RegisterVolumePages();
