"""Crowns, a model of their scan, a setup and a provisional on a planned implant lie in the plan. After each change those
are named as outdated that were made of what has changed, and nothing else is."""
from pathlib import Path

from driving import *
from driving.crowns import *
from driving.designs import *
from driving.studies import *

home = Path.home()
MADE = {"Crowns": "Other", "Model Builder": "Generic", "Teeth Setup": "Bar", "Provisional": "Bone Graft"}
chart, right = "implantWizardTeethView", (0.228, 0.417)


def give(name):
    """The scan in the design goes into the plan, as all that is made there can."""
    press(kind="x3DViewWidget", at=(0.1, 0.35), button="R")
    menu("Export To Planner")
    choose("cmbObjectType", MADE[name])
    type("leName", name)
    press("okButton", window="ExportToPlannerWidget")
    gone("ExportToPlannerWidget", patience=LOAD)


def check(change, *outdated):
    press(label="Export")
    find("btnExportManufacturingTools", patience=LOAD)
    bar = exists("warningText")
    lines = [line for line in bar["text"].split("\n") if "outdated" in line] if bar else []
    told = {name for name in MADE if any(name in line for line in lines)}
    assert told == set(outdated), f"{change}: {told} are called outdated"


def answer():
    press("okButton", window="showWarningDialog")
    gone("showWarningDialog", patience=LOAD)


phantom("scan", home / "lower.stl", "--triangles", "60000", *PATIENT)
phantom("waxup", home / "teeth.stl", "--teeth", "46,45,44", "--triangles", "20000", "--open")
open_study(*PATIENT, size="230x200x190", spacing="0.5")
draw_lower_arch()
import_scan(home / "lower.stl")
import_scan(home / "teeth.stl", beside=True)
press(label="Implants")
press(chart, at=right)
press("btnApply", window="ImplantLibrary")
gone("ImplantLibrary")

press(label="CAD Project")
begin("Crowns", 35, 37)
at_step("Margin Lines")
give("Crowns")
for design, step, teeth, scans in (
    ("Model Builder", "Model Edit", [35], {"cmbLowerJaw": "Crowns"}),
    ("Teeth Setup", "Set Teeth Markers", [], {}),
    ("Parametric Provisional Waxup Pre-Surgery", None, [], {"cmbWaxup": "Anatomy 2"}),
):
    press("prevButton")
    press("btnAddReconstruction")
    begin(design, *teeth, **scans)
    at_step(step) if step else find(kind="x3DViewWidget", patience=LOAD)
    give(design if design in MADE else "Provisional")
check("nothing")

press(label="Import Data")
press("btnFilter")
wait_for("ModelEditPanel", patience=LOAD)
press(label="Flip Normals")
press("nextButton")
wait_for("btnFilter", patience=LOAD)
check("the scan was edited", *MADE)
picture("outdated-1-scan")
press(label="Undo")
check("that was undone")

press(label="Implants")
press(chart, at=right)
press("deleteBtn", nth=2)
answer()
check("a sleeve was taken away")
press(label="Implants")
press(chart, at=right)
press("deleteBtn")
answer()
check("the implant was deleted", "Provisional")
press(label="Undo")
check("it is back")

press(label="Images")
press("btnRotateAxial90Plus")
answer()
check("the images were turned")
