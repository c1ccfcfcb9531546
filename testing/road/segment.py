"""The teeth of a scan are separated by a click on each, a border is corrected, and the crowns are taken out as closed
bodies with their names. Half of it is done in another session."""
import json
import math
import struct
from collections import Counter
from pathlib import Path

import driving
from driving import *
from driving.studies import *

program = driving.program
home = Path.home()
CHART = {47: (0.187, 0.243), 45: (0.273, 0.541), 37: (0.787, 0.243)}  # where teeth are on it


def on_view(x, y):
    """Where a place of the jaw is seen from above, as a fraction of the view."""
    view = find(kind="x3DViewWidget")["rect"]
    return (733 + 8.7 * x - view["x"]) / view["w"], (611 - 8.7 * y - view["y"]) / view["h"]


def middle(tooth):
    return [a + b * tooth["crownHeight"] for a, b in zip(tooth["cervix"], tooth["axis"])]


def check_crown(file, tooth):
    """Closed, as large as a crown, and in the place of that tooth."""
    corners = [one[i : i + 3] for one in struct.iter_unpack("<12fH", file.read_bytes()[84:]) for i in (3, 6, 9)]
    edges = Counter()
    volume = 0
    for a, b, c in zip(corners[::3], corners[1::3], corners[2::3]):
        edges.update(((a, b), (b, c), (c, a)))
        volume += (a[0] * (b[1] * c[2] - b[2] * c[1]) + a[1] * (b[2] * c[0] - b[0] * c[2])) / 6
        volume += a[2] * (b[0] * c[1] - b[1] * c[0]) / 6
    assert all(edges[b, a] == count for (a, b), count in edges.items()), f"{file.name} isn't closed"
    assert 60 < volume < 900, f"{file.name}: {volume} mm3"
    centre = [sum(axis) / len(corners) for axis in zip(*corners)]
    truth = [(a + b) / 2 for a, b in zip(tooth["cervix"], middle(tooth))]
    assert math.dist(centre, truth) < 2.5, f"{file.name} lies {math.dist(centre, truth):.1f} mm from its tooth"


phantom("scan", home / "lower.stl", "--triangles", "150000")
teeth = {tooth["fdi"]: tooth for tooth in json.loads(phantom("truth"))["teeth"] if tooth["fdi"] > 30}
open_study()
import_scan(home / "lower.stl")

press(label="CAD Project")
row("lstDesigns", "Crown Segmentation", window="AddNewReconstructionWidget")
press("okButton", window="AddNewReconstructionWidget")
find("lblTitle", says="Crown Segmentation", patience=LOAD)
press("nextButton")
assert "at least one crown" in text("errorLbl", window="showWarningDialog")
press("okButton", window="showWarningDialog")
for fdi in (47, 45, 44, 43, 42, 41, 31, 32, 33, 34, 35, 37):  # after a click the next tooth is chosen
    if fdi in CHART:
        press("gwLowerJaw", at=CHART[fdi])
    press(kind="x3DViewWidget", at=on_view(*middle(teeth[fdi])[:2]))
press(label="Extract Gingiva Segmentation")
picture("segment-1-marked")
press(label="Undo")
press(label="Redo")
press("nextButton")
find("lblTitle", says="Edit Crown Segmentation", patience=LOAD)
menu("Front", kind="TCubeIndicator", nth=1)
picture("segment-2-found")
drag(kind="x3DViewWidget", start=(0.45, 0.486), end=(0.438, 0.43))  # along 41, which took some gingiva along
find(label="Reset Manual Modifications")
press(label="Undo")
find(label="Redo")
assert not exists(label="Reset Manual Modifications")["enabled"], "the border isn't as it was"
press(label="Redo")
find(label="Reset Manual Modifications")
picture("segment-3-corrected")
save_project("Teeth")
program = restart()
open_project()
press(label="CAD Project")
find("lblTitle", says="Edit Crown Segmentation", patience=LOAD)
picture("segment-4-again")
press("nextButton")
find("lblTitle", says="Edit Gingiva Segmentation", patience=LOAD)
press("nextButton")
find("lblTitle", says="Segmented Crowns", patience=LOAD)
picture("segment-5-crowns")
file_dialog(home / "tooth.stl")
press("btnExportCrowns")
wait_for(label=f"13 files written to {home}", patience=LOAD)
program.end()
for fdi, tooth in teeth.items():
    check_crown(home / f"tooth_{fdi}.stl", tooth)
