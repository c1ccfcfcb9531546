"""A bridge that was modelled in wax gets the insides that its stumps need, with channels for its screws and without. It
is cut back, and made on abutments. A scan that lacks part of the wax is refused. Half of it is done in another session,
and what was written is measured."""
import json
import struct
from pathlib import Path

from driving import *
from driving.crowns import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()
GAP = 0.05


def switch_channels():
    """Both on or off."""
    for tooth in (35, 37):
        press("gwMandible", at=TEETH[tooth])
        press(label="Enable")


def finish(name):
    go_on("Free Form Modeling", way="Fully Anatomical")
    picture(f"waxup-4-{name}")
    write_files(f"{name}.stl", 1, label="Export STL")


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
    import_scan(home / f"{scan}.stl", beside=True)
press(label="CAD Project")
begin("Stumps Waxup", 35, cmbWaxup="Anatomy 3")
at_step("Margin Lines")
trace_35()
go_on("Inside Parts", way="Regular Waxup")
menu("Regular Waxup", "nextButton")
told = text("errorLbl", window="showWarningDialog", patience=LOAD)
assert "35" in told and "hole" in told, f"refused because: {told}"
press("okButton", window="showWarningDialog")
press("prevButton")
at_step("Margin Lines")
press(label="Reconstruction Setup")
press(label="Add Reconstruction")

begin("Scanned TiBase Waxup", 35, 37, pontics=[36], cmbWaxup="Anatomy 2")
at_step("Margin Lines")
trace_35()
trace_37()
go_on("Inside Parts", way="Regular Bridge")
type("", f"{GAP:.3f}", kind="QDoubleSpinBox", nth=0)
key("Return")
press(label="All Bottoms")
go_on("Modelation", way="Modelation")
picture("waxup-2-model")
go_on("Screw Access")
picture("waxup-3-screws")
press(label="Enable")
press(label="Undo")
go_on_later("Waxup", "Screw Access")
switch_channels()
finish("whole")
press("prevButton")
at_step("Screw Access")
switch_channels()
finish("screwed")
press("prevButton")
at_step("Screw Access")
go_on("Shrink", way="Reduced/Shrink Crowns")
go_on("Free Form Modeling", way="Shrunk Crowns")
picture("waxup-5-cut")
write_files("cut.stl", 1, label="Export STL")
press("prevButton")
at_step("Shrink")
press("prevButton")
at_step("Screw Access")
go_on("Abutments", way="Custom/Robotic Abutments")
go_on("Abutment Notch")
type(None, "0.3", kind="QDoubleSpinBox", nth=2)  # as deep as the sample's stumps leave room for
key("Return")
press(label="Add Notch")
go_on("Free Form Modeling")
picture("waxup-6-abutments")
write_files("base.stl", 2, label="Export STL")
go_on("Inside Parts")

whole, screwed = (triangles(home / f"{name}_35-37.stl") for name in ("whole", "screwed"))
made = check_solid(whole, 300, 2000)
assert abs(made / left - 1) < 0.01, f"{made:.1f} mm3 are left of the wax, not {left:.1f}"
least = check_solid(screwed, 300, 2000)
check_solid(triangles(home / "cut_35-37.stl"), least * 0.3, least * 0.8)
for tooth in (35, 37):
    check_solid(triangles(home / f"base_{tooth}_abutment.stl"), 20, 400)
for tooth in json.loads(phantom("truth", *PATIENT))["teeth"]:
    if tooth["fdi"] in (35, 37):
        for body, closed in ((whole, True), (screwed, False)):
            ways = (hit(tooth["cervix"], tooth["axis"], one) for one in body)
            assert any(way and way > 0 for way in ways) == closed, f"the channel of {tooth['fdi']}: {not closed}"
