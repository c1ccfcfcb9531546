/*
 * Gives the four buttons that change the list of contours their icons, and switches the panel
 * between drawing a base and deleting one.
 */
#include "VexelCAD/tools/gingiva/xGingivaBaseParams.h"

xGingivaBaseParams::xGingivaBaseParams() {
    // The first pair spells out the type of the list; the bare braces after it couldn't be deduced
    // alone.
    for (const auto& [button, icon] : {std::pair(&AddContour, "ik_add"),
                                       {&RemoveLastContour, "ik_removeLast"},
                                       {&RemoveSelectedContour, "ik_removeSelected"},
                                       {&RemoveAllContours, "ik_removeAll"}}) {
        button->IconPath = icon;
        button->IconOnly = true;
    }
}

// Covers each declared parameter, so a finished base leaves just its delete button. A new
// parameter needs a line here, or it stays visible beside that button.
void xGingivaBaseParams::SetMade(bool made) {
    SetActiveContourVisible(!made);
    SetAddContourVisible(!made);
    SetRemoveLastContourVisible(!made);
    SetRemoveSelectedContourVisible(!made);
    SetRemoveAllContoursVisible(!made);
    SetClearContourVisible(!made);
    SetTeethProjectionsVisible(!made);
    SetCurveSmoothnessVisible(!made);
    SetCurveHeightVisible(!made);
    SetOffsetVisible(!made);
    SetThicknessVisible(!made);
    SetGingivaExtensionVisible(!made);
    SetGingivaThicknessVisible(!made);
    SetGingivaSmoothnessVisible(!made);
    SetGenerateBaseVisible(!made);
    SetDeleteBaseVisible(made);
}
