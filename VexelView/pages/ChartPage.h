#pragma once

class JawChart;
class TMainForm;
class TObject3D;

/// What the pages with jaw charts share.
namespace chartpage {

/// Draws the jaw of the plan's panoramic curve, when the chart shows another one.
void FollowCurve(JawChart& chart, const TMainForm& form);
/// Brings the chart in line with the plan's live items of a type, each in the place of its name.
void ShowItems(JawChart& chart, const TMainForm& form, int type);
/// A click on an item of the chart: it becomes the selected one and the views turn to it. Null selects nothing.
void Select(TMainForm& form, TObject3D* item);
/// Asks, unless the item is locked, which it says.
void DeleteAfterAsking(TMainForm& form, TObject3D& item);

}  // namespace chartpage
