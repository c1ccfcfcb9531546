"""Measures of the files that the roads write."""
import math
import struct
from collections import defaultdict

__all__ = ["add", "bodies", "check_bore", "check_lifts_off", "check_solid", "cross", "dot", "hit", "largest_face"]
__all__ += ["check_shoulder", "middle_of_hole", "places", "sub", "triangles", "ways", "write_block"]


def triangles(file):
    return [[one[3:6], one[6:9], one[9:12]] for one in struct.iter_unpack("<12fH", file.read_bytes()[84:])]


def write_block(file, low, high):
    """A box to begin with, whose size is known."""
    corners = [(x, y, z) for z in (low[2], high[2]) for y in (low[1], high[1]) for x in (low[0], high[0])]
    sides = "023 031 457 476 015 054 267 273 046 062 137 175".split()
    faces = [struct.pack("<12fH", 0, 0, 0, *(value for i in side for value in corners[int(i)]), 0) for side in sides]
    file.write_bytes(bytes(80) + struct.pack("<I", 12) + b"".join(faces))
    return file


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


def check_bore(guide, part):
    """The guide holds a sleeve or pin of the plan where it belongs. That is a turned part, and its rim is at one end: what
    lies far from its middle leads along the axis."""
    points = [point for triangle in part for point in triangle]
    inside = _middle(points)
    axis = _middle([[value * math.dist(point, inside) for value in sub(point, inside)] for point in points])
    axis = [value / math.hypot(*axis) for value in axis]
    near = (one for one in guide if math.dist(one[0], inside) < 25)
    wall = [one for one in near if all(math.hypot(*cross(sub(point, inside), axis)) < 4 for point in one)]
    for height in (-2, 0, 1):
        place = add(inside, axis, height)
        off = math.dist(middle_of_hole(wall, place, axis), place)
        assert off < 0.02, f"the bore is {off:.3f} mm off"


def _middle(points):
    return [sum(values) / len(points) for values in zip(*points)]


def bodies(surface):
    """What isn't joined in it, each on its own."""
    around, seen = defaultdict(list), set()
    for triangle in surface:
        for point in triangle:
            around[point].append(triangle)
    for first in around:
        body, waiting = {}, [first]
        while waiting:
            point = waiting.pop()
            if point not in seen:
                seen.add(point)
                for triangle in around[point]:
                    body[id(triangle)] = triangle
                    waiting += triangle
        if body:
            yield [*body.values()]


def largest_face(body):
    """The way that its largest flat face looks."""
    areas, ways = defaultdict(float), {}
    for a, b, c in body:
        normal = cross(sub(b, a), sub(c, a))
        if size := math.hypot(*normal):
            way = tuple(round(value / size, 2) for value in normal)
            areas[way] += size
            if size > ways.get(way, [0])[0]:
                ways[way] = size, [value / size for value in normal]
    return ways[max(areas, key=areas.get)][1]


class _Columns:
    """Where lines along a way pass through a surface."""

    def __init__(self, surface, up):
        x = cross(up, (0, 1, 0))
        self.axes = [[value / math.hypot(*x) for value in x], cross(up, x), up]
        self.cells = defaultdict(list)
        self.surface = [[self._seen(point) for point in triangle] for triangle in surface]
        for triangle in self.surface:
            i, j = ([math.floor(point[axis]) for point in triangle] for axis in (0, 1))
            for cell in ((x, y) for x in range(min(i), max(i) + 1) for y in range(min(j), max(j) + 1)):
                self.cells[cell].append(triangle)

    def _seen(self, point):
        return tuple(dot(point, axis) for axis in self.axes)

    def heights(self, x, y):
        return [t for t in (hit((x, y, 0), (0, 0, 1), one) for one in self.cells[math.floor(x), math.floor(y)]) if t]


def check_lifts_off(pieces, under, up, beside=0.0, count=1000):
    """Wherever one of the pieces is, all of what it stands on lies lower, also when that is moved to the side."""
    under = _Columns(under, up)
    for piece in (_Columns(piece, up) for piece in pieces):
        for triangle in piece.surface[:: max(1, len(piece.surface) // count)]:
            x, y, _ = _middle(triangle)
            lowest = min(piece.heights(x, y), default=math.inf)
            for i, j in ((0, 0), (beside, 0), (-beside, 0), (0, beside), (0, -beside)):
                deep = max(under.heights(x + i, y + j), default=-math.inf) - lowest
                assert deep < 0.001, f"it is caught {deep:.3f} mm deep at {x:.1f}, {y:.1f}"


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


def check_shoulder(body, implant):
    """It stands on the base of that implant all around."""
    axis, side = implant["axis"], implant["flat"]
    middle = add(implant["platform"], axis, 0.8)
    near = [p for triangle in body for p in triangle if math.dist(p, middle) < 4]
    for turn in range(0, 360, 20):
        a = math.radians(turn)
        edge = add(add(middle, side, 2.25 * math.cos(a)), cross(axis, side), 2.25 * math.sin(a))
        gap = min(math.dist(edge, p) for p in near)
        assert gap < 0.2, f"it stays {gap:.2f} mm away from the base of {implant['fdi']}"
