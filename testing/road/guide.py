"""A guide for two implants, with a sleeve that shapes its support, a name and a sleeve index, is exported. Each of its
bores lies where the plan has the sleeve."""
import math
from pathlib import Path

from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()


phantom("scan", home / "lower.stl", "--triangles", "100000")
open_study(size="230x200x190", spacing="0.5")
draw_lower_arch()
import_scan(home / "lower.stl")
press(label="Implants")
for place, sleeve in (((0.772, 0.417), "S5 Slim"), ((0.228, 0.417), "S4")):
    press("implantWizardTeethView", at=place)
    row("listwidget_sleeve", sleeve, window="ImplantLibrary")
    press("btnApply", window="ImplantLibrary")
    gone("ImplantLibrary")

make_guide()
picture("guide-1-created")
choose("IndexedSleeve", "46")
press(label="Add Sleeve Index")
type("text", "ANNA")
press(label="Add Text")
drag(kind="x3DViewWidget", start=(0.31, 0.68), end=(0.42, 0.70))
find(label="Texts", patience=LOAD)
picture("guide-2-named")
press("nextButton")
find("btnExportGuide", patience=LOAD)
write_files("out.stl", 1, "btnExportGuide")
write_files("all.stl", 16, "btnExportManufacturingTools")
guide = triangles(home / "out_36-46 (Surgical Guide).stl")
check_solid(guide, least=2000, most=12000)
sleeves = [*bodies(triangles(home / "all_Sleeves.stl"))]
assert len(sleeves) == 2
for sleeve in sleeves:
    check_bore(guide, sleeve)

# The images are turned: the guide is gone on with where it fits, and stays as it is.
press(label="Images")
press("btnRotateAxial90Plus")
press("okButton", window="showWarningDialog")
press(label="Surgical Guide")
press(label="Edit existing Guide", patience=LOAD)
find(label="Delete Guide", patience=LOAD)
picture("guide-3-turned")
press("nextButton")
find("btnExportGuide", patience=LOAD)
write_files("turned.stl", 1, "btnExportGuide")
turned = triangles(home / "turned_36-46 (Surgical Guide).stl")
assert all(math.dist(p, q) < 0.01 for one, other in zip(guide, turned) for p, q in zip(one, other))
