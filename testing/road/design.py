"""A scan is cleaned, a surgical guide designed on it and a printable model begun. All is there when another session
opens the project, and the model is finished there."""
from pathlib import Path

from driving import *
from driving.designs import *
from driving.studies import *

scan = Path.home() / "lower.stl"


def open_guide_region():
    press(label="Surgical Guide")
    wait_for(label="Generate Undercut", patience=LOAD)
    press("nextButton")
    wait_for(label="Create Guide", patience=LOAD)


phantom("scan", scan, "--triangles", "60000", "--pieces", "4")
open_study()
import_scan(scan)
press("btnFilter")
wait_for("ModelEditPanel", patience=LOAD)
picture("design-1-edit")
press("RemoveSmallComponentsCollapsible", at=(0.5, 0.1))
press(label="Remove")
picture("design-2-cleaned")
press("nextButton")
wait_for("btnFilter", patience=LOAD)
picture("design-3-applied")

open_guide_region()
for x, y in ((0.23, 0.55), (0.32, 0.54), (0.35, 0.62), (0.27, 0.67)):  # around two teeth
    press(kind="x3DViewWidget", at=(x, y))
press(label="Create Guide")
wait_for(label="Delete Guide", patience=LOAD)
picture("design-4-guide")
press("nextButton")
wait_for("saveProjectButton", patience=LOAD)

press(label="CAD Project")
begin("Model")
at_step("Model Edit")
go_on("Boundary Extrude")
picture("design-5-model")

save_project("Guide")
restart()
open_project()
press(label="Surgical Guide")
press(label="Edit existing Guide", patience=LOAD)
wait_for(label="Create Guide", patience=LOAD)
picture("design-6-again")
find(label="Delete Guide")
press(label="CAD Project")
at_step("Boundary Extrude")
go_on("Add Text")
picture("design-7-model")
