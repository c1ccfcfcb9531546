"""The teeth of two scans are separated and arranged: four come from a library, one in each jaw is dragged, and its
neighbours make room without a gap. The setup becomes a library, from which a tooth is taken in another session."""
import json
import math
import random
from pathlib import Path

from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *
from driving.teeth import *

home = Path.home()


def export(name):
    """All teeth, by the menu of their group. They can be compared with those of another time."""
    press("objectsTreeTitle")
    file_dialog(home / name)
    press("treeListWidget", at=(0.2, 0.653), button="R")
    menu("Export > Export To STL")
    press(label="No")
    press("objectsTreeTitle")
    return {int(file.stem[-2:]): triangles(file) for file in home.glob(f"{name}_*_Tooth ??.stl")}


def gap(a, b):
    """Between the hulls of two bodies, as the best of all planes shows it; below 0 they overlap."""
    a, b = ({tuple(point) for triangle in body for point in triangle} for body in (a, b))
    centres = [[sum(axis) / len(body) for axis in zip(*body)] for body in (a, b)]

    def unit(v):
        size = math.sqrt(dot(v, v))
        return [value / size for value in v]

    way = unit(sub(centres[1], centres[0]))
    near = 4  # mm; nothing else can touch
    far_a, far_b = max(dot(p, way) for p in a), min(dot(p, way) for p in b)
    a = [p for p in a if dot(p, way) > far_a - near]
    b = [p for p in b if dot(p, way) < far_b + near]

    def apart(n):
        return min(dot(p, n) for p in b) - max(dot(p, n) for p in a)

    best, step, chance = apart(way), 0.3, random.Random(1)
    while step > 1e-6:
        n = unit([value + chance.gauss(0, step) for value in way])
        found = apart(n)
        if found > best:
            best, way = found, n
        step *= 0.975
    return best


for jaw in ("lower", "upper"):
    phantom("scan", home / f"{jaw}.stl", "--jaw", jaw, "--triangles", "60000")
teeth = {tooth["fdi"]: tooth for tooth in json.loads(phantom("truth"))["teeth"]}
places = {fdi: middle(tooth) for fdi, tooth in teeth.items()}
places[46] = [(a + b) / 2 for a, b in zip(places[45], places[47])]
open_study(size="100", spacing="1.2")
import_scan(home / "lower.stl")
import_scan(home / "upper.stl", beside=True)
press(label="CAD Project")
begin("Teeth Setup", cmbUpperJaw="Anatomy 2")
at_step("Set Teeth Markers")
go_on("Crown Segmentation", way="Crown Segmentation")
press("btnMaxilla")  # the teeth of each jaw are found when it is looked at first
picture("setup-1-separated")
for step in ("Edit Crown Segmentation", "Edit Segmented Crowns", "Teeth Setup"):
    go_on(step)
for jaw, *replaced in (("btnMandible", 46, 45), ("btnMaxilla", 15, 24)):
    press(jaw)
    choose_tooth(replaced[0])
    press("btnReplace")
    choose_tooth(replaced[1], window="TeethReplaceWidget")
    picture(f"setup-2-library-{replaced[0]}")
    press("okButton", window="TeethReplaceWidget")
    picture(f"setup-3-replaced-{replaced[0]}")

DRAGGED = {45: ("btnMandible", 44, 46), 15: ("btnMaxilla", 14, 16)}
for fdi, (jaw, *neighbours) in DRAGGED.items():
    press(jaw)
    choose_tooth(fdi)
    press("btnChainMode")
    along = sub(*(places[other] for other in neighbours))
    x, y = (value / math.hypot(*along[:2]) for value in along[:2])
    hand = [a + 1.7 * b for a, b in zip(places[fdi], (x - y, y + x))]  # between the handles
    drag(kind="x3DViewWidget", start=on_view(hand, fdi < 30), end=on_view((hand[0] - 1.5, hand[1]), fdi < 30))
    picture(f"setup-4-dragged-{fdi}")
bodies = export("first")
for fdi, (jaw, *neighbours) in DRAGGED.items():
    for other in neighbours:
        between = gap(bodies[fdi], bodies[other])
        assert abs(between) < 0.001, f"{between:.4f} mm between {fdi} and {other}"
press("btnExportTeethLibrary")
picture("setup-5-name")
key("Return")
wait_for(label="The teeth library Teeth Setup was saved.", patience=LOAD)
go_on_later("Setup", "Teeth Setup")
picture("setup-6-again")
assert export("again") == bodies, "the teeth aren't where they were"
choose_tooth(37)
press("btnReplace")
choose("cmbTeethLibrary", "Teeth Setup", window="TeethReplaceWidget")
picture("setup-7-own-library")
press("okButton", window="TeethReplaceWidget")
find("btnReplace", patience=LOAD)
picture("setup-8-replaced")
now = export("own")
assert now[37] != bodies[37] and now[35] == bodies[35], "the tooth doesn't come from the new library"
press(label="Undo")
find("btnReplace", patience=LOAD)
assert export("undone") == bodies, "the tooth's new shape wasn't undone"
