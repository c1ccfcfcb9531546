"""A plan tells what nobody has checked: a nerve that isn't traced, a sleeve that isn't there."""
from driving import *
from driving.studies import *

LOAD = 90  # patience for what positions implants
open_study(size="230x200x190", spacing="0.5")
draw_lower_arch()
press(label="Nerve")
press("btnAddRightNerve")
panorama = dict(kind="xViewWidgetCPR")
press(**panorama, at=(0.29, 0.75))  # there is no canal
assert "cross-section" in text("warningText")
for place in ((0.33, 0.595), (0.303, 0.6), (0.271, 0.605)):
    press(**panorama, at=place)
picture("plan-1-nerve")
press("btnFinishDrawing")

press(label="Implants")
chart, right, left = "implantWizardTeethView", (0.228, 0.417), (0.772, 0.417)
press("btnAutomaticImplantPositioning")
choice = dict(window="SelectImplantPositioningWidget")
assert not find("okButton", **choice, enabled=False)["enabled"], "nobody chose a tooth"
press("teethWidget", at=(0.365, 0.41), **choice)
press("teethWidget", at=(0.635, 0.41), **choice)
picture("plan-2-choice")
press("okButton", **choice)
wait_for("showWarningDialog", enabled=False, patience=LOAD)
picture("plan-3-positioned")
press("okButton", window="showWarningDialog")
gone("showWarningDialog")

press(chart, at=right)
press("deleteBtn", nth=2)
press("okButton", window="showWarningDialog")
gone("showWarningDialog")
picture("plan-4-no-sleeve")
press(chart, at=left)
press("btnApply", window="ImplantLibrary")
gone("ImplantLibrary")
picture("plan-5-unchecked")
assert text("warningText") == "36 - Implant\nNerve not checked\n "
