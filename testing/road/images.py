"""A study lies wrong in its files: it is turned with the plan on it, tilted, trimmed and cut, and lies as the user left
it when the project is opened again. Then it gets a look of its own."""
import math
import struct
from pathlib import Path

import driving
from driving import *
from driving.designs import write_files
from driving.measures import *
from driving.studies import *

program = driving.program
home = Path.home()


def scan(name):
    """Where the plan's scan stands: a box around it, in millimetres."""
    folder = Path(program.pictures, "images-" + name).absolute()
    assert program.ask("save_data", str(folder)) == "OK"
    (file,) = folder.glob("*.stl")
    corners = [one[3:12] for one in struct.iter_unpack("<12fH", file.read_bytes()[84:])]
    axes = [[value for corner in corners for value in corner[axis::3]] for axis in range(3)]
    return [limit for values in axes for limit in (min(values), max(values))]


def check_file(name):
    """What is exported lies where the scan's file and the CT on the disk have it."""
    press(label="Export")
    write_files(name + ".stl", 1, "btnExportToSTL")
    (file,) = home.glob(name + "_*.stl")
    for (own, _), (written, _) in zip(places(triangles(home / "lower.stl")), places(triangles(file))):
        assert math.dist(own, written) < 0.01


phantom("scan", home / "lower.stl", "--triangles", "60000")
open_study()
import_scan(home / "lower.stl")
before = scan("before")

press(label="Images")
press("btnRotateAxial90Plus")
picture("images-1-turned")
turned = scan("turned")
widths = [[box[i + 1] - box[i] for i in (0, 2, 4)] for box in (before, turned)]
assert all(math.isclose(a, b, abs_tol=0.05) for a, b in zip(widths[0], (widths[1][i] for i in (1, 0, 2)))), widths
press("btnRotateAxial90Minus")
assert all(math.isclose(a, b, abs_tol=0.05) for a, b in zip(before, scan("back")))

press("switchTrim")
drag(kind="xViewWidget3D", start=(0.501, 0.869), end=(0.501, 0.7))
press("btnPermanentlyTrim")
picture("images-2-trimmed")
assert all(math.isclose(a, b, abs_tol=0.05) for a, b in zip(before, scan("trimmed"))), "the patient moved"

press("btnStartSculpting")
for place in ((0.45, 0.3), (0.55, 0.3), (0.55, 0.4), (0.45, 0.4)):
    press(kind="xViewWidget3D", at=place)
press(kind="xViewWidget3D", at=(0.5, 0.35), button="R")
press("btnSculpt")
picture("images-3-cut")
press(label="Undo")

press("btnFilterWizard")
press("sld", at=(0.6, 0.5))
picture("images-3-filter")
press("btnApply", window="TFilterDialogClass")
gone("TFilterDialogClass", patience=LOAD)
press(label="Undo")

press(label="Adjust Orientation Axis")
drag(kind="xViewWidget2D", nth=2, start=(0.855, 0.49), end=(0.84, 0.4))
press("btnAdjustOrientationAxisApply")
picture("images-4-tilted")
tilted = scan("tilted")
assert not math.isclose(tilted[5], before[5], abs_tol=0.5), "the images were tilted without the plan"

check_file("tilted")

press(label="Tools")
press("switchTmj")
picture("images-5-joints")
press("switchTmj")
press("switchAirways")
for y in (0.3, 0.45, 0.6):
    press(kind="xViewWidget2D", nth=1, at=(0.35, y))
press("btnAirwaysFinish")
picture("images-5-airways")

press(label="3D Settings")
press("button_advanced")
press("switchMip")
press("button_addtemplate")
type(None, "Mine", kind="QLineEdit", window="inputTextDialog")
press("okButton", window="inputTextDialog")
picture("images-5-look")

save_project("Turned")
leave()
open_project()
assert all(math.isclose(a, b, abs_tol=0.05) for a, b in zip(tilted, scan("opened")))
check_file("opened")
press(label="3D Settings")
row("listwidget_templates", "Mine")
picture("images-6-again")
