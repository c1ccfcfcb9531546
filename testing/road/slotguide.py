"""A block is planned in the lower jaw and sawn out through a guide. The guide's opening has the block's size, also when
the images are turned before its file is written. A production centre gets the guide alone, once the user has seen what is
sent."""
import io
import zipfile
from collections import defaultdict
from math import dist, hypot
from pathlib import Path

import cloud_server
from driving import *
from driving.cloud import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

SERVER, ADDRESS = cloud_server.serve()
home = Path.home() / "a"
view = dict(kind="x3DViewWidget")


def widths(body):
    """Between flat walls that look at each other, by their directions."""
    areas = defaultdict(float)
    for a, b, c in body:
        normal = cross(sub(b, a), sub(c, a))
        if size := hypot(*normal):
            way = [value / size for value in normal]
            areas[tuple(round(value, 1) + 0.0 for value in way), round(dot(way, a), 2)] += size / 2
    walls = {way: place for (way, place), area in areas.items() if area > 8}
    return {-place - walls[other] for way, place in walls.items() if (other := tuple(-v + 0.0 for v in way)) in walls}


start_at(home, ADDRESS)
sign_in("a@clinic.test")
phantom("bone", home / "bone.stl", "--triangles", "40000", "--edentulous")
open_study("--edentulous", size="120", spacing="1")
import_scan(home / "bone.stl")
press(label="Design")
press(label="RidoDid™")
at_step("Add Bone Cuts")
press(label="Add Slot From Library")
row("lstColumn0", "Block 10 x 5 mm", window="CatalogueWidget")
press("okButton", window="CatalogueWidget")
press(**view, at=(0.285, 0.55))
press(**view, at=(0.285, 0.55), keys="shift")
drag(**view, start=(0.285, 0.55), end=(0.295, 0.54))  # by its handles
picture("slotguide-1-slot")
go_on("Subtract Bone Slots")
press("btnSubtractAllSlots")
go_on("Guide Body Generation")
find(label="Generate Guide", patience=LOAD)
for y in (0.49, 0.53, 0.57, 0.61):
    drag(**view, start=(0.26, y), end=(0.32, y))
press(label="Generate Guide")
find(label="Delete Guide", patience=LOAD)
go_on("Subtract Bone Slots")
press("btnSubtractAllSlots")
press("okButton", window="showWarningDialog")  # a saw wouldn't get in
type("", "15.00", kind="QDoubleSpinBox", nth=1)
key("Return", kind="QDoubleSpinBox", nth=1)
press("btnSubtractAllSlots")
go_on("Free Form Modeling")
picture("slotguide-2-guide")
go_on("Export Data", "Export Data")
write_files("out.stl", 1, "btnExport")
guide = triangles(home / "out_Custom_Volume.stl")
check_solid(guide, least=500, most=3000)
found = sorted({round(width, 1) for width in widths(guide)})
assert found == [5, 10], found

preview = "ConstructionInfoPreviewWidget"
press("btnProjectZazadaz")
press("okButton", window="saveProjectNameDialog")
find("files", preview, patience=LOAD)
picture("slotguide-3-project")
press("cancelButton", window=preview)
press("btnZazadaz")
find("files", preview, patience=LOAD)
picture("slotguide-4-order")
assert not cloud_server.projects
press("okButton", window=preview)
press("okButton", window="showWarningDialog", patience=LOAD)  # there is no web browser here
((name, sent),) = next(iter(cloud_server.projects.values()))["files"].items()
with zipfile.ZipFile(io.BytesIO(sent["content"])) as archive:
    (mesh,) = archive.namelist()
    archive.extract(mesh, home)
assert sent["type"] == "project_reconstruction" and triangles(home / mesh) == guide, name

# The images are turned: the design stays with its patient.
press(label="Images")
press("btnRotateAxial90Plus")
press("okButton", window="showWarningDialog")
press(label="RidoDid™") if exists(label="RidoDid™") else (press(label="Design"), press(label="RidoDid™"))
press(label="Edit Existing", window="showWarningDialog")
find("btnExport", patience=LOAD)
write_files("turned.stl", 1, "btnExport")
assert triangles(home / "turned_Custom_Volume.stl") == guide
picture("slotguide-5-turned")  # the images lie here as they did
press("nextButton")
find("btnExportManufacturingTools", patience=LOAD)
write_files("plan.stl", 8, "btnExportManufacturingTools")
for a, b in zip(guide, triangles(home / "plan_RidoDid Guide.stl")):
    assert all(dist(p, q) < 0.01 for p, q in zip(a, b))
