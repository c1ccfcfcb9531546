#pragma once

#include <memory>
#include <vector>

#include "VexelCAD/gui/params/TToolGuiInfo.h"
#include "VexelCAD/tools/params/TWidgetParam.h"

class QVBoxLayout;
class QWidget;

/// Makes the controls of parameter objects.
namespace xPanelGenerator {

using Widgets = std::vector<std::unique_ptr<QWidget>>;

struct Controls {
    Widgets Pinned;  ///< those that keep their place above a scrolling panel
    Widgets Scrolling;
};
/// In the order that the elements ask for. Those with the same order stand side by side. From 100 on an order tells a
/// stretch too: 205 is place 5 with stretch 2.
Controls MakeControls(QObject* params, QWidget* parent, const TToolGuiInfo& info);

/// Fills the layout. The widgets that it gets stay in the list, which owns them. `isInline` leaves out the title of a
/// first element, `inlineSmall` makes titles plain.
void CreateGUIFromParams(const TWidgetParams& elements, QWidget* parent, QVBoxLayout* layout, Widgets& created,
                         bool isInline, bool inlineSmall);
void ClearCreatedGUIFromParams(Widgets& created);

}  // namespace xPanelGenerator
