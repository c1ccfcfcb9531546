"""A recorded movement brings the lower jaw to the place that a diagnosis keeps, from where the recording leads it on."""
import math
from pathlib import Path

from driving import *
from driving.designs import *
from driving.measures import *
from driving.recorder import *
from driving.studies import *

home = Path.home()
OPENING = 20, (0, -8, -5)
record({"opening": OPENING})


def keep(percent):
    press("btnSimulation")
    press(label="Enable/Disable")
    type("", str(percent), kind="QDoubleSpinBox")
    key("Return")
    picture(f"joint-{percent}")
    press("prevButton")
    press(label="Yes", window="showWarningDialog")
    at_step("Modelation")


open_study(*BITE)
for jaw in ("lower", "upper"):
    import_scan(home / f"{jaw}.stl", beside=jaw == "upper")
press(label="CAD Project")
begin("TMJ Diagnosis", cmbUpperJaw="Anatomy 2")
press("btnDigitalFaceBow")
at_step("Digital Face Bow")
press("btnSelectMarker")
row("lstColumn0", "(S) ModJaw", window="CatalogueWidget")
press("okButton", window="CatalogueWidget")
file_dialog(home / "jaw.json")
press("btnImportMovements")
keep(50)
press("btnDigitalFaceBow")
keep(100)

file_dialog(home / "kept.stl")
press(kind="x3DViewWidget", at=(0.43, 0.87), button="R")
menu("Export > Export To STL")
press(label="No", window="showWarningDialog")
find("btnDigitalFaceBow")
before, now = ([corner for one in triangles(home / name) for corner in one] for name in ("lower.stl", "kept.stl"))
assert len(now) == len(before)
for a, b in list(zip(before, now))[::97]:
    apart = math.dist(moved(a, OPENING, 1), b)
    assert apart < 0.01, f"the jaw is {apart:.2f} mm from where the patient had it"
