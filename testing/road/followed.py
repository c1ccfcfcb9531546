"""A scan is replaced in the plan between visits of the sandbox, which shows the new one until the technician has edited
it there."""
from pathlib import Path

from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()


def scan(height, **which):
    import_scan(write_block(home / "scan.stl", (-20, 30, 0), (20, 50, height)), **which)
    press(label="CAD Project")


def check_height(wanted):
    at_step("SandBox™")
    seen = home / "seen.stl"
    seen.unlink(missing_ok=True)
    file_dialog(seen)
    press(kind="x3DViewWidget", button="R")
    menu("Export > Export To STL")
    press(label="No", window="showWarningDialog")
    find(label="Import From File")
    height = max(point[2] for one in triangles(seen) for point in one)
    assert abs(height - wanted) < 0.01, f"it is {height} mm high instead of {wanted}"


open_study(size="120", spacing="1")
scan(6)
press(label="SandBox", window="AddNewReconstructionWidget")
check_height(6)
scan(12, instead=True)
check_height(12)

save_project("followed")
restart()
open_project()
scan(20, instead=True)
check_height(20)
press("btnEdit")
at_step("Edit Object")
press(label="Flip Normals")
go_on("SandBox™")
scan(8, instead=True)
check_height(20)

# What was edited comes beside the scan that the plan has now, and only once.
press("nextButton")
wait_for(label="1 object(s) went into the plan.")
press("nextButton")
at_step("SandBox™")
press("btnImportFromPlanner")
press("nextButton")
find(label="Add Reconstruction")
press(label="Import Data")
names = [one["text"] for window in windows() for one in window["widgets"] if one["text"].startswith("Anatomy")]
assert sorted(set(names)) == ["Anatomy", "Anatomy 1"], names
