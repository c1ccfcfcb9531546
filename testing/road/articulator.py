"""A crown is cut where the other jaw passes while the lower one moves: first in an average articulator, then as a recorder
has followed the patient's own jaw. Along that recording it is measured here against the upper teeth."""
import json
import math
from pathlib import Path

from driving import *
from driving.crowns import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()
BITE = [*PATIENT, "--opening", "0"]
# How far the jaw opens in degrees, and how far it slides, at the end of each movement.
MOVES = {
    "opening": (20, (0, -8, -5)),
    "lateral_lt": (0, (4, -1, -0.4)),
    "protrusion": (0, (0, -5, -1.5)),
}
STEPS = 40


def corners(name):
    return {corner for triangle in triangles(home / name) for corner in triangle}


def moved(place, move, part):
    """The place on the lower jaw after that part of the movement."""
    degrees, way = move
    turn = math.radians(degrees * part)
    y, z = place[1] - HINGE[1], place[2] - HINGE[2]
    y, z = y * math.cos(turn) - z * math.sin(turn), y * math.sin(turn) + z * math.cos(turn)
    return place[0] + way[0] * part, HINGE[1] + y + way[1] * part, HINGE[2] + z + way[2] * part


def written(place):
    return dict(zip("xyz", place))


def track(mark, move):
    return {"quants": {"quant": [written(moved(mark, move, i / STEPS)) for i in range(STEPS + 1)]}}


for jaw in ("lower", "upper"):
    phantom("scan", home / f"{jaw}.stl", "--jaw", jaw, "--triangles", "100000", *BITE)
teeth = corners("lower.stl")
front, top = min(y for _, y, _ in teeth), max(z for _, _, z in teeth)
HINGE = 0, front + 95, top + 45
marks = (55, *HINGE[1:]), (0, front, top), (-55, *HINGE[1:])
movements = [{"id": name, "type": name, "tracks": {"track": [track(m, move) for m in marks]}} for name, move in MOVES.items()]
rest = {f"mark_{number}": written(mark) for number, mark in enumerate(marks)}
(home / "jaw.json").write_text(json.dumps({"movements": {"movement": movements}, "upper_position": {"points": rest}}))

open_study(*BITE)
for jaw in ("lower", "upper"):
    import_scan(home / f"{jaw}.stl", beside=jaw == "upper")
press(label="CAD Project")
begin("Crowns", 35, cmbUpperJaw="Anatomy 2")
at_step("Margin Lines")
trace_35()
go_on("Inside Parts", way="Regular Bridge")
press(label="All Bottoms")
go_on("Teeth Placement")
go_on("Modelation", way="Regular Bridge")

press("btnArticulator")
at_step("Average Articulator")
press("btnSetup")
row("lstColumn0", "Generic, Angles", window="CatalogueWidget")
press("okButton", window="CatalogueWidget")
wait_for("lblArticulator", says="Generic, Angles")
press("btnSimulation")
for slider in (11, 13, 14):  # protrusion and both sides
    type("", "4.00", kind="QDoubleSpinBox", nth=slider)
    key("Return")
press(label="Run Animation/Simulation")
press(label="Cut")
wait_for(label="Cut: 35")
picture("articulator-1-cut")
press(label="Undo")
press("prevButton")
at_step("Modelation")

press("btnDigitalFaceBow")
at_step("Digital Face Bow")
press("btnSelectMarker")
row("lstColumn0", "(S) ModJaw", window="CatalogueWidget")
press("okButton", window="CatalogueWidget")
file_dialog(home / "jaw.json")
press("btnImportMovements")
press("btnSimulation")
wait_for(label="lateral_lt")
picture("articulator-2-recorded")
press(label="Run Animation/Simulation")
press(label="Cut")
wait_for(label="Cut: 35")
press("prevButton")
at_step("Modelation")
go_on("Free Form Modeling", way="Fully Anatomical")
write_files("crown.stl", 1, label="Export STL")

CELL = 0.3
check_solid(triangles(home / "crown_35.stl"))
crown = corners("crown_35.stl")
above = {}
for x, y, z in corners("upper.stl"):
    cell = round(x / CELL), round(y / CELL)
    above[cell] = min(above.get(cell, z), z)
for name, move in MOVES.items():
    for part in range(0, STEPS + 1, 4):
        for corner in crown:
            x, y, z = moved(corner, move, part / STEPS)
            depth = z - above.get((round(x / CELL), round(y / CELL)), z)
            assert depth < 0.2, f"{name}: the crown gets {depth:.2f} mm into the upper teeth"
