#pragma once

class xViewWidget;

/// Puts the small head into a view of the CAD module: it shows how the view is turned, and offers the standard
/// directions. It goes with the view.
void AddDirectionHead(xViewWidget& view);
