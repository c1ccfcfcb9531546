"""A laboratory prints both jaws from scans: a stump that comes out, a copy of it on a foot with its name, and holes for
the analogs of two implants, one of which can be pushed out from below. The files are measured here."""
import json
import math
from collections import defaultdict
from pathlib import Path

from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()
patient = ["--stumps", "35", "--implants", "36,46"]
GAP = 0.2


def import_jaw(jaw, triangles):
    scan = home / f"{jaw}.stl"
    phantom("scan", scan, "--jaw", jaw, "--triangles", triangles, *patient)
    import_scan(scan, beside=jaw == "upper")


def near(body, start, axis, radius):
    """The triangles around a line."""
    apart = lambda point: math.hypot(*cross(sub(point, start), axis))
    return [one for one in body if min(map(apart, one)) < radius]


def flat_end(body):
    """The area of the side that the body stands on."""
    sides, areas = [], defaultdict(float)
    for a, b, c in body:
        across = cross(sub(b, a), sub(c, a))
        size = math.hypot(*across)
        if size > 1e-6:
            way = [x / size for x in across]
            sides.append((way, dot(way, a), size / 2))
            areas[tuple(round(x, 2) for x in way)] += size / 2
    likely = max(areas, key=areas.get)
    way, height, _ = max((one for one in sides if math.dist(one[0], likely) < 0.01), key=lambda one: one[2])
    assert max(dot(way, point) for one in body for point in one) < height + 0.01, "it doesn't stand on its flat side"
    return sum(area for other, at, area in sides if dot(way, other) > 0.9999 and abs(at - height) < 0.1)


open_study(*patient, size="120", spacing="1")
import_jaw("lower", "150000")
import_jaw("upper", "60000")
press(label="CAD Project")
begin("Model Builder", 35, 36, 46, cmbUpperJaw="Anatomy 2")
at_step("Model Edit")
go_on("Boundary Extrude")
go_on("Scan Bodies", way="Implant Analogs")
press("gwMandible", at=TEETH[36])
click((903, 372))
row("lstColumn3", "4 x 11.5 mm", window="CatalogueWidget")
press("okButton", window="CatalogueWidget")
find(label="Rotate", patience=LOAD)
press("gwMandible", at=TEETH[46])
click((577, 372))
go_on("Implant Extrusions")
press("nextButton")
row("lstColumn1", "Conical Tapered, Standard", window="CatalogueWidget")  # two fit
press("okButton", window="CatalogueWidget")
at_step("Implant Analogs")
press("gwMandible", at=TEETH[46])
press(label="Create Bottom Access")
picture("model-1-analogs")
go_on("Stump Slots", way="Stump Slots")
click((850, 443), (880, 414), (909, 440), (880, 470))
picture("model-2-margin")
go_on("Detachable Dies")
type(None, str(GAP), kind="QDoubleSpinBox")
key("Return")
press(label="Show Replica")
picture("model-3-die")
go_on("Add Text", way="Add Text")
type("text", "Müller")
press(label="Write on the Front")
go_on("Support Pins", way="Support Pins")
press(label="Add Support Pins")
click((733, 612))  # one more, in front
picture("model-4-pins")
go_on("Review")
picture("model-5-review")
press("nextButton")
press(label="Export")
write_files("out.stl", 9, "btnExportManufacturingTools")

lower, upper = (triangles(home / f"out_{name}.stl") for name in ("Model", "Model_1 (Model)"))
die, replica = (triangles(next(home.glob(f"out_Detachable Die {name}*"))) for name in ("35", "Replica 35"))
for body, least in ((lower, 2000), (upper, 2000), (die, 200), (replica, 200)):
    check_solid(body, least, 50000)
    assert body in (die, replica) or flat_end(body) > 250, "it has no flat bottom"
for implant in json.loads(phantom("truth", *patient))["implants"]:
    platform, axis = implant["platform"], implant["axis"]
    around = near(lower, platform, axis, 5)
    for depth in (-0.5, -2.8):  # below, a flat keeps the analog from turning
        start = add(platform, axis, depth)
        away = math.dist(middle_of_hole(around, start, axis), start)
        assert away < 0.02, f"the analog's hole is {away:.3f} mm beside the axis of {implant['fdi']}"
lengths = [max(point[2] for one in body for point in one) - min(point[2] for one in body for point in one)
           for body in (die, replica)]
assert 8 < lengths[1] - lengths[0] < 12, f"the replica's foot is {lengths[1] - lengths[0]:.1f} mm high"
corners = sorted((point for one in die for point in one), key=lambda point: point[2])
foot, top = ([point for point in corners if abs(point[2] - end[2]) < 0.5] for end in (corners[0], corners[-1]))
ends = [[(min(values) + max(values)) / 2 for values in zip(*some)] for some in (foot, top)]
middle = add(ends[0], sub(ends[1], ends[0]), 0.3)
around = near(lower, middle, (0, 0, 1), 8)
gaps = []
for step in range(12):
    way = (math.cos(step), math.sin(step), 0)
    inner, outer = (min(t for t in (hit(middle, way, one) for one in body) if t and t > 0) for body in (die, around))
    gaps.append(outer - inner)
assert GAP - 0.01 < min(gaps) < GAP + 0.03 and max(gaps) < 2 * GAP, f"the die has gaps of {gaps} mm"
