"""A bridge over two prepared teeth and the gap between them, from the clicks on the margins to the file that is milled.
Half of it is done in another session. What was written is measured here."""
import json
import math
from pathlib import Path
from xml.etree import ElementTree

from driving import *
from driving.crowns import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()
OFFSET = 0.2  # from the gum to the pontic


def unit(a):
    size = math.sqrt(dot(a, a))
    return [value / size for value in a]


def section(body, point, normal):
    """The area that a plane cuts out of a closed body."""
    area = 0
    for triangle in body:
        places = [sub(corner, point) for corner in triangle]
        heights = [dot(place, normal) for place in places]
        if min(heights) >= 0 or max(heights) < 0:
            continue
        ends = {}
        for i, k in ((0, 1), (1, 2), (2, 0)):
            if (heights[i] < 0) != (heights[k] < 0):
                part = heights[i] / (heights[i] - heights[k])
                ends[heights[i] < 0] = [a + (b - a) * part for a, b in zip(places[i], places[k])]
        area += dot(normal, cross(ends[False], ends[True])) / 2
    return abs(area)


def thinnest(body, start, end):
    """Between two teeth. Planes are moved and tilted as long as that makes their section smaller."""
    way = unit(sub(end, start))
    across = unit(cross(way, (0, 0, 1)))
    up = cross(across, way)
    middle = [(a + b) / 2 for a, b in zip(start, end)]
    near = [triangle for triangle in body if abs(dot(sub(triangle[0], middle), way)) < 6]

    def area(plane):
        shift, a, b = plane
        normal = unit([w + a * x + b * y for w, x, y in zip(way, across, up)])
        return section(near, [m + shift * w for m, w in zip(middle, way)], normal)

    best = min(((area((shift / 4, 0, 0)), (shift / 4, 0, 0)) for shift in range(-8, 9)))
    step = 0.2
    while step > 0.01:
        around = [[*best[1]] for _ in range(6)]
        for i, plane in enumerate(around):
            plane[i // 2] += step if i % 2 else -step
        found = min((area(plane), tuple(plane)) for plane in around)
        if found[0] < best[0]:
            best = found
        else:
            step /= 2
    return best[0]


def walls(scan, margin, way):
    """Of a stump, without the last half millimetre before its margin."""
    middle = [sum(values) / len(margin) for values in zip(*margin)]

    def flat(place):
        local = sub(place, middle)
        return add(local, way, -dot(local, way))

    rim = [(unit(place), math.hypot(*place)) for place in map(flat, margin)]
    for at, out in places(scan):
        if math.dist(at, middle) < 9 and dot(sub(at, middle), way) > -1 and dot(out, way) < 0.7:
            here = flat(at)
            if math.hypot(*here) < max(rim, key=lambda one: dot(one[0], here))[1] - 0.5:
                yield at, out


begin_crowns(36)
trace_35()
trace_37()
go_on("Inside Parts", way="Regular Bridge")
go_on("Teeth Placement")
go_on("Modelation", way="Regular Bridge")
press("btnCutPontic")
type("", f"{OFFSET:.2f}", kind="QDoubleSpinBox", nth=1)
key("Return")
press(label="Cut")
picture("bridge-1-model")
go_on("Connectors", way="Fully Anatomical Connectors")
picture("bridge-2-connectors")
type("", "1.50", kind="QDoubleSpinBox", nth=0)
key("Return")
press(label="Apply Cross Section")
find("chkConnector35-36", says="35-36: 6.0 mm²")
press(label="Undo")
find("chkConnector35-36", says="35-36: 5.0 mm²")
choose("", "Drop Up", kind="QComboBox")
press(label="Selected Connector")
press(label="Edit Contours")
drag("middleSection", start=(0.5, 0.5), end=(0.5, 0.53))
press("btnUndo", window="CrownBridgeConnectorsEditWidget")  # makes the panel below it anew
drag("middleSection", start=(0.5, 0.5), end=(0.5, 0.53))
picture("bridge-3-contours")
press("btnClose")
press(label="Undo")
press(label="Undo")
go_on_later("Bridge", "Connectors")
find("chkConnector35-36", says="35-36: 5.0 mm²")
type("", "1.00", kind="QDoubleSpinBox", nth=0)
key("Return")
press(label="Apply Cross Section")
go_on("Free Form Modeling")
find("lblReview", says="Review", patience=LOAD)
row("lstReview", "Tooth 36: connector to 35 of 4.0 mm², needs 5.0 mm²")
press(label="All-Teeth Actions")
press("btnReviewAction", label="Connectors")  # leads to where that can be mended
at_step("Connectors")
type("", "1.27", kind="QDoubleSpinBox", nth=0)
key("Return")
press(label="Apply Cross Section")
find("chkConnector35-36", says="35-36: 5.1 mm²")
go_on("Free Form Modeling")
find("lblReview", says="Review", patience=LOAD)
held = [fault for fault in find("lstReview")["items"] if "holds the bridge back" in fault]
assert not held, held
press("btnThickness")
press("btnSectionalView")
picture("bridge-4-finished")
press("btnSectionalView")
write_files("bridge.stl", 2, "btnExportMetadata")

bridge = triangles(home / "bridge_35-37.stl")
check_solid(bridge, 300, 2000)
told = ElementTree.parse(home / "bridge_35-37.xml").getroot()
centres = {
    int(tooth.findtext("Number")): [float(tooth.findtext(f"Center/{axis}")) for axis in "xyz"]
    for tooth in told.iter("Tooth")
}
for pair in ((35, 36), (36, 37)):
    area = thinnest(bridge, *(centres[tooth] for tooth in pair))
    assert area > 4.9, f"the connector {pair} has {area:.2f} mm2"
scan = triangles(home / "lower.stl")
stumps = {int(tooth.findtext("Number")): tooth for tooth in told.iter("Tooth") if tooth.find("Margin")}
assert set(stumps) == {35, 37}
directions = [[float(tooth.findtext(f"Axis/{axis}")) for axis in "xyz"] for tooth in stumps.values()]
assert directions[0] == directions[1], f"the crowns come off along {directions}"
for number, tooth in stumps.items():
    margin = [[float(point.findtext(axis)) for axis in "xyz"] for point in tooth.find("Margin")]
    stump = list(walls(scan, margin, directions[0]))
    for lift in (0.1, 0.3, 1):
        room = ways([(add(at, directions[0], -lift), out) for at, out in stump], bridge)
        room = [way for way in room if abs(way) < 0.5]  # others lead to the wall across
        told = f"{number}: {min(room):.3f} mm from the bridge when that is lifted by {lift}, at {len(room)} places"
        assert len(room) > 200 and min(room) > -0.02, told
gap = next(gap for gap in json.loads(phantom("truth", *PATIENT))["gaps"] if gap["fdi"] == 36)


def height(surface):
    """Of its lowest place over the middle of the gap."""
    return min(way for way in (hit(gap["crest"], gap["axis"], triangle) for triangle in surface) if way and way > 0)


above = height(bridge) - height(scan)
assert abs(above - OFFSET) < 0.1, f"the pontic is {above:.2f} mm above the gum"
