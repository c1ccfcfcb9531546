#pragma once

class TMainForm;
class xViewWidget;

/// Puts the small head into a view of the CAD module: it shows how the view is turned, and in space it offers the
/// standard directions and those that the user has named in the plan. Slices have it while they lie aslant. It goes
/// with the view.
void AddDirectionHead(xViewWidget& view, TMainForm& form);
