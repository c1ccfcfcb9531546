#pragma once

/// The steps of bars. The one in which the bar is laid also offers what registers as "BarAttachments", "BarLocators"
/// and "BarScrewSeats".
void RegisterBarPanels();
