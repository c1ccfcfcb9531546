"""A surface scan comes into the plan from the scanner's own frame, onto the teeth in the CT. It lies there again when the
project is opened."""
import json
import math
import struct
from pathlib import Path

import driving
from driving import *
from driving.studies import *

CT = (-59.75, -17.75, -57.75), (59.75, 101.75, 61.75)  # its first and last voxel
program = driving.program
home = Path.home()


def corners(path):
    """Of all triangles of a binary STL file, in their order."""
    numbers = [one[3:12] for one in struct.iter_unpack("<12fH", path.read_bytes()[84:])]
    return [triangle[i : i + 3] for triangle in numbers for i in (0, 3, 6)]


def moved(point):
    """A turn of 25 degrees about a slanted axis, and a shift."""
    u, (x, y, z) = (0.6, 0, 0.8), point
    c, s = math.cos(math.radians(25)), math.sin(math.radians(25))
    along = (u[0] * x + u[1] * y + u[2] * z) * (1 - c)
    side = (u[1] * z - u[2] * y, u[2] * x - u[0] * z, u[0] * y - u[1] * x)
    return [p * c + q * s + a * along + shift for p, q, a, shift in zip(point, side, u, (35, -20, 60))]


def scanner_file(truth, path):
    """The same triangles where the scanner has them."""
    places = [moved(point) for point in truth]
    triangles = (sum(places[i : i + 3], [0, 0, 0]) for i in range(0, len(places), 3))
    body = b"".join(struct.pack("<12fH", *triangle, 0) for triangle in triangles)
    path.write_bytes(bytes(80) + struct.pack("<I", len(places) // 3) + body)


def press_seen_from_front(view, place, low, high):
    """Clicks a place in a 3-D view that was opened around the box between two corners."""
    width, height = (find(kind="xViewWidget3D", nth=view)["rect"][side] for side in ("w", "h"))
    pixels = height / (0.78 * math.dist(low, high))
    x, y = (((a + b) / 2 - p) * pixels for p, a, b in zip(place[::2], low[::2], high[::2]))
    press(kind="xViewWidget3D", nth=view, at=(0.5 - x / width, 0.5 + y / height))


def mark(fdi, off):
    """The front of a tooth on the scan, and nearly the same place on the CT."""
    tooth = next(one for one in head["teeth"] if one["fdi"] == fdi)
    front = [(a + b) / 2 + 3 * out for a, b, out in zip(tooth["cervix"], tooth["tip"], tooth["outward"])]
    place = min(truth, key=lambda point: math.dist(point, front))
    press_seen_from_front(0, [place[0] + off[0], 0, place[2] + off[1]], *CT)
    scan = [moved(point) for point in truth[::7]]
    low, high = ([limit(axis) for axis in zip(*scan)] for limit in (min, max))
    press_seen_from_front(1, moved(place), low, high)


def distance_to(truth, name):
    """How far the plan's scan lies from the truth, at most."""
    folder = Path(program.pictures, name).absolute()
    assert program.ask("save_data", str(folder)) == "OK"
    (file,) = folder.glob("*.stl")
    placed = corners(file)
    assert len(placed) == len(truth)
    return max(math.dist(a, b) for a, b in zip(placed, truth))


phantom("scan", home / "truth.stl", "--triangles", "60000")
truth = corners(home / "truth.stl")
head = json.loads(phantom("truth"))
scanner_file(truth, home / "lower.stl")

open_study(size="240", spacing="0.5")

press(label="Import Data")
picture("scan-1-page")
press("importObjectBtn")
picture("scan-2-question")
choose("modelOpticalScanCmb", "Anatomy", window="objectImportWidget")
file_dialog(home / "lower.stl")
press("okButton", window="objectImportWidget")
wait_for("btnFitPoints", patience=LOAD, enabled=False)
menu("Front", kind="TCubeIndicator", nth=1)  # places are easy to compute there
for fdi, off in ((43, (0.6, -0.5)), (41, (-0.4, 0.6)), (32, (0.3, 0.7)), (33, (-0.6, -0.3))):
    mark(fdi, off)
picture("scan-3-marked")
press("btnFitPoints")
picture("scan-4-points")
press("btnBestFit")
picture("scan-5-matched")
assert text("lblPrecision").startswith("Delta: 0.0"), text("lblPrecision")
press(label="Apply")
wait_for("importObjectBtn")
picture("scan-6-imported")
matched = distance_to(truth, "matched")
assert matched < 0.2, f"the scan lies up to {matched:.3f} mm from the teeth"

save_project("With a scan")
leave()
open_project()
press(label="Objects")
picture("scan-7-again")
again = distance_to(truth, "scan-opened")
assert abs(again - matched) < 0.001, f"{matched:.4f} mm became {again:.4f} mm"
leave()
