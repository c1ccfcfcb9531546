#pragma once

class xViewWidget;

/// Puts the small head into a view of the CAD module: it shows how the view is turned, and in space it offers the
/// standard directions. Slices have it while they lie aslant. It goes with the view.
void AddDirectionHead(xViewWidget& view);
