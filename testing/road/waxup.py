"""A bridge that was modelled in wax gets the insides that its stumps need, with channels for its screws and without. A
scan that lacks part of the wax is refused. Half of it is done in another session, and what was written is measured."""
import json
import struct
from pathlib import Path

import driving
from driving import *
from driving.crowns import *
from driving.crowns import PLACES
from driving.studies import *

program = driving.program
home = Path.home()
GAP = 0.05


def begin(design, wax, *teeth, pontic=None):
    row("lstDesigns", design, window="AddNewReconstructionWidget")
    press("btnCrown", window="AddNewReconstructionWidget")
    for tooth in teeth:
        press("gwMandible", window="AddNewReconstructionWidget", at=PLACES[tooth])
    if pontic:
        press("btnPontic", window="AddNewReconstructionWidget")
        press("gwMandible", window="AddNewReconstructionWidget", at=PLACES[pontic])
    choose("cmbWaxup", wax, window="AddNewReconstructionWidget")
    picture(f"waxup-choice-{wax}")
    press("okButton", window="AddNewReconstructionWidget")
    find("lblTitle", says="Margin Lines", patience=LOAD)


def switch_channels():
    """Both on or off."""
    for tooth in (35, 37):
        press("gwMandible", at=PLACES[tooth])
        press(label="Enable")


def finish(name):
    press("nextButton")
    menu("Fully Anatomical")
    find("lblTitle", says="Free Form Modeling", patience=LOAD)
    picture(f"waxup-4-{name}")
    file_dialog(home / f"{name}.stl")
    press(label="Export STL")
    wait_for(label=f"1 files written to {home}", patience=LOAD)


def write(file, body):
    data = b"".join(struct.pack("<12fH", 0, 0, 0, *a, *b, *c, 0) for a, b, c in body)
    file.write_bytes(bytes(80) + struct.pack("<I", len(body)) + data)


left = float(phantom("waxup", home / "wax.stl", "--teeth", "35,36,37", "--gap", str(GAP), *PATIENT))
phantom("scan", home / "lower.stl", "--triangles", "150000", *PATIENT)
whole = triangles(home / "wax.stl")
top = max(point[2] for one in whole for point in one)
write(home / "part.stl", [one for one in whole if one[0][2] < top - 3])
open_study(*PATIENT)
import_scan(home / "lower.stl")
for scan in ("wax", "part"):
    press(label="Import Data")
    press("importObjectBtn")
    press("keepOriginalBtn", window="objectImportWidget")
    file_dialog(home / f"{scan}.stl")
    press("okButton", window="objectImportWidget")
    press(label="No", window="showWarningDialog", patience=LOAD)
    wait_for("btnFilter", patience=LOAD)
press(label="CAD Project")
begin("Stumps Waxup", "Anatomy 3", 35)
trace_35()
press("nextButton")
find("lblTitle", says="Inside Parts", patience=LOAD)
press("nextButton")
told = text("errorLbl", window="showWarningDialog", patience=LOAD)
assert "35" in told and "hole" in told, f"refused because: {told}"
press("okButton", window="showWarningDialog")
press("prevButton")
find("lblTitle", says="Margin Lines", patience=LOAD)
press(label="Reconstruction Setup")
press(label="Add Reconstruction")

begin("Scanned TiBase Waxup", "Anatomy 2", 35, 37, pontic=36)
trace_35()
trace_37()
press("nextButton")
find("lblTitle", says="Inside Parts", patience=LOAD)
type("", f"{GAP:.3f}", kind="QDoubleSpinBox", nth=0)
key("Return")
press(label="All Bottoms")
press("nextButton")
find("lblTitle", says="Modelation", patience=LOAD)
picture("waxup-2-model")
press("nextButton")
find("lblTitle", says="Screw Access", patience=LOAD)
picture("waxup-3-screws")
press(label="Enable")
press(label="Undo")
save_project("Waxup")
program = restart()
open_project()
press(label="CAD Project")
find("lblTitle", says="Screw Access", patience=LOAD)
switch_channels()
finish("whole")
press("prevButton")
find("lblTitle", says="Screw Access", patience=LOAD)
switch_channels()
finish("screwed")
program.end()

whole, screwed = (triangles(home / f"{name}_35-37.stl") for name in ("whole", "screwed"))
made = check_solid(whole, 300, 2000)
assert abs(made / left - 1) < 0.01, f"{made:.1f} mm3 are left of the wax, not {left:.1f}"
check_solid(screwed, 300, 2000)
for tooth in json.loads(phantom("truth", *PATIENT))["teeth"]:
    if tooth["fdi"] in (35, 37):
        for body, closed in ((whole, True), (screwed, False)):
            ways = (hit(tooth["cervix"], tooth["axis"], one) for one in body)
            assert any(way and way > 0 for way in ways) == closed, f"the channel of {tooth['fdi']}: {not closed}"
