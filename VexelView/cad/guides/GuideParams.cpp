/*
 * Sets up the parameters of the guide panels and keeps many of them between sessions. Each
 * constructor reads the stored values, falling back to the defaults, and then attaches callbacks
 * that write later changes back. The buttons for default settings go through the same setters, so
 * that the controls follow.
 */
#include "VexelView/cad/guides/GuideParams.h"

#include "foundation/settings/xIni.h"

namespace {

/// Values that stay between guides. `set` lets the panel follow.
template <class Set>
void Keep(params::Number<float>& number, const char* group, const char* key, Set set) {
    set(static_cast<float>(ReadFloatSetting(group, key, number.Default)));
    // Attached only after the stored value is set, so loading doesn't write it back. The callback
    // holds the bare pointers to group and key, which therefore have to be string literals. It
    // also takes the place of any earlier callback.
    number.ChangedCallback = [group, key](float now, float) { WriteFloatSetting(group, key, now); };
}

/// The same for a choice.
template <class Set>
void Keep(params::Switch& choice, const char* key, Set set) {
    set(ReadIntegerSetting("Guides", key, choice.Default) != 0);
    // A switch is stored as 1 or 0, and any other number than 0 is read as on.
    choice.ChangedCallback = [key](bool now, bool) { WriteIntegerSetting("Guides", key, now); };
}

}  // namespace

// Builds the setter's name from the field's: KEEP(BottomSideAngle, ...) calls
// SetBottomSideAngleEmit. It uses this, so it works only inside the class that has the field.
#define KEEP(E, group, key) Keep(E, group, key, [this](float value) { Set##E##Emit(value, false); })
#define RESTORE(E) Set##E##Emit(E.Default, true)

TGuideUndercutWidgetParams::TGuideUndercutWidgetParams() {
    // The keys differ from the names of the fields. Changing a key would lose the value that users
    // have stored under it.
    KEEP(BottomSideOffset, "Undercut", "Blockout_Offset");
    KEEP(BottomSideAngle, "Undercut", "Blockout_Angle");
    KEEP(BottomSideUppercuts, "Undercut", "Retention");
    KEEP(BiteSplintBottomSmoothing, "Undercut", "Smooth_Diameter");
    KEEP(BiteSplintSurfaceSmoothing, "Undercut", "Repair_Mesh_Filter");
    // These five belong under the collapsible milling section. They aren't read from the settings
    // and start with their defaults.
    for (params::Element* const element :
         std::initializer_list<params::Element*>{&AnticipateMilling, &FlatTool, &Diameter, &FlatPercentage, &Smooth})
        element->Group = MillingCollapsible.ChildrenGroup;
    ActiveTool.EnabledFor = {TTool{21}};
    Difference.Text = QObject::tr("Green: as the scan. Red: filled by 1 mm and more.");
    // The legend has its text from the start but stays hidden until there is a difference to
    // explain.
    Difference.Visible = false;
    RestoreDefaultSettings.InvokeCallback = [this] {
        RESTORE(BottomSideOffset);
        RESTORE(BottomSideAngle);
        RESTORE(BottomSideUppercuts);
        RESTORE(BiteSplintBottomSmoothing);
        RESTORE(BiteSplintSurfaceSmoothing);
        RESTORE(AnticipateMilling);
        RESTORE(FlatTool);
        RESTORE(Diameter);
        RESTORE(FlatPercentage);
        RESTORE(Smooth);
    };
}

TGuideWidgetParams::TGuideWidgetParams() {
    // BodyPanel wraps the callback set here to pass the size on to the tool. "Guide" and "Guides"
    // are two separate groups, and a key looked up in the wrong one would give the default.
    KEEP(ToolSizeSlider, "Guide", "Brush_Tool_Size");
    KEEP(BiteSplintOffset, "Guide", "Main_Offset");
    KEEP(BiteSplintOcclThick, "Guide", "Occlusion_Thickness");
    KEEP(BiteSplintPeriThick, "Guide", "Perimeter_Thickness");
    KEEP(ImplantSupportDiameter, "Guides", "IMPLANT_SLEEVE_SUPPORT_DIAMETER");
    KEEP(ImplantCustomSupportOffset, "Guides", "CustomSupportOffset");
    KEEP(ImplantSupportAngle, "Guides", "IMPLANT_SLEEVE_SUPPORT_ANGLE");
    KEEP(PinSupportDiameter, "Guides", "PIN_SLEEVE_SUPPORT_DIAMETER");
    KEEP(PinSupportAngle, "Guides", "PIN_SLEEVE_SUPPORT_ANGLE");
    KEEP(ExtrusionAngle, "Guides", "SUPPORT_EXTRUSION_ANGLE");
    KEEP(SleeveTolerance, "Guides", "Tolerance");
    KEEP(BorderSmoothness, "Guides", "BORDER_SMOOTHNESS");
    // Switches need their own setter written out, because KEEP passes a float and a group.
    Keep(ApplySupportTopProtection, "ApplySupportTopProtection",
         [this](bool on) { SetApplySupportTopProtectionEmit(on, false); });
    Keep(OptimizeGuideForPrinting, "OptimizeGuideForPrinting",
         [this](bool on) { SetOptimizeGuideForPrintingEmit(on, false); });
    RestoreDefaultSettings.InvokeCallback = [this] {
        RESTORE(BiteSplintOffset);
        RESTORE(BiteSplintOcclThick);
        RESTORE(BiteSplintPeriThick);
        RESTORE(ImplantSupportDiameter);
        RESTORE(ImplantSupportAngle);
        RESTORE(PinSupportDiameter);
        RESTORE(PinSupportAngle);
        RESTORE(ExtrusionAngle);
        RESTORE(SleeveTolerance);
        RESTORE(BorderSmoothness);
    };
}

TFreeFormToolsWidgetParams::TFreeFormToolsWidgetParams() {
    AdvancedOptionsLabel.Title = true;
    ActiveTool.EnabledFor = {TTool{16}, TTool{37}, TTool{43}};
    // The one value of these tools that is kept, in a group of its own.
    KEEP(SleeveIndexPositionSlider, "SleeveIndex", "VerticalPosition");
}
