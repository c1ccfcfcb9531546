"""What the roads to crowns and bridges share: their first steps on the stumps 35 and 37 of the sample patient, and
measures of the files that come out."""
import math
import struct
from collections import defaultdict
from pathlib import Path

from driving import find, press
from driving.designs import TEETH, at_step, begin
from driving.studies import import_scan, open_study, phantom

__all__ = ["PATIENT", "add", "begin_crowns", "check_solid", "click", "cross", "dot", "hit", "middle_of_hole", "sub"]
__all__ += ["trace_35", "trace_37", "triangles", "places", "ways"]

PATIENT = ["--stumps", "35,37"]


def begin_crowns(*pontics):
    """Up to the margin lines."""
    scan = Path.home() / "lower.stl"
    phantom("scan", scan, "--triangles", "150000", *PATIENT)
    open_study(*PATIENT)
    import_scan(scan)
    press(label="CAD Project")
    begin("Crowns", 35, 37, pontics=pontics)
    at_step("Margin Lines")


def trace_35():
    click((850, 443), (880, 414), (909, 440), (880, 470))


def trace_37():
    press("gwMandible", at=TEETH[37])
    click((884, 285), (920, 250), (960, 285), (920, 325))


def triangles(file):
    return [[one[3:6], one[6:9], one[9:12]] for one in struct.iter_unpack("<12fH", file.read_bytes()[84:])]


def click(*places):
    """In the space view, in pixels of the screen."""
    view = find(kind="x3DViewWidget")["rect"]
    for x, y in places:
        press(kind="x3DViewWidget", at=((x - view["x"]) / view["w"], (y - view["y"]) / view["h"]))


def sub(a, b):
    return a[0] - b[0], a[1] - b[1], a[2] - b[2]


def dot(a, b):
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]


def cross(a, b):
    return a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]


def hit(start, way, triangle):
    """How far along the way a line meets the triangle, or None."""
    a, b, c = triangle
    ab, ac = sub(b, a), sub(c, a)
    across = cross(way, ac)
    volume = dot(ab, across)
    if abs(volume) < 1e-12:
        return None
    to = sub(start, a)
    u, turned = dot(to, across) / volume, cross(to, ab)
    v = dot(way, turned) / volume
    return dot(ac, turned) / volume if u >= 0 and v >= 0 and u + v <= 1 else None


def add(a, b, part):
    return [x + y * part for x, y in zip(a, b)]


def middle_of_hole(body, start, axis):
    """Of the one that the axis passes through, at the height of `start`."""
    size = math.sqrt(axis[1] ** 2 + axis[2] ** 2)
    side = (0, axis[2] / size, -axis[1] / size)
    other, ends = cross(axis, side), []
    for step in range(72):
        angle = math.radians(5 * step)
        way = [math.cos(angle) * x + math.sin(angle) * y for x, y in zip(side, other)]
        ends.append(add(start, way, min(t for t in (hit(start, way, one) for one in body) if t and t > 0)))
    return [sum(values) / len(ends) for values in zip(*ends)]


def places(surface):
    """The middles of its triangles, with the ways out."""
    for a, b, c in surface:
        normal = cross(sub(b, a), sub(c, a))
        size = math.sqrt(dot(normal, normal))
        if size > 0:
            yield [sum(axis) / 3 for axis in zip(a, b, c)], [value / size for value in normal]


def ways(near, surface):
    """From some of the places to the surface, along their normals."""
    cells, found = defaultdict(list), []
    for triangle in surface:
        middle = [sum(axis) / 3 for axis in zip(*triangle)]
        cells[tuple(round(value) for value in middle)].append(triangle)
    for middle, normal in near[:: max(1, len(near) // 400)]:
        x, y, z = (round(value) for value in middle)
        around = [t for i in (-1, 0, 1) for j in (-1, 0, 1) for k in (-1, 0, 1) for t in cells[x + i, y + j, z + k]]
        hits = [way for way in (hit(middle, normal, triangle) for triangle in around) if way is not None]
        if hits:
            found.append(min(hits, key=abs))
    return found


def check_solid(crown, least=50, most=800):
    """Closed, in one piece and facing outwards. Returns its volume in mm3."""
    edges, neighbours, volume = defaultdict(int), defaultdict(list), 0
    for a, b, c in crown:
        volume += dot(a, cross(b, c)) / 6
        for edge in ((a, b), (b, c), (c, a)):
            edges[edge] += 1
            neighbours[edge[0]].append(edge[1])
    assert all(edges[b, a] == count for (a, b), count in edges.items()), "the crown isn't closed"
    reached, waiting = set(), [crown[0][0]]
    while waiting:
        point = waiting.pop()
        if point not in reached:
            reached.add(point)
            waiting += neighbours[point]
    assert len(reached) == len(neighbours), "the crown is in several pieces"
    assert least < volume < most, f"{volume} mm3"
    return volume
