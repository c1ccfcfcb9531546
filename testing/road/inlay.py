"""A cavity gets an inlay, from the clicks on its margin to the file that is milled. Half of it is done in another
session. The inlay is measured here against the cavity and the tooth as they were made."""
import json
import math
import statistics
from pathlib import Path

from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()
PATIENT = ["--cavities", "37"]

phantom("scan", home / "lower.stl", "--triangles", "150000", *PATIENT)
open_study()
import_scan(home / "lower.stl")
press(label="CAD Project")
begin("Inlay/Onlay/Veneer/Richmond", 37)
at_step("Margin Lines")
click((917, 265), (930, 294), (908, 315), (891, 287))
picture("inlay-1-margin")
go_on("Inside Parts")
press(label="All Bottoms")
press(label="Undo")
press(label="Redo")
picture("inlay-2-inside")
go_on("Teeth Placement")
picture("inlay-3-placement")
go_on_later("Inlay", "Teeth Placement")
go_on("Modelation")
picture("inlay-4-model")
go_on("Free Form Modeling", way="Fully Anatomical")
picture("inlay-5-finished")
write_files("inlay.stl", 2, "btnExportMetadata")

(tooth,) = (one for one in json.loads(phantom("truth", *PATIENT))["teeth"] if one["fdi"] == 37)
(margin,) = (one["line"] for one in json.loads(phantom("truth", *PATIENT))["margins"])
phantom("scan", home / "whole.stl", "--triangles", "150000")
inlay = triangles(home / "inlay_37.stl")
check_solid(inlay, 20, 200)
rim = min(dot(sub(point, tooth["cervix"]), tooth["axis"]) for point in margin)


def to_margin(place):
    return min(math.dist(place, point) for point in margin)


def lifted(way):
    return [[[a + way * b for a, b in zip(corner, tooth["axis"])] for corner in triangle] for triangle in inlay]


def between(place, one, other):
    """Whether it lies over the way from one point of the margin to the other."""
    way = sub(margin[other], margin[one])
    return dot(sub(place, margin[one]), way) > 0 > dot(sub(place, margin[other]), way)


cavity = [
    (at, out)
    for at, out in places(triangles(home / "lower.stl"))
    if 0 < dot(sub(at, tooth["cervix"]), tooth["axis"]) < rim and between(at, 0, 180) and between(at, 90, 270)
]
deep = ways([place for place in cavity if to_margin(place[0]) > 1.6], inlay)
told = f"{min(deep):.3f} to {max(deep):.3f} mm of cement at {len(deep)} places"
assert len(deep) > 100 and min(deep) > 0.02 and abs(statistics.median(deep) - 0.03) < 0.005, told
for way in (0, 0.1, 0.3, 1):
    free = min(ways(cavity, lifted(way)))
    assert free > -0.01, f"lifted by {way} mm it is {-free:.3f} mm within the tooth"
top = [(at, tooth["axis"]) for at, out in places(inlay) if dot(out, tooth["axis"]) > 0.3 and to_margin(at) < 0.1]
steps = ways(top, triangles(home / "whole.stl"))
told = f"steps of {min(steps):.2f} to {max(steps):.2f} mm at the margin"
assert len(steps) > 100 and max(map(abs, steps)) < 0.15, told
