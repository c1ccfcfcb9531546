"""The teeth of a scan are separated by a click on each, a border is corrected, and the crowns are taken out as closed
bodies with their names. Half of it is done in another session."""
import json
import math
from pathlib import Path

from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *
from driving.teeth import *

home = Path.home()


def check_crown(file, tooth):
    """Closed, as large as a crown, and in the place of that tooth."""
    crown = triangles(file)
    check_solid(crown, 40, 900)
    corners = [point for triangle in crown for point in triangle]
    centre = [sum(axis) / len(corners) for axis in zip(*corners)]
    truth = [(a + b) / 2 for a, b in zip(tooth["cervix"], middle(tooth))]
    assert math.dist(centre, truth) < 2.5, f"{file.name} lies {math.dist(centre, truth):.1f} mm from its tooth"


phantom("scan", home / "lower.stl", "--triangles", "150000")
teeth = {tooth["fdi"]: tooth for tooth in json.loads(phantom("truth"))["teeth"] if tooth["fdi"] > 30}
open_study()
import_scan(home / "lower.stl")

press(label="CAD Project")
begin("Crowns From STL")
at_step("Crown Segmentation")
press("nextButton")
assert "at least one crown" in text("errorLbl", window="showWarningDialog")
press("okButton", window="showWarningDialog")
places = {fdi: middle(tooth) for fdi, tooth in teeth.items()}
separate(places, 47, 45, 44, 43, 42, 41, 31, 32, 33, 34, 35, 37)
press(label="Extract Gingiva Segmentation")
press(label="Keep Segmented Crowns")
picture("segment-1-marked")
press(label="Undo")
press(label="Redo")
go_on("Edit Crown Segmentation")
menu("Front", kind="TCubeIndicator", nth=1)
picture("segment-2-found")
drag(kind="x3DViewWidget", start=(0.45, 0.486), end=(0.438, 0.43))  # along 41, whose border is moved
find(label="Reset Manual Modifications")
press(label="Undo")
find(label="Redo")
assert not exists(label="Reset Manual Modifications")["enabled"], "the border isn't as it was"
press(label="Redo")
find(label="Reset Manual Modifications")
picture("segment-3-corrected")
go_on_later("Teeth", "Edit Crown Segmentation")
picture("segment-4-again")
go_on("Edit Gingiva Segmentation")
go_on("Edit Segmented Crowns")
picture("segment-5-crowns")
write_files("tooth.stl", 13, "btnExportCrowns")
for fdi, tooth in teeth.items():
    check_crown(home / f"tooth_{fdi}.stl", tooth)
